#include "backend/gateway_session.h"

#include <algorithm>

#include "backend/events/local.h"
#include "backend/events/session.h"
#include "backend/tasks/account_settings.h"
#include "base/json/reader.h"
#include "discord/settings_proto/settings.h"
#include "services/presence/account_status.h"
#include "services/presence/presence.h"

namespace backend {
namespace {

namespace gateway = discord::gateway;
using discord::model::GuildEmoji;

// The custom emoji of the account's servers, as READY names them.
std::vector<GuildEmoji> emoji_of(std::string_view ready) {
  std::vector<GuildEmoji> known;
  json::Reader guilds = json::lenient(ready);
  if (!guilds.enter("guilds") || guilds.next() != json::Kind::List) return known;
  for (json::Items guild(guilds); guild.next();) {
    json::Reader list = guilds;
    if (guilds.next() != json::Kind::Object || !list.enter("emojis") || list.next() != json::Kind::List) continue;
    for (json::Items item(list); item.next();) {
      json::Reader ahead = list;
      if (GuildEmoji emoji; read(ahead, emoji)) known.push_back(std::move(emoji));
    }
  }
  return known;
}

// Before the interface hears of READY, so that it finds language, folders and status in place.
void apply_ready_settings(const TaskContext& session, presence::Presence& presence, std::string_view ready,
                          std::string_view record) {
  auto settings = discord::settings_proto::decode_user_settings_base64(record);
  if (!settings || settings->fields.empty()) {
    presence.mark_ready({});
    net::spawn(read_account_settings_task(session, presence));
    return;
  }
  const auto wanted = settings->custom_status ? settings->custom_status->emoji_id : std::nullopt;
  const auto known = wanted ? emoji_of(ready) : std::vector<GuildEmoji>();
  const auto emoji = std::ranges::find(known, wanted, &GuildEmoji::id);
  presence.mark_ready(presence::from_settings(*settings, emoji == known.end() ? nullptr : &*emoji));
  session->events.send(events::UserSettings{std::move(*settings)});
}

void forward(const TaskContext& session, gateway::Report report) {
  Redraw redraw = Redraw::Now;
  if (std::holds_alternative<gateway::Connected>(report)) session->is_connected = true;
  if (std::holds_alternative<gateway::Disconnected>(report)) session->is_connected = false;
  if (const auto* replaced = std::get_if<gateway::TokenReplaced>(&report)) session->api.set_token(replaced->token);
  if (const auto* dispatch = std::get_if<gateway::Dispatch>(&report)) {
    redraw = redraw_for(dispatch->name);
    if (redraw == Redraw::None) return;  // nobody handles it
  }
  session->events.send(events::Gateway{std::move(report)}, redraw);
}

}

net::Task<> run_gateway_session(TaskContext session, presence::Presence& presence, std::string token) {
  json::Value introduction = presence.begin_session(
      session->gateway, [events = session->events] { events.send(events::CustomStatusExpired{}); });
  co_await gateway::run(session->gateway,
                        {.token = std::move(token),
                         .presence = std::move(introduction),
                         .report = [session](gateway::Report report) { forward(session, std::move(report)); },
                         .on_ready =
                             [session, &presence](std::string_view ready, std::string settings) {
                               apply_ready_settings(session, presence, ready, settings);
                             }});
}

}
