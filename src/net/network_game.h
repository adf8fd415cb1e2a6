#pragma once

bool IsNetworkGame();  // a connection to other players exists
