#include "core/stack_trace.h"

#include <cstdlib>
#include <cxxabi.h>
#include <execinfo.h>

// "program(_Z4Workv+0x12) [0x...]" becomes "Work()+0x12  program".
static std::string ReadableFrame(const char* frame) {
    const std::string text = frame;
    const size_t open = text.find('('), plus = text.find('+', open), close = text.find(')', plus);
    if (open == std::string::npos || plus == std::string::npos || close == std::string::npos || plus == open + 1)
        return text;
    const std::string symbol = text.substr(open + 1, plus - open - 1);
    int status = 0;
    char* name = abi::__cxa_demangle(symbol.c_str(), nullptr, nullptr, &status);
    const std::string readable = (name ? name : symbol) + text.substr(plus, close - plus) + "  " + text.substr(0, open);
    std::free(name);
    return readable;
}

std::string DescribeFrames(void* const* frames, int count, int skip) {
    std::string trace;
    char** names = backtrace_symbols(frames, count);
    for (int i = skip; names && i < count; ++i) trace += ReadableFrame(names[i]) + "\n";
    std::free(names);
    return trace;
}
std::string StackTrace() {
    void* frames[MostStackFrames];
    return DescribeFrames(frames, backtrace(frames, MostStackFrames), 1);
}
