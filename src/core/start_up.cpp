#include "core/start_up.h"

#include <algorithm>
#include <string>

#include "core/failure.h"
#include "core/log.h"
#include "core/text/text.h"
#include "core/version.h"

int LoadingStage = 0;
bool MipsSwitch = false;

static ReloadQuestion AskForReload = nullptr;
void SetReloadQuestion(ReloadQuestion question) { AskForReload = question; }

static void (*DrawLoadingStage)() = nullptr;
void SetLoadingStageScreen(void (*draw)()) { DrawLoadingStage = draw; }

static void StartStep(const StartUpStep& step) {
    if (step.start) step.start();
    if (LoadingStage == 0) return;
    LoadingStage = std::min(LoadingStage + 1, LastLoadingStage);
    if (DrawLoadingStage) DrawLoadingStage();
}

// Starts the data steps from `first` on, again and again while the player mends the files. Gives how many there are.
static size_t StartDataSteps(std::span<const StartUpStep> steps, size_t first) {
    for (;;) {
        size_t next = first;
        std::string message;
        try {
            const GuardedLoad guard;
            for (; next < steps.size() && steps[next].readsData; ++next) StartStep(steps[next]);
            return next - first;
        } catch (const DataError& error) {
            message = error.what();
        }
        LogWarning("%s\n", message.c_str());  // with the place, which the line of the failure itself may lack
        // The step that failed has read a part.
        StopSteps(steps.subspan(first, next + 1 - first));
        if (!AskForReload || !AskForReload(message.c_str())) FatalError("%s", message.c_str());
    }
}

void StartSteps(std::span<const StartUpStep> steps) {
    for (size_t i = 0; i < steps.size();) {
        if (steps[i].readsData) {
            i += StartDataSteps(steps, i);
        } else {
            StartStep(steps[i++]);
        }
    }
}

void StopSteps(std::span<const StartUpStep> steps) {
    for (size_t i = steps.size(); i-- > 0;)
        if (steps[i].stop) steps[i].stop();
}
