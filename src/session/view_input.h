#pragma once

// Forgets the wheel and pan input of this frame: the view met a limit.
void ResetScrollInput();
