#include "ui/load_error.h"

#include "core/text/language.h"
#include "ui/message_popup.h"
#include "ui/modal_loop.h"
#include "ui/texts.h"

LoadErrorAnswer AskAboutLoadError(const char* message, const char* withoutMods) {
    constexpr int ReadAgainText = 4057, QuitText = 4058;
    LoadErrorAnswer answer = LoadErrorAnswer::Quit;
    ShowErrorPopup("%s%s", GetUIString(MistakeText), message);
    MessagePopup& popup = MessagePopupState;
    popup.blockUntil = 0;  // nobody is typing for a screen yet
    popup.okLabel = GetUIString(ReadAgainText);
    popup.onOk = [&answer] { answer = LoadErrorAnswer::ReadAgain; };
    if (withoutMods) {
        popup.thirdLabel = withoutMods;
        popup.onThird = [&answer] { answer = LoadErrorAnswer::WithoutMods; };
    }
    popup.cancelButton = true;
    popup.cancelLabel = GetUIString(QuitText);
    RunModalLoop([](const InputRecord*) { return IsMessagePopupOpen(); }, [] {});
    return answer;
}
