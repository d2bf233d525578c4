#include "ui/moderation/requests.h"

#include <fmt/format.h>

#include "app/toasts.h"
#include "store/members.h"

namespace ui::moderation {

std::string member_path(const Member& member) {
  return fmt::format("/guilds/{}/members/{}", to_string(member.guild), to_string(member.user.id));
}

void tell_failure(App& app, const char* what, const base::Error& error) {
  app::toast_error(
      app, i18n::translate_format("Couldn't {what}: {e}", {{"what", i18n::translate(what)}, {"e", error.text}}));
}

void run(App& app, app::Request request, const char* what, std::function<void(App&, const json::Value&)> done) {
  app::request(app, std::move(request), [what, done = std::move(done)](App& app, const app::Answer& answer) {
    if (!answer) return tell_failure(app, what, answer.error());
    if (done) done(app, *answer);
  });
}

void apply_member(App& app, discord::model::Snowflake guild, const json::Value& member) {
  if (!member.has("user")) return;
  json::Reader reader(member);
  store::apply_member_update(app.store(), guild, reader);
}

}
