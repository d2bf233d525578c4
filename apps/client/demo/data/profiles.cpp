/*
 * Builds the JSON for a user's profile, a server's profile and a server's member list. Users,
 * presences and role ids come from the shared people data, and only the biographies and server
 * descriptions are kept here. The member list is one flat sequence in which each group's header
 * comes directly before its member.
 */
#include "demo/data/profiles.h"

#include <algorithm>

#include "text/format/local_time.h"

namespace demo {
namespace {

using json::list, json::object, json::Value;

// The defaults also serve users without a biography: empty texts and this accent color.
struct Biography {
  Snowflake user;
  std::string_view text, pronouns;
  uint32_t accent_color = 0x5865F2;
};

constexpr Biography BIOGRAPHIES[] = {
    {ME, "Trying out **TalVerno** 🐙", "they/them"},
    {PEBBLE,
     "Hi, I'm Pebble, the unofficial mascot of this demo. I like `constexpr`, shells and *very* small binaries.",
     "it/its", 0xE8590C},
    {QUILL, "It looks like you're reading my bio. Would you like help with that? 🪶", "he/him", 0xFEE75C},
    {BRISTLE, "while (touched) spikes++;", "they/them", 0xEB459E},
    {BOT, "I answer `ping`.", "", 0x57F287},
};

// The id is a Value because it may be a role's id or a word such as "online". The count is fixed
// at 1, so a group with a second member would need another count.
Value group(const Value& id) {
  return object({{"group", object({{"id", id}, {"count", 1}})}});
}

Value member(Snowflake guild, Snowflake user) {
  return object(
      {{"member", object({{"user", build_user(user)},
                          {"roles", member_role_ids(user, guild)},
                          {"presence", build_presence(user)},
                          {"premium_since", user == QUILL ? Value("2026-03-04T18:00:00+00:00") : Value()}})}});
}

}

Value build_profile(Snowflake user, std::optional<Snowflake> guild) {
  // Starting from int64_t keeps the product in 64 bits: 400 days are 34,560,000,000 ms, too many
  // for 32.
  constexpr int64_t MEMBER_FOR_MS = int64_t(400) * 24 * 60 * 60 * 1000;
  const auto found = std::ranges::find(BIOGRAPHIES, user, &Biography::user);
  const Biography biography = found == std::end(BIOGRAPHIES) ? Biography{} : *found;
  // Stays null when the profile is asked for outside a server.
  Value membership;
  if (guild) {
    membership = object(
        {{"roles", member_role_ids(user, *guild)}, {"joined_at", format::timestamp_of(now_ms() - MEMBER_FOR_MS)}});
  }
  return object(
      {{"user", build_user(user)},
       {"user_profile",
        object({{"bio", biography.text}, {"pronouns", biography.pronouns}, {"accent_color", biography.accent_color}})},
       {"guild_member", membership},
       {"badges", list()},
       {"mutual_guilds", list({object({{"id", LOUNGE}}), object({{"id", CORNER}})})}});
}

// Any id other than CORNER gets the lounge's profile.
Value build_guild_profile(Snowflake guild) {
  const bool is_corner = guild == CORNER;
  const auto trait = [](std::string_view emoji, std::string_view label) {
    return object({{"emoji_name", emoji}, {"label", label}});
  };
  return object({{"id", guild},
                 {"name", is_corner ? "Modders Corner" : "Hive Lounge"},
                 {"member_count", 1024},
                 {"online_count", 117},
                 {"description", "A small place for people who like their software native."},
                 {"brand_color_primary", "#3BA5E8"},
                 {"tag", is_corner ? "LOOM" : "HIVE"},
                 {"traits", list({trait("🐙", "Octopuses"), trait("🎨", "Theming"), trait("🧩", "Plugins"),
                                  trait("⚡", "Speed"), trait("🛠️", "Tools")})}});
}

// Four roles give eight items, and the "online" group with ME adds two, which makes ten. The
// counts of 5 below are written by hand and have to change along with the people.
Value build_member_list(Snowflake guild) {
  Value items = list();
  for (const MemberRole& role : member_roles()) {
    items.push(group(role.id_in(guild)));
    items.push(member(guild, role.member));
  }
  // ME has no role, so the loop above leaves ME out.
  items.push(group("online"));
  items.push(member(guild, ME));
  return object({{"guild_id", guild},
                 {"id", "everyone"},
                 {"member_count", 5},
                 {"online_count", 5},
                 {"ops", list({object({{"op", "SYNC"}, {"range", list({0, 99})}, {"items", items}})})}});
}

}
