#pragma once

#include <cstddef>
#include <cstdint>

// Whoever asks pays. What the bytes of another player's process cost the host goes on the account of that process: the
// time for unpacking and answering them, the words that go out to all because of it, the worlds that it wants. Who has
// used his share isn't heard for a moment: what he sends waits for a later frame, and nobody waits for him.

// While it lives, what this thread does and tells is for the process with the id.
class OnAccountOf {
  public:
    explicit OnAccountOf(uint64_t peerId);
    ~OnAccountOf();
    OnAccountOf(const OnAccountOf&) = delete;
    OnAccountOf& operator=(const OnAccountOf&) = delete;

  private:
    const OnAccountOf* const m_outer;
    const uint64_t m_peerId;
    const int64_t m_start;
    friend void CountWords(size_t bytes, uint64_t receiver);
};
constexpr uint64_t Everybody = 0;
void CountWords(size_t bytes, uint64_t receiver);  // what is for him who pays costs nothing

bool HasShareLeft(uint64_t peerId);
bool MayHaveWorld(uint64_t peerId);
void NoteWorldMade(uint64_t peerId, int64_t ns);

// Of what no honest program asks for. Who does so thousands of times in a moment has to leave for good.
bool NoteRefusedKind(uint64_t peerId, int id);  // true the first time
int32_t CountRefusals(uint64_t peerId);         // since the last keep-alive pass
void PutOut(uint64_t peerId);
bool IsPutOut(uint64_t peerId);

void TidyAccounts();    // in each keep-alive pass
void ForgetAccounts();  // with the session
