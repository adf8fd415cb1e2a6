/*
 * Puts up a notice that stays blocked for 30 UI ticks and gives OK and cancel the same follow-up.
 */
#include "online/online_screens.h"

#include "core/ui_clock.h"
#include "ui/message_popup.h"

void ShowAttentionPopup(std::string_view text, std::function<void()> then) {
    constexpr int64_t BlockedTicks = 30;
    MessagePopup& popup = ShowNoticePopup(text);
    popup.blockUntil = UITick + BlockedTicks;
    popup.onOk = popup.onCancel = std::move(then);
}
