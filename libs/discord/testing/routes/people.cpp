#include <algorithm>

#include "discord/testing/records.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

Answer profile(Call& call) {
  Person& person = call.person(0);
  json::Value shared = json::list();
  for (const auto& [id, guild] : call.world.guilds)
    if (guild.members.contains(person.id) && guild.members.contains(call.me->id))
      shared.push(json::object({{"id", id}, {"nick", guild.members.at(person.id)["nick"]}}));
  const auto guild = call.world.guilds.find(id_of(json::Value(std::string(call.query("guild_id")))));
  const bool is_member = guild != call.world.guilds.end() && guild->second.members.contains(person.id);
  return ok(
      json::object({{"user", user_record(person)},
                    {"guild_member", is_member ? member_record(call.world, guild->second, person.id) : json::Value()},
                    {"user_profile", merged(json::object({{"bio", ""}}), person.documents["profile"])},
                    {"guild_member_profile", person.documents["profile " + std::string(call.query("guild_id"))]},
                    {"badges", person.collections["profile_badges"]},
                    {"mutual_guilds", std::move(shared)},
                    {"connected_accounts", person.collections["connections"]}}));
}

Answer recent_activity(Call& call) {
  return ok(json::object({{"entries", call.person(0).collections["recent_activity"]}}));
}

Answer open_conversation(Call& call) {
  constexpr int DIRECT = 1, GROUP = 3;
  std::vector<Snowflake> people{call.me->id};
  for (const json::Value& id : call.body["recipients"].items()) people.push_back(id_of(id));
  std::ranges::sort(people);
  for (const Snowflake id : people)
    if (!call.world.people.contains(id)) return error(400, "Invalid Recipient(s)", 50033);
  const bool is_direct = people.size() == 2;
  for (const auto& [id, channel] : call.world.channels) {
    const bool is_it = channel.people == people && channel.record["type"] == json::Value(DIRECT);  // two may be a group
    if (is_direct && is_it) return ok(conversation_record(call.world, channel, call.me->id));
  }
  const Snowflake id = new_id();
  Channel& channel = call.world.channels[id];
  channel.id = id;
  channel.people = people;
  channel.record = json::object({{"id", id}, {"type", is_direct ? DIRECT : GROUP}, {"last_message_id", nullptr}});
  for (const Snowflake person : people)
    call.world.tell(person, "CHANNEL_CREATE", conversation_record(call.world, channel, person));
  return ok(conversation_record(call.world, channel, call.me->id));
}

Answer add_recipient(Call& call) {
  constexpr size_t MOST_PEOPLE = 10;
  Channel& group = call.channel();
  const Person& added = call.person(1);
  require(!group.guild && group.people.size() < MOST_PEOPLE);
  if (std::ranges::count(group.people, added.id)) return done();
  for (const Snowflake person : group.people)
    call.world.tell(person, "CHANNEL_RECIPIENT_ADD",
                    json::object({{"channel_id", group.id}, {"user", user_record(added)}}));
  group.people.push_back(added.id);
  call.world.tell(added.id, "CHANNEL_CREATE", conversation_record(call.world, group, added.id));
  return done();
}

Answer note(Call& call) {
  const json::Value& text = call.me->documents["notes"][call.parts[0]];
  return text.text().empty() ? error(404, "Unknown User", 10013) : ok(json::object({{"note", text}}));
}

Answer set_note(Call& call) {
  call.me->documents["notes"].set(to_string(call.person(0).id), call.body["note"]);
  return done();
}

void relate(World& world, Person& person, const Person& other, int type) {
  if (type)
    person.relationships[other.id] = type;
  else
    person.relationships.erase(other.id);
  world.tell(person.id, type ? "RELATIONSHIP_ADD" : "RELATIONSHIP_REMOVE",
             json::object({{"id", other.id}, {"type", type}, {"user", user_record(other)}}));
}

Answer befriend(Call& call) {
  constexpr int FRIEND = 1, BLOCKED = 2, INCOMING = 3, OUTGOING = 4;
  Person* const found = call.parts.empty() ? call.world.person_by_name(call.body["username"].text()) : &call.person(0);
  if (!found) return error(400, "No users with DiscordTag exist", 80004);
  Person& other = *found;
  if (call.body["type"].whole() == BLOCKED) {
    relate(call.world, other, *call.me, 0);
    relate(call.world, *call.me, other, BLOCKED);
    return done();
  }
  if (other.name == "captcha" && !net::find_header(call.request.headers, "x-captcha-key"))
    return {400, R"({"captcha_key": ["captcha-required"], "captcha_sitekey": "test-key", "captcha_service": "hcaptcha",
                     "captcha_rqdata": "data", "captcha_rqtoken": "token"})"};
  const auto asked = call.me->relationships.find(other.id);
  const bool accepts = asked != call.me->relationships.end() && asked->second == INCOMING;
  relate(call.world, *call.me, other, accepts ? FRIEND : OUTGOING);
  relate(call.world, other, *call.me, accepts ? FRIEND : INCOMING);
  return done();
}

Answer unfriend(Call& call) {
  Person& other = call.person(0);
  relate(call.world, *call.me, other, 0);
  relate(call.world, other, *call.me, 0);
  return done();
}

// clang-format off
constexpr Route ROUTES[] = {
    {"POST", "/users/@me/channels", open_conversation},
    {"POST", "/users/@me/relationships", befriend},
    {"PUT", "/channels/:/recipients/:", add_recipient},
    {"GET", "/users/@me/notes/:", note},
    {"PUT", "/users/@me/notes/:", set_note},
    {"PUT", "/users/@me/relationships/:", befriend},
    {"DELETE", "/users/@me/relationships/:", unfriend},
    {"GET", "/users/:/profile", profile},
    {"GET", "/content-inventory/users/:/outbox", recent_activity},
};
// clang-format on

}

extern const Subject PEOPLE{.routes = ROUTES};

}
