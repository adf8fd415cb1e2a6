#pragma once

void ProcessNetworkFrame();   // once in each frame of every screen: receives, then applies what is due
void PumpNetworkCallbacks();  // while something long is shown or loaded
