#include "start_up_steps.h"

#if defined(__SANITIZE_ADDRESS__)
// The sanitiser can name the display driver's own leaks, and leave them out, only while the driver stays loaded.
extern "C" int dlclose(void*) noexcept { return 0; }
#endif

int main(int argc, char** argv) { return RunProgram(argc, argv); }
