#include "discord/testing/routes.h"

#include <algorithm>
#include <charconv>
#include <chrono>

#include <fmt/chrono.h>
#include <zlib.h>

#include "base/text/encodings.h"
#include "base/text/strings.h"

namespace discord::testing {

Answer error(int status, std::string_view message, int code) {
  return {status, to_text(json::object({{"message", message}, {"code", code}}))};
}

namespace {

struct Call {
  World& world;
  const Seen& request;
  const std::string& address;
  Person* me;                           // null only where no login is asked for
  std::vector<std::string_view> parts;  // those that stand for ":" in the pattern
  json::Value body;

  Snowflake id(size_t place) const { return model::id_from(parts[place]).value_or(Snowflake{}); }

  std::string_view query(std::string_view name) const {
    const size_t start = request.path.find('?');
    if (start == request.path.npos) return {};
    for (const std::string_view pair : text::split(std::string_view(request.path).substr(start + 1), '&'))
      if (pair.starts_with(name) && pair.substr(name.size()).starts_with('=')) return pair.substr(name.size() + 1);
    return {};
  }

  // Null: there is none, or it is none of this person's business.
  Channel* channel() const {
    const auto found = world.channels.find(id(0));
    return found == world.channels.end() || !world.sees(*me, found->second) ? nullptr : &found->second;
  }
};

Answer ok(const json::Value& body) {
  return {200, to_text(body)};
}
Answer done() {
  return {204};
}
Answer not_found() {
  return error(404, "404: Not Found");
}
Answer unknown_channel() {
  return error(404, "Unknown Channel", 10003);
}
Answer unknown_message() {
  return error(404, "Unknown Message", 10008);
}

std::string now_text() {
  return fmt::format("{:%Y-%m-%dT%H:%M:%S}.000000+00:00", fmt::gmtime(std::time(nullptr)));
}

// Signing in

Answer signed_in(const Person& person) {
  return ok(json::object({{"token", person.token}, {"user_id", person.id}}));
}

Answer log_in(Call& call) {
  Person* const person = call.world.person_by_name(call.body["login"].text());
  if (!person || person->password != call.body["password"].text())
    return error(400, "Login or password is invalid.", 50035);
  return signed_in(*person);
}

Answer sign_up(Call& call) {
  const std::string name(call.body["username"].text());
  if (name.empty() || call.world.person_by_name(name)) return error(400, "That name is taken.", 50035);
  return signed_in(call.world.add_person(name, std::string(call.body["password"].text())));
}

Answer log_out(Call&) {
  return done();
}

// Messages

std::vector<json::Value>::iterator find_message(Channel& channel, Snowflake id) {
  const json::Value wanted = id;
  return std::ranges::find_if(channel.messages, [&](const json::Value& message) { return message["id"] == wanted; });
}

Answer history(Call& call) {
  Channel* const channel = call.channel();
  if (!channel) return unknown_channel();
  size_t limit = 50;
  const std::string_view wanted = call.query("limit");
  std::from_chars(wanted.data(), wanted.data() + wanted.size(), limit);
  const auto before = model::id_from(call.query("before"));
  json::Value page = json::list();
  for (auto message = channel->messages.rbegin(); message != channel->messages.rend() && limit > 0; ++message) {
    if (before && model::id_from((*message)["id"]) >= before) continue;
    page.push(*message);
    --limit;
  }
  return ok(page);
}

json::Value attachment_record(Call& call, const json::Value& sent) {
  const std::string path(sent["uploaded_filename"].text());
  const auto file = call.world.files.find(path);
  const std::string url = call.address + "/cdn/" + path;
  return json::object({{"id", call.world.new_id()},
                       {"filename", sent["filename"]},
                       {"size", file == call.world.files.end() ? 0 : file->second.size()},
                       {"url", url},
                       {"proxy_url", url}});
}

// None: the message is no forward.
std::optional<json::Value> forwarded_copies(Call& call) {
  constexpr int FORWARD = 1;
  const json::Value& reference = call.body["message_reference"];
  if (reference["type"].whole() != FORWARD) return {};
  const auto source = call.world.channels.find(model::id_from(reference["channel_id"]).value_or(Snowflake{}));
  if (source == call.world.channels.end()) return json::list();
  const auto message = find_message(source->second, model::id_from(reference["message_id"]).value_or(Snowflake{}));
  if (message == source->second.messages.end()) return json::list();
  return json::list({json::object({{"message", *message}})});
}

// Whose names stand in it: "<@id>".
json::Value mentions_in(const World& world, std::string_view content) {
  json::Value mentioned = json::list();
  for (const auto& [id, person] : world.people)
    if (content.contains("<@" + to_string(id) + ">")) mentioned.push(user_record(person));
  return mentioned;
}

Answer send_message(Call& call) {
  Channel* const channel = call.channel();
  if (!channel) return unknown_channel();
  const json::Value& nonce = call.body["nonce"];
  for (const json::Value& earlier : channel->messages)
    if (!nonce.is_null() && earlier["nonce"] == nonce && earlier["author"]["id"] == json::Value(call.me->id))
      return ok(earlier);
  const auto attached = call.body["attachments"].items();
  const auto forwarded = forwarded_copies(call);
  if (call.body["content"].text().empty() && attached.empty() && !forwarded)
    return error(400, "Cannot send an empty message", 50006);

  json::Value attachments = json::list();
  for (const json::Value& file : attached) attachments.push(attachment_record(call, file));
  const Snowflake id = call.world.new_id();
  json::Value message = json::object({{"id", id},
                                      {"channel_id", call.id(0)},
                                      {"author", user_record(*call.me)},
                                      {"content", call.body["content"]},
                                      {"timestamp", now_text()},
                                      {"edited_timestamp", nullptr},
                                      {"type", call.body.has("message_reference") && !forwarded ? 19 : 0},
                                      {"tts", call.body["tts"].truth()},
                                      {"flags", call.body["flags"].whole().value_or(0)},
                                      {"nonce", nonce},
                                      {"mentions", mentions_in(call.world, call.body["content"].text())},
                                      {"attachments", std::move(attachments)},
                                      {"embeds", json::list()}});
  if (channel->guild) message.set("guild_id", *channel->guild);
  if (call.body.has("message_reference")) message.set("message_reference", call.body["message_reference"]);
  if (forwarded) message.set("message_snapshots", *forwarded);
  channel->messages.push_back(message);
  channel->record.set("last_message_id", id);
  call.me->last_read[call.id(0)] = id;

  Answer answer = ok(message);
  const auto tell = [&world = call.world, channel = call.id(0), message] {
    world.tell_channel(world.channels[channel], "MESSAGE_CREATE", message);
  };
  // Clients must bear either order.
  if (channel->messages.size() % 2)
    tell();
  else
    answer.afterwards = tell;
  return answer;
}

Answer edit_message(Call& call) {
  Channel* const channel = call.channel();
  if (!channel) return unknown_channel();
  const auto message = find_message(*channel, call.id(1));
  if (message == channel->messages.end()) return unknown_message();
  if ((*message)["author"]["id"] != json::Value(call.me->id))
    return error(403, "Cannot edit a message authored by another user", 50005);
  message->set("content", call.body["content"]);
  message->set("edited_timestamp", now_text());
  call.world.tell_channel(*channel, "MESSAGE_UPDATE", *message);
  return ok(*message);
}

Answer delete_message(Call& call) {
  Channel* const channel = call.channel();
  if (!channel) return unknown_channel();
  const auto message = find_message(*channel, call.id(1));
  if (message == channel->messages.end()) return unknown_message();
  channel->messages.erase(message);
  json::Value gone = json::object({{"id", call.id(1)}, {"channel_id", call.id(0)}});
  if (channel->guild) gone.set("guild_id", *channel->guild);
  call.world.tell_channel(*channel, "MESSAGE_DELETE", gone);
  return done();
}

Answer type(Call& call) {
  Channel* const channel = call.channel();
  if (!channel) return unknown_channel();
  json::Value typing =
      json::object({{"channel_id", call.id(0)}, {"user_id", call.me->id}, {"timestamp", std::time(nullptr)}});
  if (channel->guild) typing.set("guild_id", *channel->guild);
  for (const auto& [id, person] : call.world.people)
    if (id != call.me->id && call.world.sees(person, *channel)) call.world.tell(id, "TYPING_START", typing);
  return done();
}

// "name:id" or the emoji itself
json::Value emoji_record(std::string_view segment) {
  const std::string emoji = text::percent_decode(segment);
  const size_t colon = emoji.find(':');
  if (colon == emoji.npos) return json::object({{"id", nullptr}, {"name", emoji}});
  return json::object({{"id", emoji.substr(colon + 1)}, {"name", emoji.substr(0, colon)}});
}

Answer react(Call& call) {
  Channel* const channel = call.channel();
  if (!channel) return unknown_channel();
  const auto message = find_message(*channel, call.id(1));
  if (message == channel->messages.end()) return unknown_message();
  const bool add = call.request.method == "PUT";
  const json::Value emoji = emoji_record(call.parts[2]);
  json::Value reactions = json::list();
  bool found = false;
  for (json::Value reaction : (*message)["reactions"].items()) {
    if (reaction["emoji"] == emoji) {
      found = true;
      const uint64_t count = reaction["count"].whole().value_or(0) + (add ? 1 : -1);
      if (count == 0) continue;
      reaction.set("count", count);
    }
    reactions.push(std::move(reaction));
  }
  if (!found && add) reactions.push(json::object({{"emoji", emoji}, {"count", 1}, {"me", false}}));
  message->set("reactions", std::move(reactions));
  json::Value change = json::object(
      {{"channel_id", call.id(0)}, {"message_id", call.id(1)}, {"user_id", call.me->id}, {"emoji", emoji}});
  if (channel->guild) change.set("guild_id", *channel->guild);
  call.world.tell_channel(*channel, add ? "MESSAGE_REACTION_ADD" : "MESSAGE_REACTION_REMOVE", change);
  return done();
}

Answer pin(Call& call) {
  Channel* const channel = call.channel();
  if (!channel) return unknown_channel();
  const auto message = find_message(*channel, call.id(1));
  if (message == channel->messages.end()) return unknown_message();
  message->set("pinned", call.request.method == "PUT");
  call.world.tell_channel(*channel, "CHANNEL_PINS_UPDATE",
                          json::object({{"channel_id", call.id(0)}, {"last_pin_timestamp", now_text()}}));
  call.world.tell_channel(*channel, "MESSAGE_UPDATE", *message);
  return done();
}

Answer pins(Call& call) {
  Channel* const channel = call.channel();
  if (!channel) return unknown_channel();
  json::Value items = json::list();
  for (const json::Value& message : channel->messages)
    if (message["pinned"].truth()) items.push(json::object({{"pinned_at", now_text()}, {"message", message}}));
  return ok(json::object({{"items", std::move(items)}, {"has_more", false}}));
}

void mark_read(Call& call, Snowflake channel, Snowflake message) {
  call.me->last_read[channel] = message;
  call.world.tell(call.me->id, "MESSAGE_ACK",
                  json::object({{"channel_id", channel}, {"message_id", message}, {"version", 1}}));
}

Answer acknowledge(Call& call) {
  mark_read(call, call.id(0), call.id(1));
  return ok(json::object({{"token", "after " + to_string(call.id(1))}}));
}

Answer acknowledge_many(Call& call) {
  for (const json::Value& state : call.body["read_states"].items())
    mark_read(call, model::id_from(state["channel_id"]).value_or(Snowflake{}),
              model::id_from(state["message_id"]).value_or(Snowflake{}));
  return done();
}

// Files and pictures

Answer upload_slots(Call& call) {
  json::Value slots = json::list();
  for (const json::Value& file : call.body["files"].items()) {
    const std::string path =
        fmt::format("attachments/{}/{}", text::random_hex(8), text::percent_encode(file["filename"].text()));
    slots.push(json::object(
        {{"id", file["id"]}, {"upload_url", call.address + "/upload/" + path}, {"upload_filename", path}}));
  }
  return ok(json::object({{"attachments", std::move(slots)}}));
}

void append_chunk(std::string& png, std::string_view type, std::string_view bytes) {
  const auto append = [&](uint32_t number) {
    for (int shift = 24; shift >= 0; shift -= 8) png += char(number >> shift);
  };
  append(uint32_t(bytes.size()));
  const std::string whole = std::string(type) + std::string(bytes);
  png += whole;
  append(uint32_t(crc32(0, reinterpret_cast<const Bytef*>(whole.data()), uInt(whole.size()))));
}

// One colour for each path.
std::string make_png(std::string_view path) {
  constexpr int SIDE = 64;
  const size_t colour = std::hash<std::string_view>()(path);
  std::string pixels;
  for (int row = 0; row < SIDE; ++row) {
    pixels += '\0';
    for (int column = 0; column < SIDE; ++column) pixels += {char(colour), char(colour >> 8), char(colour >> 16)};
  }
  std::string packed(compressBound(pixels.size()), '\0');
  uLongf size = packed.size();
  compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(pixels.data()),
           pixels.size());
  packed.resize(size);
  std::string png = "\x89PNG\r\n\x1A\n";
  append_chunk(png, "IHDR", std::string_view("\0\0\0\x40\0\0\0\x40\x08\x02\0\0\0", 13));
  append_chunk(png, "IDAT", packed);
  append_chunk(png, "IEND", {});
  return png;
}

// People

Answer me(Call& call) {
  return ok(user_record(*call.me));
}

Answer profile(Call& call) {
  const auto person = call.world.people.find(call.id(0));
  if (person == call.world.people.end()) return error(404, "Unknown User", 10013);
  json::Value shared = json::list();
  for (const Snowflake guild : call.world.guild_ids()) shared.push(json::object({{"id", guild}, {"nick", nullptr}}));
  return ok(json::object({{"user", user_record(person->second)},
                          {"user_profile", json::object({{"bio", ""}})},
                          {"badges", json::list()},
                          {"mutual_guilds", std::move(shared)},
                          {"connected_accounts", json::list()}}));
}

Answer open_conversation(Call& call) {
  constexpr int DIRECT = 1, GROUP = 3;
  std::vector<Snowflake> people{call.me->id};
  for (const json::Value& id : call.body["recipients"].items())
    people.push_back(model::id_from(id).value_or(Snowflake{}));
  std::ranges::sort(people);
  for (const Snowflake id : people)
    if (!call.world.people.contains(id)) return error(400, "Invalid Recipient(s)", 50033);
  const bool is_direct = people.size() == 2;
  for (const auto& [id, channel] : call.world.channels)
    if (is_direct && channel.people == people) return ok(call.world.conversation(channel, call.me->id));
  const Snowflake id = call.world.new_id();
  Channel& channel = call.world.channels[id];
  channel.people = people;
  channel.record = json::object({{"id", id}, {"type", is_direct ? DIRECT : GROUP}, {"last_message_id", nullptr}});
  for (const Snowflake person : people)
    call.world.tell(person, "CHANNEL_CREATE", call.world.conversation(channel, person));
  return ok(call.world.conversation(channel, call.me->id));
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
  constexpr int FRIEND = 1, INCOMING = 3, OUTGOING = 4;
  const auto other = call.world.people.find(call.id(0));
  if (other == call.world.people.end()) return error(404, "Unknown User", 10013);
  if (other->second.name == "captcha" && !net::find_header(call.request.headers, "x-captcha-key"))
    return {400, R"({"captcha_key": ["captcha-required"], "captcha_sitekey": "test-key", "captcha_service": "hcaptcha",
                     "captcha_rqdata": "data", "captcha_rqtoken": "token"})"};
  const auto asked = call.me->relationships.find(other->first);
  const bool accepts = asked != call.me->relationships.end() && asked->second == INCOMING;
  relate(call.world, *call.me, other->second, accepts ? FRIEND : OUTGOING);
  relate(call.world, other->second, *call.me, accepts ? FRIEND : INCOMING);
  return done();
}

