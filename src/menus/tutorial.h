#pragma once

bool IsTutorialRunning();
