#pragma once

#include <memory>

struct ALLEGRO_BITMAP;

// A film (Ogg Theora) that plays by itself. A missing or broken file has no frames and costs one log line.
class Video {
  public:
    explicit Video(const char* file);
    ~Video();
    Video(const Video&) = delete;
    Video& operator=(const Video&) = delete;

    // The picture that is due now, valid until the next call, or null when there is none yet or none at all.
    ALLEGRO_BITMAP* GetFrame();
    bool HasEnded() const;
    void SetPaused(bool paused);

  private:
    struct Player;
    std::unique_ptr<Player> player;
};
