/*
 * Plays a film through the Allegro video add-on. The constructor opens the file and starts it;
 * from then on GetFrame has to be called regularly, for it alone takes events off the queue and so
 * notices new frames and the end. A film that could not start counts as ended from the beginning.
 */
#include "graph/video.h"

#include <allegro5/allegro.h>
#include <allegro5/allegro_audio.h>
#include <allegro5/allegro_video.h>

#include "core/log.h"
#include "graph/memory_file.h"
#include "graph/sound.h"

struct Video::Player {
    ALLEGRO_VIDEO* video = nullptr;
    ALLEGRO_EVENT_QUEUE* events = nullptr;
    ALLEGRO_BITMAP* frame = nullptr;
    // Stays true until the film has started, which keeps GetFrame and SetPaused away from the null
    // pointers of a failed opening.
    bool ended = true;

    ~Player() {
        if (events) al_destroy_event_queue(events);
        if (video) al_close_video(video);
    }
};

Video::Video(const char* file) : player(std::make_unique<Player>()) {
    if (!al_is_video_addon_initialized()) al_init_video_addon();
    {
        DataFileScope dataFiles;  // the add-on opens files by name only
        player->video = al_open_video(file);
    }
    if (!player->video) {
        LogWarning("Film %s can't be played.\n", file);
        return;
    }
    bool hasSound = al_get_video_audio_rate(player->video) > 0;
    if (hasSound && !IsSoundAvailable()) {
        // Such a film keeps time by its sound, which never moves on without a device.
        LogWarning("Film %s needs a sound device.\n", file);
        return;
    }
    player->events = al_create_event_queue();
    al_register_event_source(player->events, al_get_video_event_source(player->video));
    al_start_video(player->video, hasSound ? al_get_default_mixer() : nullptr);
    player->ended = false;
}

// Defined here because unique_ptr needs the complete Player to delete it.
Video::~Video() = default;

ALLEGRO_BITMAP* Video::GetFrame() {
    ALLEGRO_EVENT event;
    // Empties the queue, so after a delay the picture is the latest, and without news the previous
    // one stays.
    while (!player->ended && al_get_next_event(player->events, &event)) {
        if (event.type == ALLEGRO_EVENT_VIDEO_FRAME_SHOW) player->frame = al_get_video_frame(player->video);
        if (event.type == ALLEGRO_EVENT_VIDEO_FINISHED) player->ended = true;
    }
    return player->frame;
}

bool Video::HasEnded() const { return player->ended; }

void Video::SetPaused(bool paused) {
    if (!player->ended) al_set_video_playing(player->video, !paused);
}
