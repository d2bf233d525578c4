/*
 * Loads pictures for the toolkit, which asks again in each frame. FastImages looks among the
 * decoded pictures first, then gets the file's bytes, and decodes small files of the program
 * itself at once while the rest go to the helper. Its answer lands in DecodedImages, and a redraw
 * lets the next frame find it there. Both sides share DecodedImages, whose mutex guards the
 * entries, and an entry must be expected before its job starts.
 */
#include "media/net_images/decode_queue.h"

#include <utility>

#include "base/log.h"
#include "imaging/decode.h"
#include "media/address_forms.h"
#include "media/avatar_colours.h"
#include "media/decoding/helper.h"
#include "media/net_images/decoders.h"
#include "media/net_images/default_avatars.h"
#include "toolkit/context.h"

namespace net_images {
namespace {

using namespace std::chrono_literals;

constexpr auto IDLE = 12s;

// Small pictures are decoded at once, on the interface thread: a few milliseconds are better than a frame without them.
bool is_quickly_decoded(std::string_view file) {
  constexpr size_t MOST_BYTES = 64 << 10, MOST_PIXELS = 512 * 512;
  if (file.size() > MOST_BYTES) return false;
  const auto size = imaging::size_of(file);
  // Without a readable size, decode_image fails before it decodes anything, so that is quick too.
  return !size || size->pixels() <= MOST_PIXELS;
}

// The same address may be kept in several sizes. The budget in the key comes from pixels_to_keep,
// so it is a power of two.
std::string key_of(std::string_view address, size_t most_pixels) {
  return fmt::format("{}#{}", address, most_pixels);
}

toolkit::ImageLoad to_load(std::string_view address, const Result<DecodedImage>& image) {
  if (image) return image->pixels;
  // The log gets the address without its query and fragment.
  log::info("talverno::net_images", "images: {}: {}", address.substr(0, address.find_first_of("?#")),
            image.error().text);
  return toolkit::LoadFailed{image.error().text};
}

}

std::optional<toolkit::ImageLoad> DecodedImages::find(std::string_view address, Clock::time_point now) {
  const std::lock_guard lock(mutex_);
  const auto found = entries_.find(std::string(address));
  if (found == entries_.end()) return {};
  // Asking also keeps a pending picture wanted, which keep_if_wanted checks before the work is
  // done.
  found->second.used = now;
  return found->second.what;
}

void DecodedImages::expect(std::string_view address) {
  const std::lock_guard lock(mutex_);
  // Replaces whatever was there, and starts the second within which keep_if_wanted says yes.
  entries_.insert_or_assign(std::string(address), Entry{toolkit::Pending{}, Clock::now()});
}

bool DecodedImages::keep_if_wanted(std::string_view address, Clock::time_point now) {
  const std::lock_guard lock(mutex_);
  const auto found = entries_.find(std::string(address));
  if (found == entries_.end()) return false;
  if (now - found->second.used < 1s) return true;
  // With the entry gone, the next load starts afresh instead of finding a pending picture that no
  // job will finish.
  entries_.erase(found);
  return false;
}

void DecodedImages::answer(std::string_view address, toolkit::ImageLoad what, Clock::time_point now) {
  const std::lock_guard lock(mutex_);
  const auto found = entries_.find(std::string(address));
  // A picture that was forgotten or given up in the meantime has no pending entry, and its answer
  // is dropped.
  if (found != entries_.end() && std::holds_alternative<toolkit::Pending>(found->second.what))
    found->second = {std::move(what), now};
  keep_within_budget(now);
}

// Pictures of the last second stay, since their textures may not be made yet.
void DecodedImages::keep_within_budget(Clock::time_point now) {
  constexpr size_t MOST_BYTES = 16 << 20;
  size_t sum = 0;
  // The sum also counts pictures that are removed here, and the order is the map's, not that of
  // age. With three unused pictures of 8 MB, the sums are 8, 16 and 24, so the third one goes. The
  // caller holds the mutex.
  std::erase_if(entries_, [&](const auto& each) {
    const auto* picture = std::get_if<Picture>(&each.second.what);
    if (picture) sum += (*picture)->pixels.size() * 4;
    return picture && sum > MOST_BYTES && now - each.second.used >= 1s;
  });
}

void DecodedImages::forget(std::string_view address) {
  const std::lock_guard lock(mutex_);
  entries_.erase(std::string(address));
}

void DecodedImages::forget_all() {
  const std::lock_guard lock(mutex_);
  entries_.clear();
}

void DecodedImages::sweep(Clock::time_point now) {
  const std::lock_guard lock(mutex_);
  // Failures and pending entries stay; a failed picture is thus not decoded again until it is
  // forgotten.
  std::erase_if(entries_, [&](const auto& each) {
    return std::holds_alternative<Picture>(each.second.what) && now - each.second.used >= IDLE;
  });
}

size_t DecodedImages::byte_size() const {
  const std::lock_guard lock(mutex_);
  size_t sum = 0;
  for (const auto& [address, entry] : entries_)
    if (const auto* picture = std::get_if<Picture>(&entry.what)) sum += (*picture)->pixels.size() * 4;
  return sum;
}

FastImages::FastImages(std::shared_ptr<DecodedImages> decoded, std::shared_ptr<decoding::Helper> helper)
    : decoded_(std::move(decoded)), helper_(std::move(helper)) {}

toolkit::ImageLoad FastImages::load(toolkit::Context& ctx, std::string_view address, toolkit::SizeHint hint) {
  const bool own = address.starts_with("bytes://");
  const std::string_view path = address.substr(0, address.find_first_of("?#"));
  // NotSupported passes the address on to the toolkit's own loader, which works on the interface thread. A small SVG
  // can keep it busy for hours, so it only gets the program's own drawings. An SVG from the network fails here as an
  // unknown format.
  if ((own ? path.ends_with(".svg") : !is_network_address(address)) || video::parse_frame_uri(address))
    return toolkit::NotSupported{};
  // These are drawn here, without a download or an entry among the decoded pictures.
  if (const auto avatar = default_avatar(address)) {
    media::remember_avatar_colour(address, avatar->background);
    return to_image(avatar->picture);
  }
  const size_t most_pixels = pixels_to_keep(hint);
  const std::string key = key_of(address, most_pixels);
  // This may be a pending entry or a failure as well, so a job under way isn't started twice.
  if (auto known = decoded_->find(key)) return std::move(*known);

  // The part after a '#' isn't in the file's address: it says how to decode the file.
  const toolkit::BytesLoad load = ctx.load_bytes(address.substr(0, address.find('#')));
  if (const auto* pending = std::get_if<toolkit::Pending>(&load)) return *pending;
  if (const auto* failed = std::get_if<toolkit::LoadFailed>(&load)) return *failed;
  const auto* file = std::get_if<toolkit::Bytes>(&load);
  if (!file) return toolkit::NotSupported{};

  const bool at_once = own && !is_picked_file(address) && is_quickly_decoded(*file->data);
  decoding::File job{.bytes = *file->data, .kept = file->data, .owner = media::owner_of(address)};
  // Nothing is expected yet at this point, so a later frame tries again. An entry made before this
  // check would be found as pending with no job behind it.
  if (!at_once && !helper_->has_room_for(job)) return toolkit::Pending{};
  toolkit::ImageLoad image = at_once ? to_load(address, decode_image(*file->data, most_pixels)) : toolkit::Pending{};
  // A picture decoded at once goes straight to the toolkit and isn't stored.
  if (std::holds_alternative<DecodedImages::Picture>(image)) return image;
  // Must come before the job is handed over: without the entry, is_wanted would say no and the
  // answer would be dropped.
  decoded_->expect(key);
  if (at_once) {
    decoded_->answer(key, image);  // a failure is reported once
    return image;
  }
  // The functions hold their own copies of the key and of the shared pictures, so they don't
  // depend on this loader staying alive.
  job.is_wanted = [key, decoded = decoded_] { return decoded->keep_if_wanted(key); };
  job.ended = [ctx] { ctx.request_redraw(); };
  helper_->image(std::move(job), most_pixels, address.contains("/avatars/"),
                 [key, address = std::string(address), decoded = decoded_](const Result<DecodedImage>& image) {
                   // The colour is kept even if nobody waits for the picture any more.
                   if (image && image->colour) media::remember_avatar_colour(address, *image->colour);
                   decoded->answer(key, to_load(address, image));
                 });
  return toolkit::Pending{};
}

void FastImages::forget_all() {
  helper_->forget_all();  // also for the other loaders that share it
  decoded_->forget_all();
}

void FastImages::forget(std::string_view address) {
  // Goes through all budgets that a key can hold, from 65,536 to 16,777,216 pixels: nine keys.
  for (size_t pixels = FEWEST_KEPT_PIXELS; pixels <= MOST_KEPT_PIXELS; pixels *= 2)
    decoded_->forget(key_of(address, pixels));
}

}
