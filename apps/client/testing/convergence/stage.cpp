#include "testing/convergence/stage.h"

#include <algorithm>
#include <cstdio>

#include <fmt/format.h>

#include "app/account/session.h"
#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/messages/outbox.h"
#include "calls/voice_call.h"
#include "discord/settings_proto/settings.h"
#include "discord/testing/edits.h"
#include "discord/testing/permissions.h"
#include "discord/testing/records.h"
#include "store/date.h"
#include "store/messages.h"
#include "testing/convergence/words.h"

namespace testing::convergence {

using discord::testing::Channel;

Actor::Actor(Server& server, std::string called, std::string second)
    : name(std::move(called)),
      other_name(std::move(second)),
      id(server.person(name).id),
      other_id(server.person(other_name).id) {
  start_anew(server);
}

// Restarts the client. The new one has only the drafts that are on the disk at that moment, whatever was still on its
// way.
void Actor::start_anew(Server& server) {
  std::map<app::AccountId, std::string> drafts;
  for (const Snowflake owner : {id, other_id}) {
    const app::AccountId account{server.world.address, owner};
    if (client) drafts[account] = drafts::to_text(app::known_drafts(app(), account).drafts);
  }
  client.reset();
  client = std::make_unique<SignedIn>(server, name);
  for (auto& [account, text] : drafts) app::drafts_read(app(), account, std::move(text));
  reply = {}, edit = {};
  has_moved();
  pasted.clear();
  files.clear();  // attached files are lost when the program ends
}

void Actor::has_begun_anew() {
  words.clear();
  first_messages.clear();
  saved_edits.clear();
  reply = {}, edit = {};
  has_moved();
}

void Actor::has_changed_account() {
  std::swap(name, other_name);
  std::swap(id, other_id);
  std::swap<Written>(*this, with_other_account);
  is_on_phone = false;
  reply = {}, edit = {};
  has_moved();
}

std::optional<Snowflake> Actor::open_channel() const {
  const app::Place& place = app::place(app());
  return place.home ? std::nullopt : place.channel;
}

void Actor::has_moved() {
  const app::Place& now = app::place(app());
  if (now.channel != left_at.channel) reply = {}, edit = {};
  left_at = now;
  may_be_moved = !app().store()->me;  // a client that has just started finds its place later
}

// Starts ten minutes before midnight, since a new day separates the messages.
Stage::Stage(bool tells) : tells_(tells) {
  using namespace discord::testing;
  constexpr int64_t DAY = 86'400;
  pass(double((2 * DAY - 600 - std::time(nullptr) % DAY) % DAY));
  for (const Snowflake channel : {GENERAL, Snowflake{211}})
    for (int i = 0; i < 130; ++i)
      keep_message(world(), server.channel(channel), server.person(i % 3 ? "dan" : "ben"),
                   json::object({{"content", fmt::format("old {}", i)}}));
  for (const char* name : {"ana", "ben"}) {
    Person& person = server.person(name);
    person.mentions.clear();
    for (const auto& [id, channel] : world().channels)
      if (!channel.messages.empty()) person.last_read[id] = id_of(channel.messages.back()["id"]);
  }
  world().tell = [this, tell = world().tell](Snowflake person, std::string_view name, const json::Value& data) {
    if (name == "MESSAGE_CREATE" || name == "MESSAGE_UPDATE") passed_on.emplace(data["content"].text());
    tell(person, name, data);
  };
  // Gives each account settings, as if it was used before. Otherwise READY has none, and the clients ask for them.
  const json::Value settings = json::object({{"settings", *discord::settings_proto::status_update({}, "online", {})}});
  for (const char* name : {"ana", "ben", "cleo", "dan"})
    server.ask(name, "PATCH", "/users/@me/settings-proto/1", settings);
  pass(1800);
  actors.push_back(std::make_unique<Actor>(server, "ben", "dan"));
  actors.push_back(std::make_unique<Actor>(server, "ana", "cleo"));
  pass(5);
  server.settle();
}

Stage::~Stage() {
  server.weather = {};
  server.release();
}

std::string Stage::new_text(std::string_view what) {
  return fmt::format("{} {}", what, ++texts_);
}

void Stage::tell(std::string_view text) const {
  if (tells_) std::fprintf(stderr, "    %.*s\n", int(text.size()), text.data());
}

void Stage::found(std::string kind, std::string detail) {
  findings.push_back({std::move(kind), std::move(detail)});
}

void Stage::pass(double seconds) {
  clock.pass(std::chrono::duration<double>(seconds));
}

bool Stage::sees(Snowflake person, Snowflake id) {
  const auto channel = world().channels.find(id);
  if (channel == world().channels.end()) return false;
  const auto& guild = channel->second.guild;
  if (guild && !world().guilds.at(*guild).members.contains(person)) return false;
  return permissions_in(world(), channel->second, person).has(discord::model::VIEW_CHANNEL);
}

void Stage::forget_what_has_gone() {
  for (const auto& actor : actors) {
    const auto is_hidden = [&](const Actor::Typed& typed) { return !sees(actor->id, typed.channel); };
    const auto guild = actor->left_at.guild;
    const auto known = world().guilds.find(guild.value_or(Snowflake{}));
    const bool is_there = known != world().guilds.end() && known->second.members.contains(actor->id);
    if (guild && guild != app::FAVOURITES && !is_there) actor->may_be_moved = true;
    const auto open = world().channels.find(actor->left_at.channel.value_or(Snowflake{}));
    const bool is_closed = open != world().channels.end() && is_closed_for(open->second, actor->id);
    if (actor->left_at.channel && (is_closed || !sees(actor->id, *actor->left_at.channel))) actor->may_be_moved = true;
    std::erase_if(actor->sent, is_hidden);
  }
}

void Stage::after_step(std::string_view told, bool settles) {
  tell(told);
  forget_what_has_gone();
  try {
    if (settles)
      server.settle();
    else
      for (const auto& actor : actors) actor->client->frame();
  } catch (const std::logic_error& error) {
    found(error.what(), fmt::format("after: {}", told));
  }
  forget_what_has_gone();
}

void Stage::come_to_rest() {
  constexpr int MOST_ROUNDS = 300, QUIET_ROUNDS = 12;
  const auto unrest = [this](const Actor& actor) -> std::string_view {
    if (actor.app().state<app::Session>().connection != app::Connection::Connected) return "isn't connected";
    if (app::is_sending(actor.app())) return "is still sending";
    const auto is_deleting = [](const auto& entry) { return !entry.second.outbox.deletions.empty(); };
    if (std::ranges::any_of(app::own_drafts(actor.app()), is_deleting)) return "is still deleting";
    if (voice_call::current(actor.app()) && !voice_call::is_connected(actor.app())) return "is still joining a call";
    const auto open = actor.open_channel();
    const store::HistoryState* history = open ? store::history(actor.store(), *open) : nullptr;
    if (history && history->loading()) return "is still loading messages";
    if (history && !history->load_error.empty() && sees(actor.id, *open)) return "can't read its messages";
    const auto is_ahead = [&](const auto& entry) {
      const store::HistoryState* list = store::history(actor.store(), entry.first);
      return list && list->ahead;
    };
    const bool waits = store::has_open_changes(actor.store()) || std::ranges::any_of(actor.store()->channels, is_ahead);
    return waits ? "waits for the gateway" : "";
  };
  server.weather = {};
  server.gateway.hold(false);
  for (const auto& actor : actors) {
    actor->client->screen.event(toolkit::event::WindowFocus{true});
    while (!actor->pasted.empty()) hand_over(*this, *actor, 0, true);
  }
  for (int round = 0, quiet = 0; quiet < QUIET_ROUNDS; ++round) {
    const bool was_held_back = server.held_back() > 0;
    server.release();
    pass(0.5);
    server.settle();
    ++quiet;
    for (const auto& actor : actors) {
      const std::string_view why = unrest(*actor);
      if (!why.empty() || was_held_back) quiet = 0;
      if (round == MOST_ROUNDS) found("a client never comes to rest", fmt::format("{} {}", actor->name, why));
    }
    if (round == MOST_ROUNDS) return;
  }
  for (int i = 0; i < 2; ++i) {  // ends the highlight after a jump, and asks again for pages that failed
    for (const auto& actor : actors) actor->client->screen.advance(8);
    server.settle();
  }
  forget_what_has_gone();
}

discord::model::ChannelType type_of(const Channel& channel) {
  return discord::model::ChannelType(channel.record["type"].integer().value_or(0));
}

bool holds_text(const Channel& channel) {
  return holds_messages(type_of(channel));
}

bool is_archived(const Channel& channel) {
  return channel.record["thread_metadata"]["archived"].boolean();
}

std::string name_of(const Channel& channel) {
  return fmt::format("#{} ({})", channel.record["name"].text(), channel.id.value);
}

}
