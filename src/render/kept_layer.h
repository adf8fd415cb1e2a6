#pragma once

#include <algorithm>
#include <cstddef>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

struct ALLEGRO_BITMAP;

// All that decides what a layer shows.
struct LayerKey {
    std::vector<std::byte> values;
    std::vector<std::shared_ptr<const void>> parts;  // held, so that no others get their addresses

    template <class... Values>
    void Add(const Values&... more) {
        static_assert((std::is_trivially_copyable_v<Values> && ...));
        auto add = [&](const void* value, size_t size) {
            const auto* bytes = static_cast<const std::byte*>(value);
            values.insert(values.end(), bytes, bytes + size);
        };
        (add(&more, sizeof more), ...);
    }
    friend bool operator==(const LayerKey&, const LayerKey&) = default;
};

// A transparent picture over the whole display that stays for as long as its key does. While the view moves, no frame's
// key is like the last one's, and everything is drawn as if there were no layer.
class KeptLayer {
  public:
    KeptLayer();
    ~KeptLayer();
    KeptLayer(const KeptLayer&) = delete;

    // With normal blending. `paint` chooses its own projection and leaves no shader behind. The picture is made when
    // the key has stayed for so many frames.
    template <class Paint>
    void Draw(LayerKey key, Paint&& paint, int patience = 1) {
        stillFrames = key == last ? std::min(stillFrames + 1, patience) : 0;
        last = std::move(key);
        if (stillFrames == 0) painted = false;
        if (stillFrames < patience || (!painted && !Begin(true))) return paint();
        if (!painted) {
            paint();
            End();
        }
        Show();
    }

    // The picture itself, transparent where `paint` draws nothing: what other shaders look up. It is painted in the
    // frame in which the key changes, and once more in the next, to stay. Null when the card has no room.
    template <class Paint>
    ALLEGRO_BITMAP* GetPicture(LayerKey key, Paint&& paint) {
        const bool still = painted && key == last;
        if (still && stays) return bitmap;
        last = std::move(key);
        painted = false;
        stays = still;
        if (!Begin(still)) return nullptr;
        paint();
        End();
        return bitmap;
    }

  private:
    bool Begin(bool toStay);
    void End();
    void Show() const;
    void Drop();

    const std::string name;  // among the resources of the card
    LayerKey last;
    int stillFrames = 0;
    bool painted = false, stays = false;
    ALLEGRO_BITMAP *bitmap = nullptr, *screen = nullptr;
};
