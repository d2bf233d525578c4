#include "media/emoji_images.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include <fmt/format.h>

#include "base/text/utf8.h"
#include "drawcore/text/emoji_cluster.h"
#include "drawcore/text/emoji_pictures.h"
#include "media/recent_pictures.h"
#include "text/emoji/emoji.h"
#include "toolkit/context.h"

namespace emoji {
namespace {

constexpr std::string_view IMAGE_BASE = "https://talverno.localhost/emoji/";
constexpr std::string_view ENDING = ".png";
constexpr std::string_view JOINER = "\u200D";

constexpr int MOST_DECODED = 30;   // in one frame: 7 ms
constexpr size_t MOST_KEPT = 150;  // 6 MB with their smaller versions, where OpenGL runs on the processor
constexpr size_t KEPT_OF_MORE = 100, MOST_IDLE = 50;
constexpr std::chrono::seconds IDLE{45};

// The emoji itself, or the part of it that has a picture.
std::string_view pictured_part(std::string_view emoji) {
  using drawcore::text::has_emoji_picture;
  if (has_emoji_picture(emoji)) return emoji;
  const std::string_view first_part = emoji.substr(0, emoji.find(JOINER));
  if (first_part != emoji && has_emoji_picture(first_part)) return first_part;
  std::string_view rest = emoji;
  text::take_character(rest);
  const std::string_view first_character = emoji.substr(0, emoji.size() - rest.size());
  return has_emoji_picture(first_character) ? first_character : emoji;
}

bool is_selector(char32_t c) {
  return c == 0xFE0E || c == 0xFE0F;
}

// An emoji has the same picture with and without variation selectors.
std::string without_selectors(std::string_view emoji) {
  std::string plain;
  while (!emoji.empty())
    if (const char32_t c = text::take_character(emoji); !is_selector(c)) text::append_utf8(plain, c);
  return plain;
}

// "1f44d-1f3fd": no variation selectors.
std::string name_of(std::string_view emoji) {
  std::string name;
  while (!emoji.empty()) {
    const char32_t c = text::take_character(emoji);
    if (is_selector(c)) continue;
    name += fmt::format("{}{:x}", name.empty() ? "" : "-", uint32_t(c));
  }
  return name;
}

// None: the address isn't an emoji's.
std::optional<std::string> emoji_at(std::string_view address) {
  if (!address.starts_with(IMAGE_BASE) || !address.ends_with(ENDING)) return {};
  address = address.substr(IMAGE_BASE.size(), address.size() - IMAGE_BASE.size() - ENDING.size());
  std::string emoji;
  while (!address.empty()) {
    uint32_t character = 0;
    const char* end = address.data() + address.size();
    const auto read = std::from_chars(address.data(), end, character, 16);
    if (read.ec != std::errc{}) return {};
    text::append_utf8(emoji, character);
    address.remove_prefix(size_t(read.ptr - address.data()));
    if (address.starts_with('-')) address.remove_prefix(1);
  }
  return emoji;
}

// In place of an emoji that the font doesn't know.
drawcore::RgbaImage plain_box() {
  constexpr uint32_t SIDE = 24, MARGIN = 2;
  constexpr drawcore::Colour GREY{64, 64, 64, 128};
  drawcore::RgbaImage box{SIDE, SIDE, std::vector<drawcore::Colour>(SIDE * SIDE)};
  for (uint32_t y = MARGIN; y < SIDE - MARGIN; ++y)
    std::fill_n(&box.pixels[y * SIDE + MARGIN], SIDE - 2 * MARGIN, GREY);
  return box;
}

// Serves the text painter and the loaders of an interface, on its thread.
class Pictures : public toolkit::TextureLoader {
 public:
  // Called while the frame is being painted, which is too late to send a new picture along. So a new picture shows in
  // the next frame.
  std::optional<drawcore::TextureKey> texture_for(toolkit::Context& ctx, std::string_view cluster) {
    const auto known = painted_.find(std::string(cluster));
    const std::string& part = known != painted_.end()
                                  ? known->second
                                  : painted_.emplace(cluster, without_selectors(pictured_part(cluster))).first->second;
    Picture* picture = find(ctx, part);
    if (!picture || !picture->sent) ctx.request_redraw();
    return picture && picture->sent && picture->texture ? std::optional(picture->texture.key()) : std::nullopt;
  }