Answer unfriend(Call& call) {
  const auto other = call.world.people.find(call.id(0));
  if (other == call.world.people.end()) return error(404, "Unknown User", 10013);
  relate(call.world, *call.me, other->second, 0);
  relate(call.world, other->second, *call.me, 0);
  return done();
}

// Settings

Answer settings(Call& call) {
  return ok(json::object({{"settings", call.me->settings[int(call.id(0).value)]}}));
}

Answer change_settings(Call& call) {
  const int type = int(call.id(0).value);
  uint64_t& version = call.me->settings_version[type];
  std::string& kept = call.me->settings[type];
  const auto required = call.body["required_data_version"].whole();
  if (required && *required < version) return ok(json::object({{"settings", kept}, {"out_of_date", true}}));
  ++version;
  // Fields of the same number are merged by readers: what was written last counts.
  const auto old = text::from_base64(kept).value_or(""),
             added = text::from_base64(call.body["settings"].text()).value_or("");
  kept = text::base64(old + added);
  const json::Value record = json::object({{"type", type}, {"proto", call.body["settings"]}});
  call.world.tell(call.me->id, "USER_SETTINGS_PROTO_UPDATE", json::object({{"settings", record}, {"partial", true}}));
  return ok(json::object({{"settings", kept}, {"out_of_date", false}}));
}

