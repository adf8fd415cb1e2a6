#pragma once

struct InputRecord;

// The one panel in which players read the chat and write to it: over the game and in the game room. Main thread.

bool IsChatPanelOpen();
bool IsChatPanelShown();              // open or sliding out
int ToggleChatPanel();                // gives the steps of the slide
void ShowChatPanelAtOnce(bool open);  // without a slide, at the channel of all
void CloseChatPanel();
void ResetChatInput(bool close);
void SetChatChannel(int channel);

// With an x of 0 it stands at the right edge of the screen.
void DrawChatPanel(float x, float y, float width, float height, bool bandAndClose, bool backgroundAndTabs);

// What the mouse was over when the panel was last drawn.
enum ChatPanelPart { OutsideChat = 0, ChatBody = 1, ChatCloseButton = 3, ChatSendButton = 4, FirstChatTab = 6 };
int ChatPanelHitTest(bool click);  // a click plays the part's sound
// The hit test, and on a click what the part does. True when the mouse is over the panel.
bool HandleChatPanelMouse(bool click);

void SendChatMessage();
float ScrollChatLog(float delta);
bool HandleChatKey(const InputRecord& record);  // while it is open it uses every key