  toolkit::TextureLoad load(toolkit::Context& ctx, std::string_view uri, toolkit::SizeHint) override {
    const auto emoji = emoji_at(uri);
    if (!emoji) return toolkit::NotSupported{};
    const Picture* picture = find(ctx, *emoji);
    if (!picture) {
      ctx.request_redraw();
      return toolkit::Pending{};
    }
    if (!picture->texture && !box_) box_ = ctx.make_texture("unknown emoji", plain_box());
    const drawcore::OwnedTexture& shown = picture->texture ? picture->texture : box_;
    const auto [width, height] = shown.size();
    return toolkit::Texture{shown.key(), {float(width), float(height)}};
  }

  void end_pass() override {
    decoded_ = 0;
    if (pictures_.size() > MOST_KEPT) keep_latest(KEPT_OF_MORE, pass_);
    if (pictures_.size() > MOST_IDLE) keep_latest(MOST_IDLE, pass_ - IDLE);
    recent_.sweep();
    for (auto& [emoji, picture] : pictures_) picture.sent = true;
    pass_ = Clock::now();
  }

  std::string_view id() const override { return "emoji"; }
  void forget(std::string_view) override {}
  void forget_all() override {}
  size_t byte_size() const override { return pictures_.size() * 72 * 72 * 4; }

 private:
  using Clock = std::chrono::steady_clock;
  struct Picture {
    drawcore::OwnedTexture texture;  // none: the font doesn't know the emoji
    Clock::time_point used{};        // the start of the pass that last used it
    bool sent = false;               // to the painter
  };

  // The pictures used last stay, though they are unused now: the user may scroll back, or show a hidden window again.
  void keep_latest(size_t count, Clock::time_point used_since) {
    std::vector<decltype(pictures_)::iterator> latest_first;
    for (auto each = pictures_.begin(); each != pictures_.end(); ++each) latest_first.push_back(each);
    const auto others = latest_first.begin() + ptrdiff_t(count);
    std::ranges::nth_element(latest_first, others, std::greater(), [](auto each) { return each->second.used; });
    const size_t before = pictures_.size();
    for (const auto each : std::ranges::subrange(others, latest_first.end()))
      if (each->second.used < used_since) pictures_.erase(each);
    if (pictures_.size() < before) painted_.clear();
  }

  // None: enough for this frame.
  Picture* find(toolkit::Context& ctx, const std::string& emoji) {
    auto found = pictures_.find(emoji);
    if (found == pictures_.end()) {
      auto image = recent_.find(emoji);
      if (!image) {
        if (decoded_ == MOST_DECODED) return nullptr;
        ++decoded_;
        image = drawcore::text::emoji_picture(emoji);
        if (image) recent_.keep(emoji, *image);
      }
      // Emoji are shown at a third of their size, and would flicker without smaller versions.
      const drawcore::SamplerOptions options{.mipmap = drawcore::Filter::Linear};
      found = pictures_
                  .emplace(emoji, Picture{image ? ctx.make_texture("emoji", std::move(*image), options)
                                                : drawcore::OwnedTexture()})
                  .first;
    }
    found->second.used = pass_;
    return &found->second;
  }

  std::unordered_map<std::string, Picture> pictures_;
  drawcore::OwnedTexture box_;
  media::RecentPictures recent_;
  std::unordered_map<std::string, std::string> painted_;  // each emoji in a text, and the part of it that has a picture
  Clock::time_point pass_ = Clock::now();                 // when it began
  int decoded_ = 0;
};

// The text painter knows one source for the whole run, while a test opens many interfaces.
class LatestInterface : public drawcore::EmojiImageSource {
 public:
  void show_in(toolkit::Context ctx, std::shared_ptr<Pictures> pictures) {
    ctx_ = std::move(ctx);
    pictures_ = std::move(pictures);
  }
  std::optional<drawcore::TextureKey> texture_for(std::string_view cluster) override {
    return pictures_->texture_for(*ctx_, cluster);
  }

 private:
  std::optional<toolkit::Context> ctx_;
  std::shared_ptr<Pictures> pictures_;
};

}

bool has_picture(std::string_view emoji) {
  return drawcore::text::has_emoji_picture(pictured_part(emoji));
}

std::string name_of_unknown(std::string_view emoji) {
  if (has_picture(emoji)) return {};
  return fmt::format(":{}:", shortcode_for(emoji).value_or(emoji));
}

std::string image_url(std::string_view emoji) {
  return fmt::format("{}{}{}", IMAGE_BASE, name_of(pictured_part(emoji)), ENDING);
}

void install_images(toolkit::Context& ctx) {
  // Never destroyed: an interface can't safely be taken down among the last static objects.
  static const auto& source = *new std::shared_ptr(std::make_shared<LatestInterface>());
  const auto pictures = std::make_shared<Pictures>();
  ctx.add_loader(std::shared_ptr<toolkit::TextureLoader>(pictures));
  source->show_in(ctx, pictures);
  drawcore::install_emoji_images(source);
}

}