Answer empty_object(Call&) {
  return ok(json::object({}));
}
Answer empty_list(Call&) {
  return ok(json::list());
}
Answer no_quests(Call&) {
  return ok(json::object({{"quests", json::list()}}));
}

struct Route {
  std::string_view method, pattern;
  Answer (*answer)(Call&);
};
// clang-format off
constexpr Route OPEN_ROUTES[] = {
    {"POST", "/auth/login", log_in},
    {"POST", "/auth/register", sign_up},
};
constexpr Route ROUTES[] = {
    {"POST", "/auth/logout", log_out},
    {"GET", "/users/@me", me},
    {"GET", "/users/@me/settings", empty_object},
    {"GET", "/users/@me/settings-proto/:", settings},
    {"PATCH", "/users/@me/settings-proto/:", change_settings},
    {"GET", "/users/@me/connections", empty_list},
    {"POST", "/users/@me/channels", open_conversation},
    {"PUT", "/users/@me/relationships/:", befriend},
    {"DELETE", "/users/@me/relationships/:", unfriend},
    {"GET", "/users/:/profile", profile},
    {"GET", "/quests/@me", no_quests},
    {"GET", "/channels/:/messages", history},
    {"POST", "/channels/:/messages", send_message},
    {"GET", "/channels/:/messages/pins", pins},
    {"PATCH", "/channels/:/messages/:", edit_message},
    {"DELETE", "/channels/:/messages/:", delete_message},
    {"PUT", "/channels/:/messages/:/reactions/:/@me", react},
    {"DELETE", "/channels/:/messages/:/reactions/:/@me", react},
    {"POST", "/channels/:/messages/:/ack", acknowledge},
    {"PUT", "/channels/:/pins/:", pin},
    {"DELETE", "/channels/:/pins/:", pin},
    {"PUT", "/channels/:/messages/pins/:", pin},
    {"DELETE", "/channels/:/messages/pins/:", pin},
    {"POST", "/channels/:/typing", type},
    {"POST", "/channels/:/attachments", upload_slots},
    {"POST", "/read-states/ack-bulk", acknowledge_many},
};
// clang-format on

