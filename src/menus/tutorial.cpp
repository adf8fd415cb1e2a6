#include "menus/tutorial.h"

#include "core/unbuilt.h"

void LoadTutorialScript(Parser&) { UNBUILT(); }
void EndTutorial() {}
bool IsTutorialRunning() { return false; }
bool TutorialLetsComputerAct() { return true; }
void TickTutorial(int) {}
void AdvanceTutorial() {}
void ReplayRememberedTutorialEvents(bool) {}
void RaiseTutorialEvent(const char*, int) {}
void RaiseTutorialEventInt(const char*, int64_t, int) {}
void RaiseTutorialEventIntInt(const char*, int64_t, int64_t, int) {}
void RaiseTutorialEventIntText(const char*, int64_t, std::string_view, int) {}
void RaiseTutorialEventIntTextText(const char*, int64_t, std::string_view, std::string_view, int) {}
void RaiseTutorialEventText(const char*, std::string_view, int) {}
void RaiseTutorialEventTextText(const char*, std::string_view, std::string_view, int) {}
bool CheckTutorialControlAllowed(TutorialControl, bool) { return true; }
void ShowTutorialBlockedMessage() {}
void ShowMenuNotice() { UNBUILT(); }
