#pragma once

// Changes take effect at once; accepting writes them, cancelling takes them back.
void RunOptionsScreen();

// Its dialogs.
void RunHotkeysDialog();
void RunAutopauseDialog();
void RunGameplayOptionsDialog();
