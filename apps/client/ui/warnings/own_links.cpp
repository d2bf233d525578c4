#include "ui/warnings/own_links.h"

#include "app/messages/message_actions.h"
#include "app/wishes/people.h"
#include "app/wishes/servers.h"
#include "base/text/strings.h"
#include "discord/addresses.h"
#include "discord/api/server.h"
#include "discord/model/snowflake.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/users.h"

namespace ui::warnings {
namespace {

using discord::model::id_from;

// On any other server the same ids mean other people's channels.
bool is_of_this_server(const text::Url& url) {
  const auto own = text::parse_url(discord::server::base_url());
  return own && text::origin(url) == text::origin(*own);
}

bool is_short_invite(const text::Url& url) {
  return url.host == discord::addresses::INVITE_HOST && discord::server::is_service_itself(discord::server::base_url());
}

// "/channels/@me/2/3" or "/channels/1/2", without its first word.
bool go_to(App& app, std::span<const std::string_view> place) {
  const auto guild = id_from(place[0]), channel = id_from(place[1]);
  const auto message = place.size() > 2 ? id_from(place[2]) : std::nullopt;
  if (!channel || !(guild ? bool(store::guild(app.store(), *guild)) : bool(store::channel(app.store(), *channel))))
    return false;
  app.later([=](App& app) { app::go_to_channel(app, *channel, message); });
  return true;
}

// The address of a profile, as "Share Profile" writes it.
bool show_profile(App& app, const text::Url& url, std::string_view id) {
  const auto web = text::parse_url(discord::addresses::WEB);
  const auto known = id_from(id);
  const store::User* user = known ? store::user(app.store(), *known) : nullptr;
  if (!user || !(is_of_this_server(url) || text::origin(url) == text::origin(*web))) return false;
  app.later(wishes::OpenFullProfile{*user});
  return true;
}

}

bool follow_own_link(App& app, const text::Url& url) {
  const std::string path = url.path.substr(0, url.path.find_last_not_of('/') + 1);
  const std::vector<std::string_view> words = text::split(path, '/');  // the first is empty
  const bool is_own = is_of_this_server(url);
  if ((is_own && words.size() == 3 && words[1] == "invite") || (words.size() == 2 && is_short_invite(url))) {
    app.later(wishes::JoinServer{text::to_string(url)});
    return true;
  }
  if (words.size() == 3 && words[1] == "users") return show_profile(app, url, words[2]);
  return is_own && words.size() >= 4 && words[1] == "channels" && go_to(app, std::span(words).subspan(2));
}

}
