#include "core/log.h"

#include <cstdarg>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <malloc.h>
#include <string>
#include <unistd.h>

#include "core/files/folders.h"
#include "core/log_line.h"

std::atomic<int> LatestAllocID{0};

std::string FormatList(const char* format, va_list arguments) {
    va_list again;
    va_copy(again, arguments);
    const int length = std::vsnprintf(nullptr, 0, format, arguments);
    std::string text(length > 0 ? length : 0, '\0');
    if (length > 0) std::vsnprintf(text.data(), length + 1, format, again);
    va_end(again);
    return text;
}

// One write for each line: the system keeps them whole when several threads or games write at once.
void AppendLogLine(const char* mark, const std::string& text) {
    const time_t now = std::time(nullptr);
    tm local{};
    localtime_r(&now, &local);
    char stamp[64];
    std::snprintf(stamp, sizeof stamp, "%4d/%.2d/%.2d  %.2d:%.2d:%.2d ", local.tm_year + 1900, local.tm_mon + 1,
                  local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec);
    AppendLogText(std::string(stamp) + mark + " " + text);
}

void AppendLogText(std::string text) {
    if (text.empty() || text.back() != '\n') text += '\n';
    const std::string path = UserPath("Fatal.txt");
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0644);
    if (file < 0 || write(file, text.data(), text.size()) != ssize_t(text.size()))
        // The log itself can't be written: the terminal is all that is left.
        std::fputs(text.c_str(), stderr);
    if (file >= 0) close(file);
}

void LogInfo(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    AppendLogLine("INFO::", FormatList(format, arguments));
    va_end(arguments);
}

void LogWarning(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    AppendLogLine("WARNING::", FormatList(format, arguments));
    va_end(arguments);
}

void ReportHeapUsage() {
    const struct mallinfo2 heap = mallinfo2();
    // keepcost is the free block at the heap's end, the largest one in all but odd cases.
    LogWarning("Heap: %zu bytes free, %zu allocated, largest free block %zu\n", heap.fordblks,
               heap.uordblks + heap.hblkhd, heap.keepcost);
}
