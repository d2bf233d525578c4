/*
 * Sends moderation requests and, once the answer is there, tells the waiting dialog, shows a toast
 * and brings the store up to date. It also remembers in the app's state which members have been
 * looked up.
 */
#include "ui/moderation/requests.h"

#include <set>
#include <utility>

#include "app/toasts.h"
#include "base/json/reader.h"
#include "store/members.h"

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
    // The dialog hears first, before any toast or change of the store. A 404 counts as done for
    // it, yet the failure toast still follows.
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
    // The service's answer has no member to apply here, so the store is told directly, as of the
    // moment the answer is handled.
    store::remove_member(app.store(), member.guild, member.user.id, AsOf::now());
    app::toast(app, success);
  };
  app::request(app, route, {tell, answered.afterwards});
}

void apply_member(App& app, Snowflake guild, const json::Value& member, AsOf as_of) {
  // An answer without `user` leaves the store as it was; edit_member still shows its success
  // toast.
  if (!member.has("user")) return;
  json::Reader reader = json::lenient(member);
  store::apply_member_update(app.store(), guild, reader, as_of);
}

void take_found_member(App& app, Snowflake guild, const json::Value& member, AsOf as_of) {
  apply_member(app, guild, member, as_of);
  if (const auto user = discord::model::id_from(member["user"]["id"])) note_looked_up(app, guild, *user);
}

bool note_looked_up(App& app, Snowflake guild, Snowflake user) {
  // A set holds each pair once, so `second` is true only for the first call with this guild and
  // user.
  return app.state<LookedUp>().members.emplace(guild, user).second;
}

}
