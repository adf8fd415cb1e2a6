#pragma once

#include <functional>

// The main thread owns the graphics card. Other threads prepare plain memory and hand it over.

// Runs the task on the main thread: at once when called there, otherwise with one of the next frames. May be called
// from any thread.
void HandToMainThread(std::function<void()> task);
// The same, and waits until it has run. Returns false when the queue was closed before that.
bool RunOnMainThread(const std::function<void()>& task);
// The main thread calls it once a frame. Runs waiting tasks until the time is used up, at least one, and lets images
// that nobody draws leave the card.
void RunGpuQueue(double seconds = 0.004);
// Drops what waits and lets nobody wait any more; the program is ending. A new display opens the queue again.
void CloseGpuQueue();
void OpenGpuQueue();
int CountGpuTasks();
