#include "discord/testing/heavy_account.h"

#include <ctime>

#include <fmt/format.h>

#include "discord/model/channel.h"
#include "discord/testing/edits.h"
#include "discord/testing/permissions.h"
#include "discord/testing/records.h"

namespace discord::testing {
namespace {

using json::object, json::Value;
using model::ChannelType;

constexpr int GUILDS = 200, CATEGORIES = 10, IN_CATEGORY = 11, ROLES = 20, EMOJI = 30;
constexpr size_t PEOPLE = 3000, IN_SMALL_GUILD = 20, FRIENDS = 300, CONVERSATIONS = 200, MESSAGES = 10'000;

constexpr const char* SYLLABLES[] = {"ka",  "ro",  "mi", "ten", "lu", "an", "dor", "vi", "sha",
                                     "pel", "bri", "ul", "es",  "to", "na", "fin", "or", "gat"};
constexpr const char* TOPICS[] = {"bread", "films", "maps", "trains", "garden", "music", "chess", "photos", "travel"};
constexpr const char* STATUSES[] = {"online", "idle", "dnd"};
constexpr const char* SENTENCES[] = {
    "Does anybody know when the next one is?",
    "so that is how it works",
    "**nothing** moved for a while 🎉 but now it does",
    "yes",
    "a longer one, with enough words to take two lines in a window of the usual width, and `some code` at its end",
    "see https://example.org/a/page for the rest",
    "```cpp\nfor (const Row& row : rows)\n  draw(row);\n```",
};

template <size_t N> const char* one_of(const char* const (&words)[N], size_t which) {
  return words[which % N];
}

std::string name_of(size_t person) {
  constexpr size_t COUNT = std::size(SYLLABLES);
  return std::string(one_of(SYLLABLES, person)) + one_of(SYLLABLES, person / COUNT) +
         one_of(SYLLABLES, person / COUNT / COUNT);
}

// The server draws a picture for any name.
std::string picture(size_t which) {
  return fmt::format("{:032x}", which);
}

std::vector<Person*> add_people(World& world) {
  std::vector<Person*> people;
  for (size_t i = 0; i < PEOPLE; ++i) {
    Person& person = world.add_person(name_of(i), name_of(i));
    person.user = object({{"global_name", fmt::format("{} {}", name_of(i), i)}, {"avatar", picture(i)}});
    if (i % 3 == 0) person.presence = object({{"status", one_of(STATUSES, i / 3)}, {"activities", json::list()}});
    people.push_back(&person);
  }
  return people;
}

void add_channels(World& world, Guild& guild, size_t number) {
  int position = 0;
  const auto add = [&](ChannelType type, std::string name, const Value& category) {
    Value fields =
        object({{"type", int(type)}, {"name", std::move(name)}, {"parent_id", category}, {"position", position}});
    if (guild.id == CROWD && (position == 1 || position == 2)) {
      fields.set("id", CROWD.value + uint64_t(position));
      fields.set("name", position == 1 ? "chatter" : "charts");
    }
    ++position;
    return Value(add_channel(world, guild, fields).id);
  };
  for (int i = 0; i < CATEGORIES; ++i) {
    const Value category = add(ChannelType::Category, fmt::format("{} {}", one_of(TOPICS, number + size_t(i)), i), {});
    for (int k = 0; k < IN_CATEGORY; ++k)
      add(k < IN_CATEGORY - 1 ? ChannelType::Text : ChannelType::Voice,
          fmt::format("{}-{}-{}", one_of(TOPICS, size_t(i + k)), one_of(SYLLABLES, number), k), category);
  }
}

void add_guild_of(World& world, Person& me, std::span<Person* const> members, size_t number) {
  Value fields = object({{"name", fmt::format("{} of {}", one_of(TOPICS, number), name_of(number * 7))},
                         {"icon", picture(number)},
                         {"owner_id", members[0]->id}});
  if (number == 0) fields.set("id", CROWD);
  Guild& guild = add_guild(world, fields);
  for (int i = 1; i <= ROLES; ++i)
    add_role(world, guild,
             object({{"name", fmt::format("Role {}", i)}, {"color", i * 470'011}, {"position", i}, {"hoist", i > 17}}));
  for (size_t i = 0; i < EMOJI; ++i)
    guild.collections["emojis"].push_back(object({{"id", new_id()},
                                                  {"name", fmt::format("{}_{}", one_of(TOPICS, i), i)},
                                                  {"roles", json::list()},
                                                  {"require_colons", true},
                                                  {"available", true}}));
  add_channels(world, guild, number);
  add_member(world, guild, me.id);
  std::vector<Snowflake> roles;
  for (const auto& [id, role] : guild.roles)
    if (id != guild.id) roles.push_back(id);
  for (size_t i = 0; i < members.size(); ++i)
    guild.members[members[i]->id] =
        merged(guild.members.at(me.id), object({{"roles", json::list({roles[i % 97 % roles.size()], roles[i % 5]})}}));
}

// Fills a channel with a message every four minutes, up to now.
void fill(World& world, Channel& channel, std::span<Person* const> authors, size_t count, auto fields) {
  constexpr int64_t APART = 240;
  const int64_t now = std::time(nullptr);
  const Value empty = keep_message(world, channel, *authors[0], {});
  channel.messages.clear();
  for (size_t i = 0; i < count; ++i) {
    const int64_t age = int64_t(count - i) * APART;
    const Value about = object({{"id", model::snowflake_at((now - age) * 1000)},
                                {"timestamp", timestamp(-age)},
                                {"author", user_record(*authors[i * i % 31 % authors.size()])}});
    channel.messages.push_back(merged(merged(empty, about), fields(i)));
  }
  channel.record.set("last_message_id", channel.messages.back()["id"]);
}

Value with_embeds(size_t number) {
  Value fields = json::list(), embeds = json::list();
  for (int i = 0; i < 25; ++i)
    fields.push(object({{"name", fmt::format("Value {}", i)},
                        {"value", fmt::format("**{}** of [all](https://example.org/{}), `{}` more", i * 7, i, number)},
                        {"inline", true}}));
  for (int i = 0; i < 10; ++i)
    embeds.push(object({{"type", "rich"},
                        {"title", fmt::format("Chart {} of {}", i, number)},
                        {"description", one_of(SENTENCES, number + size_t(i))},
                        {"color", 470'011 * (i + 1)},
                        {"fields", fields}}));
  return object({{"embeds", std::move(embeds)}});
}

void add_conversations(World& world, Person& me, std::span<Person* const> people) {
  for (size_t i = 0; i < FRIENDS; ++i) {
    me.relationships[people[i]->id] = people[i]->relationships[me.id] = RelationshipType::Friend;
    if (i >= CONVERSATIONS) continue;
    const Snowflake id = new_id();
    Channel& channel = world.channels[id] = {
        .id = id, .record = object({{"id", id}, {"type", 1}, {"flags", 0}}), .people = {me.id, people[i]->id}};
    fill(world, channel, people.subspan(i, 1), 3,
         [](size_t number) { return object({{"content", one_of(SENTENCES, number)}}); });
    me.last_read[id] = id_of(channel.record["last_message_id"]);
    me.mentions.erase(id);
  }
}

}

void burden(World& world) {
  Person& me = *world.person_by_name("ana");
  const std::vector<Person*> people = add_people(world);
  for (size_t i = 0; world.guilds.size() < GUILDS; ++i) {
    const std::span all(people);
    add_guild_of(world, me, i == 0 ? all : all.subspan(i * 13, IN_SMALL_GUILD), i);
  }
  add_conversations(world, me, people);
  fill(world, world.channels.at(CHATTER), people, MESSAGES,
       [](size_t number) { return object({{"content", one_of(SENTENCES, number * number % 101)}}); });
  fill(world, world.channels.at(CHARTS), people, 20, with_embeds);
}

}
