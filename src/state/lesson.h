#pragma once

#include "core/threads/relaxed.h"

// What a lesson lets the world do. Whoever plays the lesson sets it.
struct LessonRules {
    Relaxed<bool> running = false;
    Relaxed<bool> computersAct = false;
};
inline LessonRules CurrentLesson;

inline bool IsTutorialRunning() { return CurrentLesson.running; }
inline bool TutorialLetsComputerAct() { return !CurrentLesson.running || CurrentLesson.computersAct; }  // also without
