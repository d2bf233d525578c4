#include "app/member_requests.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <optional>

#include "app/messages/drafts.h"
#include "backend/commands/servers.h"
#include "backend/link.h"
#include "base/json/reader.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/payload.h"
#include "toolkit/context.h"

namespace app {
namespace {

using std::chrono::steady_clock;

constexpr size_t MOST_PER_COMMAND = 100;

// The service looks up members of a server only every so often. A request that it turns down is sent again after the
// pause that it names.
struct Pauses {
  std::map<Snowflake, steady_clock::time_point> ends;  // by server
};

struct Search {
  Snowflake guild;
  std::string name;
  std::optional<steady_clock::time_point> due;  // none: it was sent
};

void send_request(App& app, Snowflake guild, std::span<const Snowflake> users) {
  while (!users.empty()) {
    const auto asked = users.first(std::min(MOST_PER_COMMAND, users.size()));
    send_command(app.link(), commands::RequestGuildMembers{guild, {asked.begin(), asked.end()}});
    users = users.subspan(asked.size());
  }
}

}

void request_members(App& app, Snowflake guild, std::span<const Snowflake> users) {
  store::note_members_requested(app.store(), guild, users);
  if (!app.state<Pauses>().ends.contains(guild)) send_request(app, guild, users);
}

void request_people_in(App& app, Snowflake channel, std::span<const Message> messages) {
  const auto guild = store::guild_of(app.store(), channel);
  if (!guild) return;
  std::vector<Snowflake> missing = store::missing_members_in(app.store(), *guild, messages);
  const auto add = [&](Snowflake user) {
    if (store::is_unasked_member(app.store(), *guild, user) && !std::ranges::count(missing, user))
      missing.push_back(user);
  };
  for (const auto& [place, draft] : own_drafts(app)) {
    if (store::guild_of(app.store(), place) != guild) continue;
    const std::string_view written = draft.text;
    for (size_t at = 0; (at = written.find("<@", at)) != written.npos; at += 2)
      if (const auto user = discord::model::id_from(written.substr(at + 2, written.find('>', at) - at - 2))) add(*user);
  }
  // The service takes the next request only half a minute later. By then the user may want to mention a friend.
  if (missing.empty()) return;
  for (const auto& [id, relationship] : app.store()->relationships)
    if (missing.size() < MOST_PER_COMMAND && relationship.type == discord::model::RelationshipType::Friend) add(id);
  request_members(app, *guild, missing);
}

void search_members(App& app, Snowflake guild, std::string_view name) {
  constexpr auto TYPING_PAUSE = std::chrono::milliseconds(350);
  auto& last = app.state<Search>();
  if (name.empty() || (last.guild == guild && last.name == name)) return;
  last = {guild, std::string(name), steady_clock::now() + TYPING_PAUSE};
  app.ctx().request_redraw_after(std::chrono::duration<double>(TYPING_PAUSE).count());
}

void members_refused(App& app, json::Reader& data) {
  const auto about = store::part(data, "meta");
  if (!about) return;
  constexpr double LONGEST_PAUSE = 600;
  const auto guild = about->get<Snowflake>("guild_id");
  const std::chrono::duration<double> pause(std::clamp(data.get<double>("retry_after"), 0.0, LONGEST_PAUSE));
  const auto now = steady_clock::now();
  app.state<Pauses>().ends[guild] = now + std::chrono::ceil<std::chrono::milliseconds>(pause);
  auto& search = app.state<Search>();
  if (search.guild == guild && search.name == about->get<std::string>("nonce")) search.due = now;
}

void look_up_members(App& app, toolkit::Context& ctx) {
  const auto now = steady_clock::now();
  const auto is_due = [&](steady_clock::time_point time) {
    if (time > now) ctx.request_redraw_after(std::chrono::duration<double>(time - now).count());
    return time <= now;
  };
  auto& pauses = app.state<Pauses>().ends;
  std::vector<Snowflake> ready;
  std::erase_if(pauses, [&](const auto& pause) {
    if (is_due(pause.second)) ready.push_back(pause.first);
    return is_due(pause.second);
  });
  // The search comes first, since the user is waiting for it.
  if (auto& search = app.state<Search>(); search.due && !pauses.contains(search.guild) && is_due(*search.due)) {
    search.due.reset();
    send_command(app.link(), commands::SearchGuildMembers{search.guild, search.name});
  }
  for (const Snowflake guild : ready) send_request(app, guild, store::unanswered_members(app.store(), guild));
}

}
