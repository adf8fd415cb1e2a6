#pragma once

#include <memory>

struct StrikeComputation;

// The planner's thread takes them in the order in which they came.
void QueueComputation(std::shared_ptr<StrikeComputation> computation);
