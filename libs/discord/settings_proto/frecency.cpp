#include "discord/settings_proto/frecency.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <functional>
#include <tuple>

#include "base/text/encodings.h"
#include "discord/settings_proto/fields.h"

namespace discord::settings_proto {
namespace {

constexpr uint32_t VERSIONS = 1, DATA_VERSION = 3, GIFS = 2, STICKERS = 4, FAVOURITE_EMOJI = 5, EMOJI = 6,
                   REACTIONS = 13;
constexpr uint32_t ENTRY = 1, KEY = 1, VALUE = 2;
constexpr uint32_t FORMAT = 1, SOURCE = 2, WIDTH = 3, HEIGHT = 4, ORDER = 5;
constexpr uint32_t TOTAL_USES = 1, RECENT_USES = 2, FRECENCY = 3, SCORE = 4;

struct Pair {
  std::string_view key, value;
};
Pair read_pair(std::string_view entry) {
  Pair pair;
  for (WireFields field(entry); field.next();) {
    if (field.number == KEY) pair.key = field.value.bytes;
    if (field.number == VALUE) pair.value = field.value.bytes;
  }
  return pair;
}

void append_pair(std::string& message, std::string_view key, std::string_view value) {
  std::string entry;
  append_bytes(entry, KEY, key);
  append_bytes(entry, VALUE, value);
  append_bytes(message, ENTRY, entry);
}

FavoriteGif read_gif(const Pair& pair) {
  FavoriteGif gif{.url = std::string(pair.key)};
  for (WireFields field(pair.value); field.next();) {
    const auto number = uint32_t(field.value.number);
    switch (field.number) {
    case FORMAT:
      gif.format = number;
      break;
    case SOURCE:
      gif.src = field.value.bytes;
      break;
    case WIDTH:
      gif.width = number;
      break;
    case HEIGHT:
      gif.height = number;
      break;
    case ORDER:
      gif.order = number;
      break;
    }
  }
  return gif;
}

std::string write_gif(const FavoriteGif& gif) {
  std::string message;
  if (gif.format) append_number(message, FORMAT, gif.format);
  append_bytes(message, SOURCE, gif.src);
  append_number(message, WIDTH, gif.width);
  append_number(message, HEIGHT, gif.height);
  append_number(message, ORDER, gif.order);
  return message;
}

std::vector<FavoriteGif> read_gifs(std::string_view message) {
  std::vector<FavoriteGif> gifs;
  for (WireFields field(message); field.next();)
    if (field.number == ENTRY) gifs.push_back(read_gif(read_pair(field.value.bytes)));
  std::ranges::sort(gifs, std::greater(), [](const FavoriteGif& gif) { return std::tie(gif.order, gif.url); });
  return gifs;
}

FrecencyMap read_map(std::string_view message) {
  FrecencyMap map;
  for (WireFields field(message); field.next();) {
    if (field.number != ENTRY) continue;
    const Pair pair = read_pair(field.value.bytes);
    FrecencyEntry& entry = map[std::string(pair.key)];
    for (WireFields part(pair.value); part.next();) {
      if (part.number == TOTAL_USES) entry.total_uses = uint32_t(part.value.number);
      if (part.number == RECENT_USES)
        for (const uint64_t use : numbers(part.value, WireType::Number)) entry.recent_uses.push_back(use);
    }
    std::ranges::sort(entry.recent_uses);
  }
  return map;
}

std::vector<uint64_t> read_stickers(std::string_view message) {
  std::vector<std::pair<uint64_t, uint64_t>> scored;  // score and id
  for (WireFields field(message); field.next();) {
    if (field.number != ENTRY) continue;
    auto& [score, id] = scored.emplace_back();
    for (WireFields part(field.value.bytes); part.next();)
      if (part.number == KEY) id = part.value.number;
    for (WireFields part(read_pair(field.value.bytes).value); part.next();)
      if (part.number == SCORE) score = part.value.number;
  }
  std::ranges::sort(scored, std::greater());
  std::vector<uint64_t> ids;
  for (const auto& [score, id] : scored) ids.push_back(id);
  return ids;
}

// A use counts only half after two weeks.
double mean_weight(const FrecencyEntry& entry, uint64_t now_ms) {
  constexpr double HALF_LIFE_MS = 14.0 * 24 * 3600 * 1000;
  double sum = 0;
  for (const uint64_t use : entry.recent_uses) {
    const double age = now_ms > use ? double(now_ms - use) : 0;
    sum += 100 * std::exp2(-age / HALF_LIFE_MS);
  }
  return entry.recent_uses.empty() ? 0 : sum / double(entry.recent_uses.size());
}

uint64_t frecency(const FrecencyEntry& entry, uint64_t now_ms) {
  return uint64_t(std::llround(entry.total_uses * mean_weight(entry, now_ms)));
}

std::string write_map(const FrecencyMap& map, uint64_t now_ms) {
  std::string message;
  for (const auto& [key, entry] : map) {
    std::string uses, value;
    for (const uint64_t use : entry.recent_uses) {
      std::string field;
      append_number(field, 1, use);
      uses += std::string_view(field).substr(1);  // packed: without the field's number
    }
    append_number(value, TOTAL_USES, entry.total_uses);
    if (!uses.empty()) append_bytes(value, RECENT_USES, uses);
    append_number(value, FRECENCY, frecency(entry, now_ms));
    append_number(value, SCORE, uint64_t(std::llround(mean_weight(entry, now_ms))));
    append_pair(message, key, value);
  }
  return message;
}

}

void FrecencyEntry::record_use(uint64_t now_ms) {
  constexpr size_t KEPT = 10;
  ++total_uses;
  recent_uses.insert(std::ranges::upper_bound(recent_uses, now_ms), now_ms);
  if (recent_uses.size() > KEPT) recent_uses.erase(recent_uses.begin(), recent_uses.end() - KEPT);
}

Result<FrecencySettings> decode_frecency_settings(std::string_view base64) {
  const auto fields = parse_base64(base64);
  if (!fields) return std::unexpected(fields.error());
  FrecencySettings settings;
  settings.data_version = field_at_path(*fields, {VERSIONS, DATA_VERSION}).value_or(0);
  const auto part = [&](uint32_t number) {
    const auto found = fields->find(number);
    const auto value = found == fields->end() ? std::nullopt : value_at_path(found->second, {number});
    return value ? value->bytes : std::string_view();
  };
  settings.raw_gifs = part(GIFS);
  settings.favourite_gifs = read_gifs(settings.raw_gifs);
  for (WireFields field(part(FAVOURITE_EMOJI)); field.next();)
    if (field.number == ENTRY) settings.favourite_emoji.emplace_back(field.value.bytes);
  settings.emoji = read_map(part(EMOJI));
  settings.reactions = read_map(part(REACTIONS));
  settings.stickers = read_stickers(part(STICKERS));
  return settings;
}

std::string encode_frecency_maps(const FrecencyMap* emoji, const FrecencyMap* reactions) {
  using namespace std::chrono;
  const auto now = uint64_t(duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count());
  std::string message;
  if (emoji) append_bytes(message, EMOJI, write_map(*emoji, now));
  if (reactions) append_bytes(message, REACTIONS, write_map(*reactions, now));
  return text::base64(message);
}

std::vector<std::string> frecent_keys(const FrecencyMap& map, uint64_t now_ms, size_t count) {
  uint64_t newest = 0;
  for (const auto& [key, entry] : map)
    if (!entry.recent_uses.empty()) newest = std::max(newest, entry.recent_uses.back());
  return frecent_keys_at(map, newest ? newest : now_ms, count);
}

std::vector<std::string> frecent_keys_at(const FrecencyMap& map, uint64_t now_ms, size_t count) {
  std::vector<std::pair<uint64_t, std::string>> scored;
  for (const auto& [key, entry] : map)
    if (const uint64_t score = frecency(entry, now_ms)) scored.emplace_back(UINT64_MAX - score, key);
  std::ranges::sort(scored);
  std::vector<std::string> keys;
  for (auto& [score, key] : scored) {
    if (keys.size() == count) break;
    keys.push_back(std::move(key));
  }
  return keys;
}

bool contains_favourite_gif(const FrecencySettings& settings, std::string_view url) {
  return std::ranges::find(settings.favourite_gifs, url, &FavoriteGif::url) != settings.favourite_gifs.end();
}

void apply_favourite_gif(FrecencySettings& settings, FavoriteGif gif, bool add) {
  if (auto message = encode_favourite_gifs_message(settings.raw_gifs, gif, add))
    settings.raw_gifs = std::move(*message);
  auto& gifs = settings.favourite_gifs;
  std::erase_if(gifs, [&](const FavoriteGif& other) { return other.url == gif.url; });
  if (!add) return;
  gif.order = 1;
  for (const FavoriteGif& other : gifs) gif.order = std::max(gif.order, other.order + 1);
  gifs.insert(gifs.begin(), std::move(gif));
}

Result<std::string> encode_favourite_gifs(const FrecencySettings& settings, const FavoriteGif& gif, bool add) {
  const auto message = encode_favourite_gifs_message(settings.raw_gifs, gif, add);
  if (!message) return std::unexpected(message.error());
  std::string record;
  append_bytes(record, GIFS, *message);
  return text::base64(record);
}

Result<std::string> encode_favourite_gifs_message(std::string_view raw, const FavoriteGif& gif, bool add) {
  std::string message;
  FavoriteGif added = gif;
  added.order = 1;
  WireFields field(raw);
  while (field.next()) {
    if (field.number == ENTRY) {
      const FavoriteGif other = read_gif(read_pair(field.value.bytes));
      if (other.url == gif.url) continue;
      added.order = std::max(added.order, other.order + 1);
    }
    message += field.record;
  }
  if (field.is_broken()) return std::unexpected(base::Error{"couldn't decode Discord settings"});
  if (add) append_pair(message, added.url, write_gif(added));
  return message;
}

}
