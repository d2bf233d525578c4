#pragma once

#include <functional>
#include <limits>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "media/recent_pictures.h"
#include "toolkit/images.h"

namespace net_images {

// Keeps one texture for each address while it is drawn. An animation puts its frames into one texture, one after the
// other. For the interface thread.
class LruTextures : public toolkit::TextureLoader {
 public:
  struct Hooks {
    std::function<void()> sweep;                              // every few seconds, while pictures are drawn
    std::function<void(std::string_view source)> drop_bytes;  // a file isn't needed any more once its textures are made
  };
  explicit LruTextures(Hooks);

  toolkit::TextureLoad load(toolkit::Context&, std::string_view address, toolkit::SizeHint) override;
  // Puts an animation's next frame into its texture, between two frames of the interface. False: the interface's last
  // frame didn't draw this animation.
  bool show_frame(toolkit::Context&, std::string_view frame_address);
  std::string_view id() const override { return "talverno::net_images::LruTextures"; }
  void forget(std::string_view address) override;
  void forget_all() override;
  void end_pass() override;
  size_t byte_size() const override { return byte_size(Which{}); }

 private:
  struct Entry {
    drawcore::OwnedTexture texture;
    double made = 0, used = 0;          // interface time
    std::optional<uint64_t> frame;      // of an animation
    size_t most_pixels = 0;             // the limit with which it was decoded
    std::weak_ptr<const void> picture;  // of a small picture: expires when `recent_` drops it
    bool is_animation() const { return frame.has_value(); }
  };
  struct Hash : std::hash<std::string_view> {
    using is_transparent = void;
  };
  struct Which {
    double unused_since = std::numeric_limits<double>::infinity();
    bool is_small = false;  // and can come back at once, or was only scrolled past
    bool holds(const Entry&) const;
  };
  struct Asked {
    std::string_view address, key;
    std::optional<uint64_t> frame;
    toolkit::SizeHint hint;
  };

  Entry* find(const Asked&);
  toolkit::TextureLoad replace_picture(toolkit::Context&, const Asked&, Entry&);
  toolkit::ImageLoad load_picture(toolkit::Context&, const Asked&);
  toolkit::TextureLoad make(toolkit::Context&, const Asked&);
  void sweep(double now);
  void keep_within_budget();
  void make_room(Which, size_t most_bytes);  // drops the ones used longest ago
  void drop(const std::function<bool(std::string_view key, const Entry&)>& goes);
  size_t byte_size(Which) const;
  static size_t bytes_of(const Entry&);
  static bool was_looked_at(const Entry&);  // not only scrolled past

  Hooks hooks_;
  media::RecentPictures recent_;
  std::unordered_map<std::string, std::vector<Entry>, Hash, std::equal_to<>> entries_;
  double swept_ = 0;
  double drawn_ = 0, drawn_before_ = 0;  // the times of the last two frames
  bool has_new_ = false;                 // in this frame
};

}
