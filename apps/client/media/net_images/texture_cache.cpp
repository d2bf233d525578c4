#include "media/net_images/texture_cache.h"

#include <algorithm>
#include <mutex>
#include <set>
#include <utility>

#include "media/address_forms.h"
#include "media/net_images/decode_limits.h"
#include "toolkit/context.h"

namespace net_images {
namespace {

using drawcore::Filter;
using Picture = std::shared_ptr<const drawcore::RgbaImage>;

constexpr double SWEEP_EVERY = 5, PAUSE_COUNTS_AS = 10;
constexpr double IDLE = 45, IDLE_EMOJI = 600;
constexpr double A_LOOK = 1, A_LONG_LOOK = 10;

// Emoji in a chat come back often, so they stay longer. The thousands of the emoji picker don't.
constexpr size_t MOST_IDLE_BYTES = 2 << 20;

// Where OpenGL runs on the processor, the allocator puts up to 20 small textures into one piece of memory, which isn't
// freed until the last of them goes. So few unused ones are kept: otherwise those that stay would hold the memory of
// all.
constexpr size_t SMALL = 128 << 10, MOST_SMALL_UNUSED_BYTES = 4 << 20;

double idle_limit(std::string_view key, double seconds_seen) {
  return key.contains("/emojis/") && seconds_seen >= A_LONG_LOOK ? IDLE_EMOJI : IDLE;
}

// A big photograph in a small place would flicker without smaller versions of it.
drawcore::SamplerOptions sampling(bool is_animation) {
  return {.mipmap = is_animation ? Filter::None : Filter::Linear};
}

toolkit::Texture answer(const drawcore::OwnedTexture& texture) {
  const auto [width, height] = texture.size();
  return {texture.key(), {float(width), float(height)}};
}

// Returns an answer without a picture as the texture loader's own answer.
toolkit::TextureLoad without_picture(const toolkit::ImageLoad& load) {
  if (const auto* pending = std::get_if<toolkit::Pending>(&load)) return *pending;
  if (const auto* failed = std::get_if<toolkit::LoadFailed>(&load)) return *failed;
  return toolkit::NotSupported{};
}

std::optional<std::string> source_of(std::string_view key, bool animated) {
  if (animated) return std::string(video::bytes_uri(key));
  const auto source = frame_source_uri(key);
  return source ? std::optional(std::string(*source)) : std::nullopt;
}

}

LruTextures::LruTextures(Hooks hooks) : hooks_(std::move(hooks)) {}

toolkit::TextureLoad LruTextures::load(toolkit::Context& ctx, std::string_view address, toolkit::SizeHint hint) {
  // The program's own drawings are drawn again for each size; the toolkit's own loader keeps the sizes apart.
  if (address.starts_with("bytes://") && address.ends_with(".svg")) return toolkit::NotSupported{};
  const double now = ctx.input().time;
  if (now != drawn_) drawn_before_ = std::exchange(drawn_, now);
  if (now - swept_ >= SWEEP_EVERY) sweep(now);

  Asked asked{.address = address, .key = address, .hint = hint};
  if (const auto frame = video::parse_frame_uri(address)) {
    asked.key = frame->key;
    asked.frame = frame->frame;
  }

  Entry* entry = find(asked);
  if (!entry) return make(ctx, asked);
  entry->used = now;
  // If the texture has less than half of the pixels that were allowed, the file has no more.
  const auto [width, height] = entry->texture.size();
  const bool is_too_coarse =
      pixels_to_keep(hint) > entry->most_pixels && size_t(width) * height > entry->most_pixels / 2;
  const bool is_outdated = asked.frame ? entry->frame != asked.frame : is_too_coarse;
  return is_outdated ? replace_picture(ctx, asked, *entry) : answer(entry->texture);
}

bool LruTextures::show_frame(toolkit::Context& ctx, std::string_view frame_address) {
  const auto frame = video::parse_frame_uri(frame_address);
  const auto found = frame ? entries_.find(frame->key) : entries_.end();
  if (found == entries_.end()) return false;
  bool was_drawn = false;
  for (Entry& entry : found->second) {
    if (entry.used != ctx.input().time) continue;
    was_drawn = true;
    if (entry.frame == frame->frame) continue;
    const drawcore::PixelSize size = entry.texture.size();
    replace_picture(ctx, {.address = frame_address, .frame = frame->frame}, entry);
    if (entry.frame != frame->frame || entry.texture.size() != size) ctx.request_redraw();
  }
  return was_drawn;
}

LruTextures::Entry* LruTextures::find(const Asked& asked) {
  const auto found = entries_.find(asked.key);
  if (found == entries_.end()) return nullptr;
  const auto entry = std::ranges::find(found->second, asked.frame.has_value(), &Entry::is_animation);
  return entry == found->second.end() ? nullptr : &*entry;
}

// The old picture stays until the new frame or the finer picture is loaded.
toolkit::TextureLoad LruTextures::replace_picture(toolkit::Context& ctx, const Asked& asked, Entry& entry) {
  const toolkit::ImageLoad load = ctx.load_image(asked.address, asked.hint);
  if (std::holds_alternative<toolkit::Pending>(load)) return answer(entry.texture);
  const auto* picture = std::get_if<Picture>(&load);
  entry.most_pixels = pixels_to_keep(asked.hint);
  if (!picture) return asked.frame ? without_picture(load) : answer(entry.texture);

  const bool same_size = entry.texture.size() == drawcore::PixelSize{(*picture)->width, (*picture)->height};
  const auto textures = ctx.textures();
  {
    const std::lock_guard lock(textures->mutex);
    textures->registry.upload(entry.texture.key(),
                              {.image = *picture,
                               .options = sampling(entry.is_animation()),
                               .at = same_size ? std::optional(drawcore::PixelSize{0, 0}) : std::nullopt});
  }
  entry.frame = asked.frame;
  return answer(entry.texture);
}

toolkit::ImageLoad LruTextures::load_picture(toolkit::Context& ctx, const Asked& asked) {
  if (asked.frame) return ctx.load_image(asked.address, asked.hint);
  if (auto recent = recent_.find(asked.key)) return std::make_shared<const drawcore::RgbaImage>(std::move(*recent));
  toolkit::ImageLoad load = ctx.load_image(asked.address, asked.hint);
  const auto* picture = std::get_if<Picture>(&load);
  if (picture && (*picture)->pixels.size() * sizeof(drawcore::Colour) <= SMALL) recent_.keep(asked.key, **picture);
  return load;
}

toolkit::TextureLoad LruTextures::make(toolkit::Context& ctx, const Asked& asked) {
  const toolkit::ImageLoad load = load_picture(ctx, asked);
  const auto* picture = std::get_if<Picture>(&load);
  if (!picture) return without_picture(load);

  const auto textures = ctx.textures();
  drawcore::OwnedTexture texture = [&] {
    const std::lock_guard lock(textures->mutex);
    return drawcore::OwnedTexture(
        textures->registry.allocate(std::string(asked.key), *picture, sampling(asked.frame.has_value())), textures);
  }();
  const toolkit::Texture ready = answer(texture);
  const double now = ctx.input().time;
  entries_[std::string(asked.key)].push_back({.texture = std::move(texture),
                                              .made = now,
                                              .used = now,
                                              .frame = asked.frame,
                                              .most_pixels = pixels_to_keep(asked.hint),
                                              .picture = recent_.stay_of(asked.key)});
  has_new_ = true;
  if (!asked.frame && !frame_source_uri(asked.address)) hooks_.drop_bytes(asked.address);
  return ready;
}

void LruTextures::sweep(double now) {
  // A hidden window draws nothing, but needs its last pictures again when it comes back. So a long pause counts as a
  // short one.
  const double pause = now - std::exchange(swept_, now);
  if (pause >= PAUSE_COUNTS_AS)
    for (auto& [key, entries] : entries_)
      for (Entry& entry : entries) {
        entry.made += pause - PAUSE_COUNTS_AS;
        entry.used += pause - PAUSE_COUNTS_AS;
      }
  hooks_.sweep();
  recent_.sweep();

  drop([now](std::string_view key, const Entry& entry) {
    return now - entry.used >= idle_limit(key, entry.used - entry.made);
  });
  make_room({.unused_since = now - IDLE}, MOST_IDLE_BYTES);
}

void LruTextures::drop(const std::function<bool(std::string_view key, const Entry&)>& goes) {
  std::set<std::string> unused, used;
  for (auto& [key, entries] : entries_)
    std::erase_if(entries, [&](const Entry& entry) {
      const bool is_dropped = goes(key, entry);
      if (is_dropped && was_looked_at(entry))
        if (const auto picture = recent_.find(key)) recent_.keep(key, *picture);
      if (auto source = source_of(key, entry.frame.has_value()))
        (is_dropped ? unused : used).insert(std::move(*source));
      return is_dropped;
    });
  std::erase_if(entries_, [](const auto& each) { return each.second.empty(); });
  for (const std::string& source : unused)
    if (!used.contains(source)) hooks_.drop_bytes(source);
}

void LruTextures::end_pass() {
  if (std::exchange(has_new_, false)) keep_within_budget();
}

// Keeps everything that the last frames drew.
void LruTextures::keep_within_budget() {
  constexpr size_t MOST_BYTES = 48 << 20;
  constexpr double ON_SCREEN = 1;
  const double off_screen = drawn_before_ - ON_SCREEN;
  const Which small{.unused_since = drawn_before_, .is_small = true};
  if (byte_size(small) > MOST_SMALL_UNUSED_BYTES) make_room(small, MOST_SMALL_UNUSED_BYTES / 2);
  const size_t all = byte_size({}), unused = byte_size({.unused_since = off_screen});
  if (all > MOST_BYTES) make_room({.unused_since = off_screen}, MOST_BYTES - std::min(MOST_BYTES, all - unused));
}

void LruTextures::make_room(Which which, size_t most_bytes) {
  std::vector<const Entry*> unused;
  for (const auto& [key, entries] : entries_)
    for (const Entry& entry : entries)
      if (which.holds(entry)) unused.push_back(&entry);
  std::ranges::sort(unused, std::greater(), &Entry::used);
  size_t sum = 0;
  const auto first_without_room =
      std::ranges::find_if(unused, [&](const Entry* entry) { return (sum += bytes_of(*entry)) > most_bytes; });
  if (first_without_room == unused.end()) return;
  which.unused_since = (*first_without_room)->used;
  drop([which](auto, const Entry& entry) { return which.holds(entry); });
}

void LruTextures::forget(std::string_view address) {
  const auto frame = video::parse_frame_uri(address);
  const std::string key(frame ? frame->key : address);
  entries_.erase(key);
  entries_.erase(video::loader_key(key));
  recent_.forget(key);
}

void LruTextures::forget_all() {
  entries_.clear();
  recent_.forget_all();
}

bool LruTextures::Which::holds(const Entry& entry) const {
  if (entry.used > unused_since) return false;
  if (!is_small) return true;
  if (bytes_of(entry) > SMALL) return false;
  // A picture that the user has looked at may only go if it can come back at once. The frames of an animation can, from
  // their loader.
  return entry.frame || !entry.picture.expired() || !was_looked_at(entry);
}

size_t LruTextures::byte_size(Which which) const {
  size_t sum = 0;
  for (const auto& [key, entries] : entries_)
    for (const Entry& entry : entries)
      if (which.holds(entry)) sum += bytes_of(entry);
  return sum;
}

bool LruTextures::was_looked_at(const Entry& entry) {
  return entry.used - entry.made >= A_LOOK;
}

size_t LruTextures::bytes_of(const Entry& entry) {
  const auto [width, height] = entry.texture.size();
  const size_t bytes = size_t(width) * height * 4;
  return entry.is_animation() ? bytes : bytes + bytes / 3;  // including its smaller versions
}

}
