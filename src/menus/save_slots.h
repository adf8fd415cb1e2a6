#pragma once

// Into the next of the automatic slots.
void AutoSave(bool networkGame);
