#include "ui/moderation/requests.h"

#include <set>
#include <utility>

#include "app/dispatches/store_dispatches.h"
#include "app/toasts.h"
#include "base/json/reader.h"
#include "store/members.h"
#include "store/typing.h"

namespace ui::moderation {
namespace {

using discord::model::Snowflake;

struct LookedUp {
  std::set<std::pair<Snowflake, Snowflake>> members;  // guild, user
};

}

void run(App& app, const routes::Route<>& route, const char* failure, std::string success) {
  app::request(app, route, [=](App& app, const ApiResult<void>& answer) {
    if (!answer) return app::toast_failure(app, failure, answer.error());
    if (!success.empty()) app::toast(app, success);
  });
}

void edit_member(App& app, Snowflake guild, const routes::Route<json::Value>& route, const char* failure,
                 std::string success, Answered answered) {
  const auto tell = [=](App& app, const ApiResult<json::Value>& answer, AsOf as_of) {
    if (answered) answered(app, answer || answer.error().status == 404, as_of);
    if (!answer) return app::toast_failure(app, failure, answer.error());
    apply_member(app, guild, *answer, as_of);
    app::toast(app, success);
  };
  app::request(app, route, {tell, answered.afterwards});
}

void remove_member(App& app, const Member& member, const routes::Route<>& route, const char* failure,
                   std::string success, Answered answered) {
  const auto tell = [=](App& app, const ApiResult<void>& answer, AsOf as_of) {
    answered(app, answer.has_value(), as_of);
    if (!answer) return app::toast_failure(app, failure, answer.error());
    note_membership(app, member, false);
    app::toast(app, success);
  };
  app::request(app, route, {tell, answered.afterwards});
}

bool has_left(App& app, const Member& member) {
  return app.state<Removed>().members.contains({member.guild, member.user.id});
}

void note_membership(App& app, const Member& member, bool is_member) {
  auto& removed = app.state<Removed>().members;
  const std::pair key{member.guild, member.user.id};
  is_member ? void(removed.erase(key)) : void(removed.insert(key));
}

void member_left(App& app, json::Reader& data, AsOf as_of) {
  const auto guild = data.get<Snowflake>("guild_id");
  if (!data.enter("user")) return;
  const auto user = data.get<Snowflake>("id");
  store::remove_member(app.store(), guild, user, as_of);
  store::stop_typing(app.store(), guild, user, as_of);
  app.state<Removed>().members.emplace(guild, user);
}

void member_joined(App& app, json::Reader& data, AsOf as_of) {
  json::Reader user = data;
  if (user.enter("user"))
    app.state<Removed>().members.erase({data.get<Snowflake>("guild_id"), user.get<Snowflake>("id")});
  app::member_changed(app, data, as_of);
}

void apply_member(App& app, Snowflake guild, const json::Value& member, AsOf as_of) {
  if (!member.has("user")) return;
  json::Reader reader = json::lenient(member);
  store::apply_member_update(app.store(), guild, reader, as_of);
}

void take_found_member(App& app, Snowflake guild, const json::Value& member, AsOf as_of) {
  apply_member(app, guild, member, as_of);
  if (const auto user = discord::model::id_from(member["user"]["id"])) note_looked_up(app, guild, *user);
}

bool note_looked_up(App& app, Snowflake guild, Snowflake user) {
  return app.state<LookedUp>().members.emplace(guild, user).second;
}

}
