#pragma once

// What the main thread does for a running game in each frame.

void StepReferenceWorld();  // does nothing while it isn't its turn

// While the head world rests: then the reference world has the player's last orders too.
void CatchUpWithHeadWorld();

// When it comes while a batch is going on: in a fast game the reference world follows the head world.
void FollowHeadWorld();
bool MayFollowBatch();
class Follower;
void FollowBatch(Follower& follower);  // as far as the batch comes and the frame may go

// Before the first frame of a game.
void ResetSimulationPacing();
// Minutes of the game until the head world is copied anew, and until the next automatic save.
extern float AutoFlushCountdown, AutoSaveCountdown;
// Part of a tick that has passed since the last one, in game time, when the game is slower than the frames.
extern float FrameTimeFraction;
