#include "ui/moderation/requests.h"

#include "app/toasts.h"
#include "base/json/reader.h"
#include "store/members.h"

namespace ui::moderation {

void tell_failure(App& app, const char* what, const base::Error& error) {
  app::toast_error(
      app, i18n::translate_format("Couldn't {what}: {e}", {{"what", i18n::translate(what)}, {"e", error.text}}));
}

void run(App& app, const routes::Route<>& route, const char* what, std::string success) {
  app::request(app, route, [=](App& app, const ApiResult<void>& answer) {
    if (!answer) return tell_failure(app, what, answer.error());
    if (!success.empty()) app::toast(app, success);
  });
}

void edit_member(App& app, discord::model::Snowflake guild, const routes::Route<json::Value>& route, const char* what,
                 std::string success) {
  app::request(app, route, [=](App& app, const ApiResult<json::Value>& answer) {
    if (!answer) return tell_failure(app, what, answer.error());
    apply_member(app, guild, *answer);
    app::toast(app, success);
  });
}

void apply_member(App& app, discord::model::Snowflake guild, const json::Value& member) {
  if (!member.has("user")) return;
  json::Reader reader = json::lenient(member);
  store::apply_member_update(app.store(), guild, reader);
}

}
