#include "app/lost_places.h"

#include <algorithm>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "discord/routes/gone.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "store/permissions.h"
#include "store/users.h"

namespace app {
namespace {

using discord::model::ChannelType;

// What has to be known of a place once it has gone.
struct Stand {
  Snowflake place;
  ChannelType type{};
  std::string name{};
  std::optional<Snowflake> parent{}, guild{};
  std::string guild_name{};
  bool is_own = false;                  // the server, or the group
  std::vector<Snowflake> written_in{};  // the place itself, then what else holds words in its server
};

struct Stands {
  std::vector<Stand> all;  // in the last frame
};

// Until the store has lost them, too.
struct Partings {
  std::set<Snowflake> places;
};

// Of what is lost, until its user is let in again, where their words wait.
struct Notice {
  Stand stand;
  Snowflake lost;  // the server, or what stood in it
  std::string text;
};

struct Notices {
  std::vector<Notice> all;
};

bool is_there(const store::Store& store, Snowflake place) {
  return store::guild(store, place) || store::channel(store, place);
}

std::optional<Stand> stand_at(App& app, Snowflake place) {
  const store::Store& store = app.store();
  Stand stand{.place = place, .guild = place, .written_in = {place}};
  if (const store::Channel* channel = store::channel(store, place)) {
    if (!store::can_view_channel(store, place)) return {};
    stand.type = channel->type;
    stand.name = store::channel_display_name(store, *channel);
    stand.parent = channel->parent_id;
    stand.guild = channel->guild_id;
    stand.is_own =
        channel->type == ChannelType::GroupDm && store::is_me(store, channel->owner_id.value_or(Snowflake{}));
  }
  const store::Guild* guild = store::guild(store, stand.guild.value_or(Snowflake{}));
  if (!guild) return stand.name.empty() ? std::nullopt : std::optional(std::move(stand));
  stand.guild_name = guild->name;
  stand.is_own = store::is_me(store, guild->owner_id.value_or(Snowflake{}));
  for (const auto& [channel, draft] : own_drafts(app))
    if (channel != place && store::guild_of(store, channel) == stand.guild && store::can_view_channel(store, channel))
      stand.written_in.push_back(channel);
  return stand;
}

bool has_lost_guild(const store::Store& store, const Stand& stand) {
  return stand.guild && !store::guild(store, *stand.guild);
}

// Empty: it is still there.
std::string loss_of(const store::Store& store, const Stand& stand) {
  const bool has_lost_all = has_lost_guild(store, stand);
  if (!has_lost_all && (stand.place == stand.guild || store::can_view_channel(store, stand.place))) return {};
  if (has_lost_all || stand.type == ChannelType::GroupDm)
    return i18n::translate_format("You are no longer in \"{place}\".",
                                  {{"place", has_lost_all ? stand.guild_name : stand.name}});
  if (store::channel(store, stand.place))
    return i18n::translate_format("You can't see \"{place}\" any more.", {{"place", stand.name}});
  return i18n::translate_format("\"{place}\" was deleted.", {{"place", stand.name}});
}

// With a server go all of its channels, with a channel its threads.
std::string lost_words(App& app, const Stand& stand) {
  std::string words;
  for (const Snowflake channel : stand.written_in) {
    if (store::can_view_channel(app.store(), channel)) continue;
    const std::string more = written_words(app, channel);
    words.append(words.empty() || more.empty() ? "" : "\n").append(more);
  }
  return words;
}

// Nobody can throw the owner out of a server or a group, nor end it for them. Conversations are closed by their users.
bool is_own_doing(App& app, const Stand& stand) {
  const auto& left = app.state<Partings>().places;
  const bool is_whole = !stand.guild || has_lost_guild(app.store(), stand);
  return stand.type == ChannelType::Dm || (stand.is_own && is_whole) || left.contains(stand.place) ||
         left.contains(stand.parent.value_or(Snowflake{})) || left.contains(stand.guild.value_or(Snowflake{}));
}

}

void stand_in(App& app, Snowflake place) {
  if (auto stand = stand_at(app, place)) app.state<Stands>().all.push_back(std::move(*stand));
}

void tell_lost_places(App& app, toolkit::Context&) {
  std::set<std::string> told;  // who writes in a server may have its settings open, too
  for (const Stand& stand : std::exchange(app.state<Stands>().all, {})) {
    const std::string loss = loss_of(app.store(), stand);
    if (loss.empty() || is_own_doing(app, stand) || !told.insert(loss).second) continue;
    const std::string words = lost_words(app, stand);
    // Whoever comes back to their desk misses a whole server, too.
    const bool has_lost_all = has_lost_guild(app.store(), stand);
    words.empty() && !has_lost_all ? toast(app, loss) : toast_with_words(app, loss, words);
    app.state<Notices>().all.push_back({stand, has_lost_all ? *stand.guild : stand.place, loss});
  }
  std::erase_if(app.state<Notices>().all, [&](const Notice& notice) {
    const bool is_back = store::guild(app.store(), notice.lost) || store::can_view_channel(app.store(), notice.lost);
    if (is_back) close_toast(app, notice.text);
    return is_back;
  });
  std::erase_if(app.state<Partings>().places, [&](Snowflake place) { return !is_there(app.store(), place); });
  const Place& open = place(app);
  if (const auto here = open.channel ? open.channel : open.guild) stand_in(app, *here);
}

void toast_refused_words(App& app, Snowflake channel, const char* failure, const base::Error& error) {
  const auto holds = [=](const Stand& stand) { return std::ranges::count(stand.written_in, channel) > 0; };
  const bool is_told = !store::can_view_channel(app.store(), channel) &&
                       (std::ranges::any_of(app.state<Stands>().all, holds) ||
                        std::ranges::any_of(app.state<Notices>().all, holds, &Notice::stand));
  if (!is_told) toast_failure(app, failure, error);
}

void note_parting(App& app, const discord::routes::Call& call) {
  if (const auto place = discord::routes::place_given_up(call)) app.state<Partings>().places.insert(*place);
}

void take_back_parting(App& app, const discord::routes::Call& call) {
  if (const auto place = discord::routes::place_given_up(call)) app.state<Partings>().places.erase(*place);
}

}
