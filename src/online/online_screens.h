#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <string_view>

// What the multiplayer screens share.

// With an OK button; `then` runs when it is closed.
void ShowAttentionPopup(std::string_view text, std::function<void()> then = nullptr);

// A screen goes on drawing while the network is asked. True once: when the answer is there to be taken.
template <class Result>
bool HasArrived(const std::future<Result>& answer) {
    return answer.valid() && answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}
