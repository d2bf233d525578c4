/*
 * Builds and takes apart the addresses under which animations, their frames and network images are
 * known. loader_key marks an address and bytes_uri undoes the mark; frame_uri appends a frame's
 * number and parse_frame_uri splits it off again. The functions that return a string_view point
 * into their argument, which must outlive the result.
 */
#include "media/address_forms.h"

#include <charconv>

#include <fmt/format.h>

#include "discord/api/server.h"

namespace video {
namespace {

constexpr std::string_view ANIMATION = ".gif", FRAME = "#vframe=";

}

std::string loader_key(std::string_view address) {
  if (!address.ends_with(ANIMATION) && !address.contains(".gif#")) return std::string(address);
  const size_t hash = address.find('#');
  std::string key(address.substr(0, hash));
  // A mark that leaves the query valid: "a.gif" becomes "a.gif?", but "a.gif?x=y.gif" already has
  // a query and gets "&".
  if (key.ends_with(ANIMATION)) key += key.contains('?') ? '&' : '?';
  if (hash == address.npos) return key;

  std::string fragment(address.substr(hash));
  for (size_t at = fragment.find(".gif#", 1); at != fragment.npos; at = fragment.find(".gif#", at + 1))
    fragment.insert(at + ANIMATION.size(), "~");
  key += fragment;
  if (key.ends_with(ANIMATION)) key += '~';
  return key;
}

std::string_view bytes_uri(std::string_view key) {
  const std::string_view uri = key.substr(0, key.find('#'));
  // Drops the last character, or nothing if the uri is empty, where size() - 1 would wrap around.
  const std::string_view shorter = uri.substr(0, uri.size() - !uri.empty());
  const bool marked = uri.ends_with('?') || uri.ends_with('&');
  return marked && shorter.ends_with(ANIMATION) ? shorter : uri;
}

std::optional<uint64_t> parse_count(std::string_view digits) {
  // from_chars takes no plus sign, so one is removed; "++1" still fails.
  if (digits.starts_with('+')) digits.remove_prefix(1);
  uint64_t number = 0;
  const auto read = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  if (read.ec != std::errc{} || read.ptr != digits.data() + digits.size()) return {};
  return number;
}

std::optional<FrameAddress> parse_frame_uri(std::string_view address) {
  // Searches from the end, since the key may itself contain the marker.
  const size_t at = address.rfind(FRAME);
  if (at == address.npos) return {};
  const auto frame = parse_count(address.substr(at + FRAME.size()));
  return frame ? std::optional(FrameAddress{address.substr(0, at), *frame}) : std::nullopt;
}

std::string frame_uri(std::string_view key, uint64_t frame) {
  return fmt::format("{}{}{}", key, FRAME, frame);
}

}

namespace net_images {

bool is_network_address(std::string_view address) {
  if (address.starts_with("https://")) return true;
  if (!address.starts_with("http://")) return false;
  const std::string server = discord::server::base_url();
  if (!address.starts_with(server)) return false;
  address.remove_prefix(server.size());
  // The server's name must end here, or a server on port 80 would also match port 8080.
  return address.empty() || address.starts_with('/');
}

bool is_picked_file(std::string_view address) {
  return address.starts_with("bytes://preview-");
}

std::optional<std::string_view> frame_source_uri(std::string_view address) {
  if (const auto frame = video::parse_frame_uri(address)) return frame->key;
  const size_t hash = address.rfind('#');
  if (hash == address.npos || !video::parse_count(address.substr(hash + 1))) return {};
  const std::string_view source = address.substr(0, hash);
  return source.contains(".gif") ? std::optional(source) : std::nullopt;
}

}
