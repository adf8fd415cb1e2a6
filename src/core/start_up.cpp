#include "core/start_up.h"

#include <cstdlib>

#include "core/failure.h"
#include "core/log.h"

int LoadingStage = 0;
bool MipsSwitch = false;

int RunGame(int, char**) { return 0; }
void HaltBackgroundWork() {}

void ExitAfterDisplayClose() {
    ProgramExiting = true;
    HaltBackgroundWork();
    LogInfo("Display close exit\n\n");
    std::_Exit(3);
}
