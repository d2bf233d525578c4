#include "app/lost_places.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "app/account/login_state.h"
#include "app/demo_notice.h"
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
#include "store/users.h"
#include "text/format/service_labels.h"
#include "toolkit/text_gaps.h"

namespace app {
namespace {

using discord::model::ChannelType, drafts::KnownPlace, toolkit::Id;

struct Stand {
  Snowflake place;
  KnownPlace known;
};

struct Stands {
  std::vector<Stand> all;  // in the last frame
};

// Places that the user has left or deleted, until the store has dropped them too.
struct PlacesLeft {
  std::set<Snowflake> places;
};

// The notices that show until their user has closed them or is let in again, by what was lost.
struct Notices {
  std::set<Snowflake> of_words;    // as long as there are any
  std::set<Snowflake> of_servers;  // with words or without
};

struct Loss {
  Snowflake lost;  // the server, the place or its parent
  std::string line, words{};
};

Id notice_of(Snowflake lost) {
  return Id::of("lost_place", lost);
}

Id refusal_in(Snowflake place) {
  return Id::of("refused_words", place);
}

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
  } else if (store::user(store, place)) {
    // Until a first conversation is made, its draft belongs to the other person's id.
    known = {.name = std::string(store::user_display_name(store, place)), .type = ChannelType::Dm};
  }
  if (const store::Guild* guild = store::guild(store, known.guild.value_or(Snowflake{})))
    known.guild_name = guild->name;
  return known.name.empty() && known.guild_name.empty() ? std::nullopt : std::optional(std::move(stand));
}

bool has_lost_guild(const store::Store& store, const KnownPlace& known) {
  return known.guild && !store::guild(store, *known.guild);
}

// None: it is still there, or it is a conversation, which only its users close.
std::optional<Loss> loss_of(const store::Store& store, Snowflake place, const KnownPlace& known) {
  const auto tell = [](Snowflake lost, const char* line, const std::string& name) {
    return Loss{lost, i18n::translate_format(line, {{"place", name}})};
  };
  if (known == KnownPlace() || known.type == ChannelType::Dm) return {};
  if (has_lost_guild(store, known)) return tell(*known.guild, "You are no longer in \"{place}\".", known.guild_name);
  if (place == known.guild || store::can_view_channel(store, place)) return {};
  if (known.type == ChannelType::GroupDm) return tell(place, "You are no longer in \"{place}\".", known.name);
  // A channel's threads are lost with it.
  const Snowflake parent = known.parent.value_or(Snowflake{});
  const bool has_lost_parent = is_thread(known.type) && !store::can_view_channel(store, parent);
  const Snowflake lost = has_lost_parent ? parent : place;
  return tell(lost, store::channel(store, lost) ? "You can't see \"{place}\" any more." : "\"{place}\" was deleted.",
              has_lost_parent ? known.parent_name : known.name);
}

