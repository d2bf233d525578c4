#include "app/lost_places.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "app/account/login_state.h"
#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "app/pages.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "discord/routes/channels.h"
#include "discord/routes/gone.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "store/permissions.h"
#include "store/presences.h"
#include "store/users.h"
#include "toolkit/movement.h"

namespace app {
namespace {

using discord::model::ChannelType, drafts::KnownPlace;

struct Stand {
  Snowflake place;
  KnownPlace known;
  bool is_own = false;  // the server, or the group
};

struct Stands {
  std::vector<Stand> all;  // in the last frame
};

// Until the store has lost them, too.
struct Partings {
  std::set<Snowflake> places;
};

// Lines that show until their user has closed them or is let in again.
struct Notices {
  std::set<std::string> of_words;               // as long as there are any
  std::map<std::string, Snowflake> of_servers;  // with words or without
};

// What was refused somewhere, while that is told.
struct Refusals {
  std::map<std::string, Snowflake> places;
};

struct OtherDevices {
  bool are_in_use = false;
};

bool is_there(const store::Store& store, Snowflake place) {
  return store::guild(store, place) || store::channel(store, place);
}

std::optional<Stand> stand_at(const store::Store& store, Snowflake place) {
  Stand stand{.place = place, .known = {.guild = place}};
  KnownPlace& known = stand.known;
  if (const store::Channel* channel = store::channel(store, place)) {
    if (!store::can_view_channel(store, place)) return {};
    const store::Channel* parent = store::channel(store, channel->parent_id.value_or(Snowflake{}));
    known = {.name = std::string(store::channel_display_name(store, *channel)),
             .parent_name = parent ? parent->name : "",
             .guild = channel->guild_id,
             .parent = channel->parent_id,
             .type = channel->type};
    stand.is_own =
        channel->type == ChannelType::GroupDm && store::is_me(store, channel->owner_id.value_or(Snowflake{}));
  }
  if (const store::Guild* guild = store::guild(store, known.guild.value_or(Snowflake{}))) {
    known.guild_name = guild->name;
    stand.is_own = store::is_me(store, guild->owner_id.value_or(Snowflake{}));
  }
  return known.name.empty() && known.guild_name.empty() ? std::nullopt : std::optional(std::move(stand));
}

bool has_lost_guild(const store::Store& store, const KnownPlace& known) {
  return known.guild && !store::guild(store, *known.guild);
}

// Empty: it is still there. Conversations are closed by their users.
std::string loss_of(const store::Store& store, Snowflake place, const KnownPlace& known) {
  if (known == KnownPlace() || known.type == ChannelType::Dm) return {};
  const bool has_lost_all = has_lost_guild(store, known);
  if (!has_lost_all && (place == known.guild || store::can_view_channel(store, place))) return {};
  if (has_lost_all || known.type == ChannelType::GroupDm)
    return i18n::translate_format("You are no longer in \"{place}\".",
                                  {{"place", has_lost_all ? known.guild_name : known.name}});
  // With a channel go its threads.
  const Snowflake parent = known.parent.value_or(Snowflake{});
  const bool has_lost_parent = is_thread(known.type) && !store::can_view_channel(store, parent);
  const std::string& name = has_lost_parent ? known.parent_name : known.name;
  if (store::channel(store, has_lost_parent ? parent : place))
    return i18n::translate_format("You can't see \"{place}\" any more.", {{"place", name}});
  return i18n::translate_format("\"{place}\" was deleted.", {{"place", name}});
}

bool is_own_doing(App& app, Snowflake place, const KnownPlace& known) {
  const auto& left = app.state<Partings>().places;
  return left.contains(place) || left.contains(known.parent.value_or(Snowflake{})) ||
         left.contains(known.guild.value_or(Snowflake{}));
}

// The store lacks archived threads, and during an outage the channels of a server.
bool may_be_there(App& app, Snowflake place, const drafts::Draft& draft) {
  const store::Store& store = app.store();
  const KnownPlace& known = draft.place;
  const store::Guild* guild = store::guild(store, known.guild.value_or(Snowflake{}));
  if (draft.is_deleted || !guild || store::channel(store, place)) return false;
  if (guild->unavailable) return true;
  if (!is_thread(known.type) || !store::can_view_channel(store, known.parent.value_or(Snowflake{}))) return false;
  const auto thread = load(app, routes::channel(place));
  return !thread.error || thread.error->status != 404;
}

void give_up_words(App& app, const std::string& line) {
  for (auto& [place, draft] : own_drafts(app))
    draft.is_given_up |= loss_of(app.store(), place, draft.place) == line && !may_be_there(app, place, draft);
}

// Words for a deleted channel end with their notice. Others wait there until their user is let in again.
void drop_dead_drafts(App& app) {
  const store::Store& store = app.store();
  std::erase_if(own_drafts(app), [&](const auto& entry) {
    const auto& [place, draft] = entry;
    const auto& guild = draft.place.guild;
    return draft.is_given_up && guild && store::guild(store, *guild) && !store::channel(store, place);
  });
}

void see_place(const store::Store& store, Snowflake place, drafts::Draft& draft) {
  auto stand = stand_at(store, place);
  if (!stand) return;
  draft.place = std::move(stand->known);
  draft.is_given_up = draft.is_deleted = false;
}

// By the line that tells of their place. Also those of one that was lost in an earlier run, until their user has closed
// that notice.
std::map<std::string, std::string> lost_words(App& app) {
  const store::Store& store = app.store();
  std::map<std::string, std::string> words;
  for (auto& [place, draft] : own_drafts(app)) {
    see_place(store, place, draft);
    const std::string line = draft.is_given_up ? "" : loss_of(store, place, draft.place);
    if (line.empty()) continue;
    const std::string written = written_words(app, place);
    const bool is_empty = written.empty() && draft.files.empty();
    if (is_empty || may_be_there(app, place, draft)) continue;
    draft.is_given_up = written.empty() || is_own_doing(app, place, draft.place);
    if (draft.is_given_up) continue;
    std::string& all = words[line];
    all.append(all.empty() ? "" : "\n").append(written);
  }
  drop_dead_drafts(app);
  return words;
}

bool has_notice(App& app, Snowflake place) {
  const auto& drafts = own_drafts(app);
  const auto draft = drafts.find(place);
  return draft != drafts.end() && !draft->second.is_given_up &&
         !loss_of(app.store(), place, draft->second.place).empty();
}

// The service refuses what is written in a lost place before its gateway tells of the loss.
void end_refusals_of_lost_places(App& app) {
  std::erase_if(login_state<Refusals>(app).places, [&](const auto& refusal) {
    const auto& [line, place] = refusal;
    const bool is_lost = has_notice(app, place);
    if (is_lost) close_toast(app, line);
    return is_lost || !is_told(app, line);
  });
}

void tell_lost_words(App& app) {
  auto& notices = login_state<Notices>(app);
  for (const std::string& line : notices.of_words)
    if (!is_told(app, line)) give_up_words(app, line);
  std::set<std::string> told;
  for (auto& [line, words] : lost_words(app)) {
    toast_with_words(app, line, std::move(words));
    told.insert(line);
  }
  for (const std::string& line : std::exchange(notices.of_words, told))
    if (!told.contains(line))
      notices.of_servers.contains(line) ? toast_with_words(app, line, "") : close_toast(app, line);
}

// Whoever comes back to their desk misses a whole server, too. But the service doesn't say who ended it: while they use
// another device and not this one, it was most likely themselves.
void tell_lost_stand(App& app, const Stand& stand) {
  const auto& [place, known, is_own] = stand;
  const std::string line = loss_of(app.store(), place, known);
  if (line.empty() || is_own_doing(app, place, known)) return;
  const bool has_lost_all = has_lost_guild(app.store(), known);
  const bool is_elsewhere = app.state<OtherDevices>().are_in_use && !toolkit::is_watched(app.ctx());
  // Nobody can throw the owner out, nor end it for them.
  if (is_elsewhere || (is_own && (has_lost_all || !known.guild))) return;
  if (has_lost_all) login_state<Notices>(app).of_servers.emplace(line, *known.guild);
  if (is_told(app, line)) return;  // with words
  has_lost_all ? toast_with_words(app, line, "") : toast(app, line);
}

void end_notices_of_servers(App& app) {
  std::erase_if(login_state<Notices>(app).of_servers, [&](const auto& notice) {
    const auto& [line, guild] = notice;
    const bool is_back = store::guild(app.store(), guild);
    if (is_back) close_toast(app, line);
    return is_back || !is_told(app, line);
  });
}

}

void stand_in(App& app, Snowflake place) {
  auto& all = app.state<Stands>().all;
  if (std::ranges::count(all, place, &Stand::place)) return;
  if (auto stand = stand_at(app.store(), place)) all.push_back(std::move(*stand));
}

void own_devices_changed(App& app, json::Reader& sessions, store::AsOf as_of) {
  bool& are_in_use = app.state<OtherDevices>().are_in_use = false;
  json::Reader each = sessions;
  for (json::Items item(each); item.next();) {
    if (each.next() != json::Kind::Object) continue;
    const auto id = each.get<std::string>("session_id"), status = each.get<std::string>("status");
    are_in_use |= id != "all" && id != app.store()->gateway_session_id && status != "idle" && status != "offline";
  }
  store::apply_sessions_replace(app.store(), sessions, as_of);
}

void tell_lost_places(App& app, toolkit::Context&) {
  const auto stands = std::exchange(app.state<Stands>().all, {});
  if (!app.store()->gateway_session_id.empty()) {
    end_notices_of_servers(app);
    tell_lost_words(app);
    end_refusals_of_lost_places(app);
    for (const Stand& stand : stands) tell_lost_stand(app, stand);
  }
  std::erase_if(app.state<Partings>().places, [&](Snowflake place) { return !is_there(app.store(), place); });
  const Place& open = place(app);
  if (const auto here = open.channel ? open.channel : open.guild) stand_in(app, *here);
}

void toast_refused_words(App& app, Snowflake channel, const char* failure, const base::Error& error) {
  if (has_notice(app, channel)) return;
  toast_failure(app, failure, error);
  login_state<Refusals>(app).places[std::string(app.state<Toasts>().list.back().text.shown())] = channel;
}

void note_parting(App& app, const discord::routes::Call& call) {
  if (const auto place = discord::routes::place_given_up(call)) app.state<Partings>().places.insert(*place);
}

void take_back_parting(App& app, const discord::routes::Call& call) {
  if (const auto place = discord::routes::place_given_up(call)) app.state<Partings>().places.erase(*place);
}

}