bool matches(const Route& route, Call& call) {
  if (route.method != call.request.method) return false;
  const auto wanted = text::split(route.pattern, '/');
  const std::string_view path = call.request.path;
  const auto given = text::split(path.substr(0, path.find('?')), '/');
  if (wanted.size() != given.size()) return false;
  call.parts.clear();
  for (size_t i = 0; i < wanted.size(); ++i) {
    if (wanted[i] == ":")
      call.parts.push_back(given[i]);
    else if (wanted[i] != given[i])
      return false;
  }
  return true;
}

}

Answer answer(World& world, const Seen& request, const std::string& address) {
  const std::string_view path = request.path;
  constexpr std::string_view UPLOAD = "/upload/", MEDIA = "/cdn/";
  if (path.starts_with(UPLOAD) && request.method == "PUT") {
    world.files[std::string(path.substr(UPLOAD.size()))] = request.body;
    return {};
  }
  if (path.starts_with(MEDIA)) {
    const auto file = world.files.find(std::string(path.substr(MEDIA.size(), path.find('?') - MEDIA.size())));
    if (file != world.files.end()) return {200, file->second, "application/octet-stream"};
    if (path.starts_with("/cdn/missing/")) return not_found();
    return {200, make_png(path), "image/png"};
  }

  Call call{world, request, address, nullptr, {}, json::parse(request.body).value_or(json::Value())};
  for (const Route& route : OPEN_ROUTES)
    if (matches(route, call)) return route.answer(call);
  call.me = world.person_by_token(net::find_header(request.headers, "authorization").value_or(""));
  if (!call.me) return error(401, "401: Unauthorized");
  for (const Route& route : ROUTES)
    if (matches(route, call)) return route.answer(call);
  return not_found();
}

}
