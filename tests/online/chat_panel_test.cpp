#include "online/chat_panel.h"

#include <allegro5/keycodes.h>

#include "core_folders.h"
#include "net/network_session.h"
#include "state/player.h"
#include "ui/input.h"

namespace {

class ChatPanel : public testing::Test {
  protected:
    ChatPanel() {
        Session.connectedPeers.emplace_back().slot = LocalPlayer = 0;
        ShowChatPanelAtOnce(true);
    }
    ~ChatPanel() override {
        ResetChatInput(true);
        InitNetworkSession();
        LocalPlayer = -1;
    }
    static void Type(std::u32string_view text) {
        for (char32_t letter : text) HandleChatKey({.kind = KeyInput, .flags = KeyCharacter, .character = int(letter)});
    }
    static void Press(int key) { HandleChatKey({.kind = KeyInput, .flags = KeyDown, .key = key}); }
    TestFolders folders;
};

TEST_F(ChatPanel, EditsWholeLettersAndSendsToTheChosenSide) {
    Press(ALLEGRO_KEY_ENTER);
    EXPECT_TRUE(Session.chatLog.empty());
    Type(U"мир\"!");
    for (int key : {ALLEGRO_KEY_LEFT, ALLEGRO_KEY_BACKSPACE, ALLEGRO_KEY_HOME, ALLEGRO_KEY_DELETE}) Press(key);
    Type(U"ж");
    SetChatChannel(PrivateChat + 2);
    Press(ALLEGRO_KEY_ENTER);
    EXPECT_EQ(Session.chatLog.front().text, "жи!");
    EXPECT_EQ(CountUnreadChatEntries(PrivateChat + 2), 1);
    EXPECT_EQ(CountUnreadChatEntries(ChatToAll), 0);

    for (int i = 0; i < 510; i++) Type(U"a");
    Type(U"жbc");
    Press(ALLEGRO_KEY_ENTER);
    EXPECT_EQ(Session.chatLog.front().text.size(), 511u);
    EXPECT_TRUE(Session.chatLog.front().text.ends_with("ab"));
}

}  // namespace
