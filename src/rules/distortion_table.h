#pragma once

// Units are drawn from a ring of pictures, which need not stand at equal angles: the picture for each whole degree.
int GetFrameForDirection(int degrees);  // 0 to 359

// The built-in table, then as many numbers as the file has, which need not exist.
void LoadDistortionTable(const char* fileName);
