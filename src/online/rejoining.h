#pragma once

#include <chrono>
#include <string>
#include <string_view>

enum class RejoinResult { Rejoined, Cancelled, Failed, DataDiffer };
// Joins the running game that "reconnect.mp" names and waits for its world. Only a newcomer needs the password. While
// nobody answers at all, the search goes on for so long: the own line may have been cut.
RejoinResult RejoinGame(bool markUnavailableOnFail, std::string_view password = {}, std::chrono::seconds patience = {});
// From the session's host, once the lobby is entered; the joiner is known to him by this text.
RejoinResult FetchRunningGame(const std::string& joiner);
void TellWhyNotRejoined(RejoinResult result, int failedText);  // nothing to one who came in or gave up

// The steps before and after a snapshot is read, for the session's set-up.
bool BuildWorldForSnapshot();
void ContinueFromSnapshot();
