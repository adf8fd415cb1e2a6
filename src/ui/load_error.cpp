#include "ui/load_error.h"

#include "core/text/language.h"
#include "ui/message_popup.h"
#include "ui/modal_loop.h"

bool ShowLoadError(const char* message) {
    constexpr int MistakeText = 2846, ReadAgainText = 4057, QuitText = 4058;
    bool again = false;
    ShowErrorPopup("%s%s", GetUIString(MistakeText), message);
    MessagePopup& popup = MessagePopupState;
    popup.blockUntil = 0;  // nobody is typing for a screen yet
    popup.okLabel = GetUIString(ReadAgainText);
    popup.onOk = [&again] { again = true; };
    popup.cancelButton = true;
    popup.cancelLabel = GetUIString(QuitText);
    RunModalLoop([](const InputRecord*) { return IsMessagePopupOpen(); }, [] {});
    return again;
}
