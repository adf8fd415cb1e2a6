#include "online/online_screens.h"

#include "core/text/language.h"
#include "core/ui_clock.h"
#include "menus/screen_parts.h"
#include "ui/message_popup.h"

void ShowAttentionPopup(std::string_view text, std::function<void()> then) {
    constexpr int64_t BlockedTicks = 30;
    ShowMessagePopup(text, true);
    MessagePopup& popup = MessagePopupState;
    popup.title = GetUIString(AttentionText);
    popup.okButton = true;
    popup.blockUntil = UITick + BlockedTicks;
    popup.onOk = popup.onCancel = std::move(then);
}