bool is_own_doing(App& app, Snowflake place, const KnownPlace& known) {
  const auto& left = app.state<PlacesLeft>().places;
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

void give_up_words(App& app, Snowflake lost) {
  for (auto& [place, draft] : own_drafts(app)) {
    const auto loss = loss_of(app.store(), place, draft.place);
    draft.is_given_up |= loss && loss->lost == lost && !may_be_there(app, place, draft);
  }
}

// Words for a deleted channel are dropped with their notice. Others wait there until the user is let in again.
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

// Unsent words by what was lost, also in an earlier run, until the user has closed that notice.
std::map<Snowflake, Loss> lost_words(App& app) {
  const store::Store& store = app.store();
  std::map<Snowflake, Loss> losses;
  for (auto& [place, draft] : own_drafts(app)) {
    see_place(store, place, draft);
    const auto loss = draft.is_given_up ? std::nullopt : loss_of(store, place, draft.place);
    if (!loss) continue;
    const std::string written = written_words(app, place);
    const bool awaits_paste = toolkit::waiting_fields(app.ctx()).contains(message_box(app, place));
    const bool is_empty = written.empty() && (draft.files.empty() || awaits_paste);
    if (is_empty || may_be_there(app, place, draft)) continue;
    draft.is_given_up = written.empty() || (is_own_doing(app, place, draft.place) &&
                                            std::ranges::all_of(draft.outbox.sent, &SentMessage::is_seen));
    if (draft.is_given_up) continue;
    std::string& words = losses.try_emplace(loss->lost, *loss).first->second.words;
    words.append(words.empty() ? "" : "\n").append(written);
    // The service refuses what is written in a lost place before its gateway reports the loss.
    close_toast(app, refusal_in(place));
  }
  drop_dead_drafts(app);
  return losses;
}

bool has_notice(App& app, Snowflake place) {
  const auto& drafts = own_drafts(app);
  const auto draft = drafts.find(place);
  return draft != drafts.end() && !draft->second.is_given_up && loss_of(app.store(), place, draft->second.place);
}

void tell_lost_words(App& app) {
  auto& [of_words, of_servers] = login_state<Notices>(app);
  for (const Snowflake lost : of_words)
    if (!is_told(app, notice_of(lost))) give_up_words(app, lost);
  std::set<Snowflake> told;
  for (auto& [lost, loss] : lost_words(app)) {
    toast_with_words(app, loss.line, std::move(loss.words), notice_of(lost));
    told.insert(lost);
  }
  for (const Snowflake lost : std::exchange(of_words, told))
    if (!told.contains(lost) && !of_servers.contains(lost)) close_toast(app, notice_of(lost));
}

// The notice about a whole server stays until it is closed, since the user may be away from their desk.
void tell_lost_stand(App& app, const Stand& stand) {
  const auto& [place, known] = stand;
  const auto loss = loss_of(app.store(), place, known);
  if (!loss || is_own_doing(app, place, known)) return;
  const bool has_lost_all = has_lost_guild(app.store(), known);
  const Id notice = notice_of(loss->lost);
  if (has_lost_all) login_state<Notices>(app).of_servers.insert(loss->lost);
  if (is_told(app, notice)) return;  // its notice already shows, with words
  has_lost_all ? toast_with_words(app, loss->line, "", notice) : toast(app, loss->line, notice);
}

void end_notices_of_servers(App& app) {
  std::erase_if(login_state<Notices>(app).of_servers, [&](Snowflake guild) {
    if (store::guild(app.store(), guild)) close_toast(app, notice_of(guild));
    return !is_told(app, notice_of(guild));
  });
}

}

void stand_in(App& app, Snowflake place) {
  auto& all = app.state<Stands>().all;
  if (std::ranges::count(all, place, &Stand::place)) return;
  if (auto stand = stand_at(app.store(), place)) all.push_back(std::move(*stand));
}

void tell_lost_places(App& app, toolkit::Context&) {
  const auto stands = std::exchange(app.state<Stands>().all, {});
  if (!app.store()->gateway_session_id.empty()) {
    end_notices_of_servers(app);
    tell_lost_words(app);
    for (const Stand& stand : stands) tell_lost_stand(app, stand);
  }
  std::erase_if(app.state<PlacesLeft>().places, [&](Snowflake place) { return !is_there(app.store(), place); });
  const Place& open = place(app);
  if (const auto here = open.channel ? open.channel : open.guild) stand_in(app, *here);
}

void toast_refused_words(App& app, Snowflake channel, const char* failure, const base::Error& error) {
  if (has_notice(app, channel) || tell_demo_notice(app, error)) return;
  const std::string cause = format::cause(error.text);
  toast_error(app, i18n::translate_format(failure, {{"e", cause}, {"error", cause}}), refusal_in(channel));
}

void note_place_left(App& app, const discord::routes::Call& call) {
  if (const auto place = discord::routes::place_given_up(call)) app.state<PlacesLeft>().places.insert(*place);
}

void take_back_place_left(App& app, const discord::routes::Call& call) {
  if (const auto place = discord::routes::place_given_up(call)) app.state<PlacesLeft>().places.erase(*place);
}

}
