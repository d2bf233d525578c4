/*
 * Finds a platform in a fixed table by its exact name and returns its colour with an SVG painted
 * in it. A row with a carried file takes its SVG from there, and the others name a glyph of the
 * icon font. Both kinds pass through filled(), so callers get a picture that needs no further
 * colouring.
 */
#include "style/brand_marks.h"

#include <algorithm>

#include <fmt/format.h>

#include "base/carried.h"
#include "style/icon_glyphs.h"

extern "C" {
extern const base::CarriedFile carried_mark_battledotnet, carried_mark_bluesky, carried_mark_bungie,
    carried_mark_crunchyroll, carried_mark_dota2, carried_mark_ebay, carried_mark_epicgames, carried_mark_facebook,
    carried_mark_github, carried_mark_instagram, carried_mark_leagueoflegends, carried_mark_letterboxd,
    carried_mark_mastodon, carried_mark_paypal, carried_mark_playstation, carried_mark_reddit, carried_mark_riotgames,
    carried_mark_roblox, carried_mark_spotify, carried_mark_steam, carried_mark_tiktok, carried_mark_twitch,
    carried_mark_x, carried_mark_youtube;
}

namespace brand_marks {
namespace {

constexpr uint32_t WHITE = 0xFFFFFF;

struct Platform {
  std::string_view name;
  uint32_t colour;
  const base::CarriedFile* file;
  std::string_view icon{};  // from the icon font, if there is no logo
};
// find() takes the first row whose name matches, so names must stay unique. Each row needs either
// a file or an icon, because the icon is looked up whenever the file is null. Two names may share
// a logo, as "twitter" and "x" do.
const Platform PLATFORMS[] = {
    {"amazon-music", 0x25D1DA, nullptr, "music_note"},
    {"battlenet", 0x148EFF, &carried_mark_battledotnet},
    {"bluesky", 0x0285FF, &carried_mark_bluesky},
    {"bungie", 0x0075BB, &carried_mark_bungie},
    {"crunchyroll", 0xFF5E00, &carried_mark_crunchyroll},
    {"domain", WHITE, nullptr, "language"},
    {"dota2", 0xBF2E1A, &carried_mark_dota2},
    {"ebay", 0xE53238, &carried_mark_ebay},
    {"epicgames", WHITE, &carried_mark_epicgames},
    {"facebook", 0x0866FF, &carried_mark_facebook},
    {"github", WHITE, &carried_mark_github},
    {"instagram", 0xE4405F, &carried_mark_instagram},
    {"leagueoflegends", 0xC28F2C, &carried_mark_leagueoflegends},
    {"letterboxd", WHITE, &carried_mark_letterboxd},
    {"mastodon", 0x6364FF, &carried_mark_mastodon},
    {"paypal", 0x002991, &carried_mark_paypal},
    {"playstation", 0x0070D1, &carried_mark_playstation},
    {"reddit", 0xFF4500, &carried_mark_reddit},
    {"riotgames", 0xEB0029, &carried_mark_riotgames},
    {"roblox", WHITE, &carried_mark_roblox},
    {"spotify", 0x1DB954, &carried_mark_spotify},
    {"steam", WHITE, &carried_mark_steam},
    {"tf2", 0xCF6A32, nullptr, "build"},
    {"tiktok", WHITE, &carried_mark_tiktok},
    {"twitch", 0x9146FF, &carried_mark_twitch},
    {"twitter", WHITE, &carried_mark_x},
    {"x", WHITE, &carried_mark_x},
    {"xbox", 0x107C10, nullptr, "sports_esports"},
    {"youtube", 0xFF0000, &carried_mark_youtube},
};

// Replaces the first "currentColor" or, if there is none, puts a fill attribute right after "<svg
// ", from where shapes without their own fill inherit it. Such an SVG must contain "<svg " with
// the space, since the place is counted from it. The six-digit padding keeps leading zeros:
// 0x0285FF becomes "#0285FF".
std::string filled(std::string svg, uint32_t colour) {
  constexpr std::string_view START = "<svg ", OPEN = "currentColor";
  const std::string hex = fmt::format("#{:06X}", colour);
  if (const size_t at = svg.find(OPEN); at != svg.npos) return svg.replace(at, OPEN.size(), hex);
  return svg.insert(svg.find(START) + START.size(), "fill=\"" + hex + "\" ");
}

}

// An unknown name gives an empty result. The comparison is case-sensitive.
std::optional<Mark> find(std::string_view platform) {
  const auto row = std::ranges::find(PLATFORMS, platform, &Platform::name);
  if (row == std::end(PLATFORMS)) return {};
  return Mark{row->colour,
              filled(row->file ? std::string(row->file->text()) : fonts::icon_svg(row->icon), row->colour)};
}

}
