#include "discord/testing/decoration.h"

#include <fmt/format.h>

#include "base/carried.h"
#include "discord/model/channel.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "discord/testing/message_parts.h"
#include "discord/testing/reactions.h"

extern "C" const base::CarriedFile carried_served_ana, carried_served_ben, carried_served_cleo, carried_served_dan,
    carried_served_eve, carried_served_finn, carried_served_kitchen, carried_served_workshop, carried_served_loaf,
    carried_served_cake, carried_served_knives, carried_served_game, carried_served_hills, carried_served_night,
    carried_served_sea;

namespace discord::testing {
namespace {

using json::list, json::object, json::Value;

// Serves the drawing from now on, and returns what takes the place of a picture's hash.
const char* hang(World& world, std::string_view folder, Snowflake id, const base::CarriedFile& drawing) {
  constexpr const char* HASH = "drawn";
  world.files[fmt::format("{}/{}/{}", folder, id.value, HASH)] = drawing.text();
  return HASH;
}

void draw_people(World& world) {
  const struct {
    const char *name, *display_name, *pronouns, *bio;
    const base::CarriedFile &avatar, &banner;
    const char* game = nullptr;
  } PEOPLE[] = {
      {"ana", "Ana", "she/her", "The table is always set.", carried_served_ana, carried_served_hills},
      {"ben", "Ben", "he/him", "Reads the recipe twice, then guesses.", carried_served_ben, carried_served_sea,
       "Deep Blue"},
      {"cleo", "Cleo Marsh", "she/her", "Keeper of the **pantry**. Ask before you take the last lemon 🍋",
       carried_served_cleo, carried_served_night},
      {"dan", "Dan Okafor", "he/him", "Bread on weekdays, cake on Sundays.", carried_served_dan, carried_served_loaf},
      {"eve", "Eve", "they/them", "Awake when the oven is off.", carried_served_eve, carried_served_game,
       "Falling Stars"},
      {"finn", "Finn", "he/him", "Mostly here for the fish.", carried_served_finn, carried_served_sea},
  };
  for (const auto& row : PEOPLE) {
    Person& person = *world.person_by_name(row.name);
    change_user(world, person,
                object({{"global_name", row.display_name},
                        {"avatar", hang(world, "avatars", person.id, row.avatar)},
                        {"banner", hang(world, "banners", person.id, row.banner)}}));
    if (row.game)
      person.presence =
          object({{"status", "online"}, {"activities", list({object({{"type", 0}, {"name", row.game}})})}});
    person.documents["profile"] = object({{"bio", row.bio}, {"pronouns", row.pronouns}});
  }
}

void draw_servers(World& world) {
  for (const auto& [id, drawing] :
       {std::pair{KITCHEN, &carried_served_kitchen}, {WORKSHOP, &carried_served_workshop}}) {
    Guild& guild = world.guilds.at(id);
    guild.record.set("icon", hang(world, "icons", id, *drawing));
    tell_guild_changed(world, guild);
  }
}

struct Said {
  const char *author, *content, *picture = nullptr;
  std::vector<std::pair<const char*, std::vector<const char*>>> reactions = {};
};

void say(World& world, Channel& channel, std::span<const Said> talk) {
  for (const auto& [author, content, picture, reactions] : talk) {
    Value files = list();
    if (picture) files.push(object({{"filename", picture}, {"uploaded_filename", picture}}));
    const Value message =
        post_message(world, channel, *world.person_by_name(author),
                     object({{"content", content}, {"attachments", attachment_records(world, files)}}));
    for (const auto& [emoji, names] : reactions) {
      std::vector<Snowflake> people;
      for (const char* name : names) people.push_back(world.person_by_name(name)->id);
      react_together(world, channel, id_of(message["id"]), object({{"id", nullptr}, {"name", emoji}}), people);
    }
  }
}

void befriend(World& world, std::string_view name, std::span<const Said> talk) {
  Person &ana = *world.person_by_name("ana"), &other = *world.person_by_name(name);
  ana.relationships[other.id] = other.relationships[ana.id] = RelationshipType::Friend;
  const Snowflake id = new_id();
  Channel& channel = world.channels[id] = {
      .id = id,
      .record = object({{"id", id}, {"type", int(model::ChannelType::Dm)}, {"last_message_id", nullptr}}),
      .people = {ana.id, other.id}};
  say(world, channel, talk);
  ana.last_read[id] = id_of(channel.record["last_message_id"]);
  ana.mentions.erase(id);
}

}

void decorate(World& world) {
  for (const auto& [name, drawing] : {std::pair{"loaf.png", &carried_served_loaf},
                                      {"cake.png", &carried_served_cake},
                                      {"knives.png", &carried_served_knives}})
    world.files[name] = drawing->text();
  draw_people(world);
  draw_servers(world);
  const Said ABOUT_BREAD[] = {
      {"dan",
       "Second try, after a night in the fridge:",
       "loaf.png",
       {{"🍞", {"ana", "ben", "cleo"}}, {"😍", {"ana", "eve"}}}},
      {"cleo", "Listen to that crust! How hot was the oven?\nKeep me a slice, I'm on my way."},
      {"dan", "**240 °C** with steam, then 210 until it sings 🎶"},
      {"ben", "I'll bring the butter 🧈"},
  };
  Channel& general = world.channels.at(GENERAL);
  say(world, general, ABOUT_BREAD);
  world.person_by_name("ana")->last_read[GENERAL] = id_of(general.record["last_message_id"]);
  const Said WITH_EVE[] = {{"eve", "Are you still up?"}, {"ana", "The dough is, so I am."}};
  const Said WITH_DAN[] = {{"ana", "Does the cake need a second layer?"},
                           {"dan", "Every cake needs a second layer.", "cake.png", {{"🥕", {"ana", "dan"}}}},
                           {"ana", "Then I'll get more carrots"}};
  const Said WITH_CLEO[] = {{"cleo", "Market on Saturday?"}, {"ana", "I'll bring the basket 🧺"}};
  befriend(world, "eve", WITH_EVE);
  befriend(world, "cleo", WITH_CLEO);
  befriend(world, "dan", WITH_DAN);
}
}
