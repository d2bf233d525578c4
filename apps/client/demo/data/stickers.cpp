/*
 * Answers sticker requests from constant data, without a network. A request's path is looked up in
 * a table that pairs it with a function, and that function builds the JSON when asked. Stickers
 * share a short form, to which pack stickers and server stickers each add their own fields.
 */
#include "demo/data/stickers.h"

#include <algorithm>

#include "base/result.h"
#include "demo/data/people.h"
#include "discord/model/type_numbers.h"

namespace demo {
namespace {

using json::list, json::object, json::Value;

constexpr std::string_view PACK = "823972583707377686", EMPORIUM = "321845546534830085";

struct Sticker {
  std::string_view id, name;
  int format = sticker_format::LOTTIE;
};

// The answers below pick stickers from both tables by index, so inserting or reordering rows
// changes which sticker a path returns.
constexpr Sticker PACK_STICKERS[] = {
    {"823973720266899506", "Mischievous"}, {"823973812748025937", "Evil"},      {"823974092700254238", "Laugh"},
    {"823974203929526292", "Taunt"},       {"823974530686648440", "Screaming"},
};
constexpr Sticker EMPORIUM_STICKERS[] = {
    {"859902015018237973", "CaughtIn4k", sticker_format::APNG},
    {"1242614475618652180", "Rock", sticker_format::APNG},
    {"1317593362869522502", "TurtleDance", sticker_format::GIF},
    {"865264423663697941", "DogChamp", sticker_format::PNG},
    {"875544476985212958", "Love", sticker_format::PNG},
};

// The fields that both kinds have in common. The emporium lists its stickers in just this form.
Value short_form(const Sticker& sticker) {
  return object({{"id", sticker.id}, {"name", sticker.name}, {"format_type", sticker.format}});
}

Value pack_sticker(const Sticker& sticker) {
  Value full = short_form(sticker);
  full.set("type", sticker_type::STANDARD);
  full.set("pack_id", PACK);
  return full;
}

// The server is given as text: "10" is the lounge, which the user is in, and EMPORIUM is a server
// missing from the user's own.
Value guild_sticker(const Sticker& sticker, std::string_view guild) {
  Value full = short_form(sticker);
  full.set("type", sticker_type::FROM_SERVER);
  full.set("guild_id", guild);
  full.set("available", true);
  return full;
}

Value sticker_packs() {
  Value stickers = list();
  for (const Sticker& sticker : PACK_STICKERS) stickers.push(pack_sticker(sticker));
  const Value pack =
      object({{"id", PACK},
              {"name", "Chaos Cat"},
              {"description", "Need to express some frustration? Anger? Want revenge? Chaos Cat can help."},
              {"stickers", stickers}});
  return object({{"sticker_packs", list({pack})}});
}

Value emporium() {
  Value stickers = list();
  for (const Sticker& sticker : EMPORIUM_STICKERS) stickers.push(short_form(sticker));
  return object({{"id", EMPORIUM},
                 {"name", "Sticker Emporium"},
                 {"icon", nullptr},
                 {"approximate_presence_count", 12345},
                 {"approximate_member_count", 98765},
                 {"features", list({"DISCOVERABLE"})},
                 {"stickers", stickers}});
}

struct Answer {
  std::string_view path;
  Value (*build)();
};
// Paths are compared whole, so "/sticker-packs/" with a final slash isn't found. The index has to
// fit the id in the path: PACK_STICKERS[4] is 823974530686648440. The path ending in "/guild"
// returns the sticker's server instead of the sticker.
constexpr Answer ANSWERS[] = {
    {"/sticker-packs", sticker_packs},
    {"/stickers/823974530686648440", [] { return pack_sticker(PACK_STICKERS[4]); }},
    {"/stickers/865264423663697941", [] { return guild_sticker(EMPORIUM_STICKERS[3], "10"); }},
    {"/stickers/1317593362869522502", [] { return guild_sticker(EMPORIUM_STICKERS[2], "10"); }},
    {"/stickers/859902015018237973", [] { return guild_sticker(EMPORIUM_STICKERS[0], EMPORIUM); }},
    {"/stickers/859902015018237973/guild", emporium},
};

}

// An unknown path is an ordinary error for the caller to pass on, not an exception.
Result<Value> answer_sticker_request(std::string_view path) {
  const auto answer = std::ranges::find(ANSWERS, path, &Answer::path);
  if (answer == std::end(ANSWERS)) return std::unexpected(base::Error{"Unknown Sticker"});
  return answer->build();
}

}
