#include "base/text/characters.h"
#include "discord/testing/records.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using enum RelationshipType;

json::Value mutual_friends(const World& world, const Person& one, const Person& other) {
  json::Value friends = json::list();
  for (const auto& [id, person] : world.people)
    if (relationship(person, one.id) == Friend && relationship(person, other.id) == Friend)
      friends.push(user_record(person));
  return friends;
}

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
                    {"mutual_friends", mutual_friends(call.world, *call.me, person)},
                    {"connected_accounts", person.collections["connections"]}}));
}

Answer recent_activity(Call& call) {
  return ok(json::object({{"entries", call.person(0).collections["recent_activity"]}}));
}

Answer note(Call& call) {
  const json::Value& text = call.me->documents["notes"][call.parts[0]];
  return text.text().empty() ? error(404, "Unknown User", 10013) : ok(json::object({{"note", text}}));
}

Answer set_note(Call& call) {
  constexpr size_t LONGEST = 256;
  if (text::length(call.body["note"].text()) > LONGEST) return error(400, "Invalid Form Body", 50035);
  const Snowflake about = call.person(0).id;
  call.me->documents["notes"].set(to_string(about), call.body["note"]);
  call.world.tell(call.me->id, "USER_NOTE_UPDATE", json::object({{"id", about}, {"note", call.body["note"]}}));
  return done();
}

void relate(World& world, Person& person, const Person& other, RelationshipType type) {
  if (type != Friend) person.documents["relationship " + to_string(other.id)].remove("nickname");
  if (type != None)
    person.relationships[other.id] = type;
  else
    person.relationships.erase(other.id);
  const json::Value record = relationship_record(world, person, other.id);
  const bool is_ignored = record["user_ignored"].boolean();  // that stays, and so does the record
  world.tell(person.id,
             type != None ? "RELATIONSHIP_ADD"
             : is_ignored ? "RELATIONSHIP_UPDATE"
                          : "RELATIONSHIP_REMOVE",
             record);
}

// Changes the nickname, or whether they are ignored.
Answer change_details(Call& call, const json::Value& fields) {
  const Person& other = call.person(0);
  json::Value& details = call.me->documents["relationship " + to_string(other.id)];
  details = merged(details, fields);
  call.world.tell(call.me->id, "RELATIONSHIP_UPDATE", relationship_record(call.world, *call.me, other.id));
  return done();
}

Answer set_nickname(Call& call) {
  if (relationship(*call.me, call.person(0).id) != Friend) refuse(404, "Unknown User", 10013);
  return change_details(call, only(call.body, {"nickname"}));
}

Answer set_ignored(Call& call) {
  return change_details(call, json::object({{"user_ignored", call.request.method == "PUT"}}));
}

// Ends a person's side of a relationship. A block stays, since only that person can lift it.
void part(World& world, Person& person, const Person& other) {
  const RelationshipType now = relationship(person, other.id);
  if (now != None && now != Blocked) relate(world, person, other, None);
}

Answer befriend(Call& call) {
  Person* const found = call.parts.empty() ? call.world.person_by_name(call.body["username"].text()) : &call.person(0);
  if (!found) return error(400, "No users with DiscordTag exist", 80004);
  Person& other = *found;
  if (&other == call.me) return error(400, "Cannot send friend request to self", 80003);
  if (call.body["type"].integer() == int(Blocked)) {
    part(call.world, other, *call.me);
    relate(call.world, *call.me, other, Blocked);
    return done();
  }
  if (other.name == "captcha" && !net::find_header(call.request.headers, "x-captcha-key"))
    return {400, R"({"captcha_key": ["captcha-required"], "captcha_sitekey": "test-key", "captcha_service": "hcaptcha",
                     "captcha_rqdata": "data", "captcha_rqtoken": "token"})"};
  if (relationship(other, call.me->id) == Blocked) return error(400, "Incoming friend requests disabled", 80000);
  if (relationship(other, call.me->id) == Friend) return error(400, "You are already friends with that user", 80007);
  const bool accepts = relationship(*call.me, other.id) == Incoming;
  relate(call.world, *call.me, other, accepts ? Friend : Outgoing);
  relate(call.world, other, *call.me, accepts ? Friend : Incoming);
  return done();
}

Answer unfriend(Call& call) {
  Person& other = call.person(0);
  relate(call.world, *call.me, other, None);
  part(call.world, other, *call.me);
  return done();
}

// clang-format off
constexpr Route ROUTES[] = {
    {"POST", "/users/@me/relationships", befriend},
    {"GET", "/users/@me/notes/:", note},
    {"PUT", "/users/@me/notes/:", set_note},
    {"PUT", "/users/@me/relationships/:", befriend},
    {"PATCH", "/users/@me/relationships/:", set_nickname},
    {"DELETE", "/users/@me/relationships/:", unfriend},
    {"PUT", "/users/@me/relationships/:/ignore", set_ignored},
    {"DELETE", "/users/@me/relationships/:/ignore", set_ignored},
    {"GET", "/users/:/profile", profile},
    {"GET", "/content-inventory/users/:/outbox", recent_activity},
};
// clang-format on

}

extern const Subject PEOPLE{.routes = ROUTES};

}
