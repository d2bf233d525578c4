#include "app/lost_places.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "app/messages/drafts.h"
#include "app/navigation.h"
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
  bool is_own = false;  // the server, or the group
};

struct Stands {
  std::vector<Stand> all;  // in the last frame
};

// Until the store has lost them, too.
struct Partings {
  std::set<Snowflake> places;
};

// Notices of what is lost, until its user is let in again, where their words wait.
struct Notices {
  std::map<Snowflake, std::string> by_place;
};

bool is_there(const store::Store& store, Snowflake place) {
  return store::guild(store, place) || store::channel(store, place);
}

std::optional<Stand> stand_at(const store::Store& store, Snowflake place) {
  Stand stand{.place = place, .guild = place};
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

// Nobody can throw the owner out of a server or a group, nor end it for them. Conversations are closed by their users.
bool is_own_doing(App& app, const Stand& stand) {
  const auto& left = app.state<Partings>().places;
  const bool is_whole = !stand.guild || has_lost_guild(app.store(), stand);
  return stand.type == ChannelType::Dm || (stand.is_own && is_whole) || left.contains(stand.place) ||
         left.contains(stand.parent.value_or(Snowflake{})) || left.contains(stand.guild.value_or(Snowflake{}));
}

}

void stand_in(App& app, Snowflake place) {
  if (auto stand = stand_at(app.store(), place)) app.state<Stands>().all.push_back(std::move(*stand));
}

void tell_lost_places(App& app, toolkit::Context&) {
  std::set<std::string> told;  // who writes in a server may have its settings open, too
  for (const Stand& stand : std::exchange(app.state<Stands>().all, {})) {
    const std::string loss = loss_of(app.store(), stand);
    if (loss.empty() || is_own_doing(app, stand) || !told.insert(loss).second) continue;
    const std::string words = written_words(app, stand.place);
    // Whoever comes back to their desk misses a whole server, too.
    const bool has_lost_all = has_lost_guild(app.store(), stand);
    words.empty() && !has_lost_all ? toast(app, loss) : toast_with_words(app, loss, words);
    app.state<Notices>().by_place[has_lost_all ? *stand.guild : stand.place] = loss;
  }
  std::erase_if(app.state<Notices>().by_place, [&](const auto& notice) {
    const bool is_back = store::guild(app.store(), notice.first) || store::can_view_channel(app.store(), notice.first);
    if (is_back) close_toast(app, notice.second);
    return is_back;
  });
  std::erase_if(app.state<Partings>().places, [&](Snowflake place) { return !is_there(app.store(), place); });
  const Place& open = place(app);
  if (const auto here = open.channel ? open.channel : open.guild) stand_in(app, *here);
}

void note_parting(App& app, const discord::routes::Call& call) {
  if (const auto place = discord::routes::place_given_up(call)) app.state<Partings>().places.insert(*place);
}

void take_back_parting(App& app, const discord::routes::Call& call) {
  if (const auto place = discord::routes::place_given_up(call)) app.state<Partings>().places.erase(*place);
}

}
