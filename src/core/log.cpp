#include "core/log.h"

#include <algorithm>
#include <cstdarg>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <malloc.h>
#include <map>
#include <mutex>
#include <string>
#include <sys/file.h>
#include <sys/stat.h>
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

// A full log becomes the old one, and the next line begins a new one. Of several writers that find it full only the one
// that locks it does so, and only while it still has the name.
static void PutAwayFullLog(int file, const std::string& path) {
    constexpr off_t fullBytes = 8 << 20;
    struct stat own {
    }, named{};
    if (fstat(file, &own) != 0 || own.st_size < fullBytes || flock(file, LOCK_EX | LOCK_NB) != 0) return;
    if (stat(path.c_str(), &named) == 0 && named.st_ino == own.st_ino)
        std::rename(path.c_str(), UserPath("Fatal_old.txt").c_str());
}

void AppendLogText(std::string text) {
    if (text.empty() || text.back() != '\n') text += '\n';
    const std::string path = UserPath("Fatal.txt");
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0644);
    if (file < 0 || write(file, text.data(), text.size()) != ssize_t(text.size()))
        // The log itself can't be written: the terminal is all that is left.
        std::fputs(text.c_str(), stderr);
    if (file < 0) return;
    PutAwayFullLog(file, path);
    close(file);
}

namespace {

// What comes from outside may give cause for the same warning as often as somebody likes. Of each one so many are
// written in a minute, the others are counted. Known by its format, which is a constant.
class RepeatedWarnings {
  public:
    // False when it isn't to be written. `left` counts those that weren't before it.
    bool Pass(const char* format, int& left) {
        constexpr int mostInPeriod = 500;
        constexpr time_t period = 60;
        const time_t now = std::time(nullptr);
        std::lock_guard hold(m_lock);
        Count& count = m_counts[format];
        if (now >= count.begun + period || now < count.begun) {
            left = std::max(0, count.number - mostInPeriod);
            count = {now, 0};
        }
        return ++count.number <= mostInPeriod;
    }

  private:
    struct Count {
        time_t begun = 0;
        int number = 0;
    };
    std::mutex m_lock;
    std::map<const char*, Count> m_counts;
};

}  // namespace

void LogInfo(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    AppendLogLine("INFO::", FormatList(format, arguments));
    va_end(arguments);
}

void LogWarning(const char* format, ...) {
    static RepeatedWarnings& repeated = *new RepeatedWarnings;  // threads may warn until the very end
    int left = 0;
    if (!repeated.Pass(format, left)) return;
    if (left > 0) AppendLogLine("WARNING::", std::to_string(left) + " more warnings like the next one were left out\n");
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
