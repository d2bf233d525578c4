#include "ui/server_settings/delete_server.h"

#include <optional>

#include "app/forms.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "discord/addresses.h"
#include "discord/model/error_code.h"
#include "discord/routes/guild_settings.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/service_labels.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings_frame/window.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings {
namespace {

struct Deletion {
  std::optional<Snowflake> guild;  // none: the dialog is closed
  std::string typed_name{};
  Opening opening{};
};

void tell_refusal(App& app, const app::ApiError& error) {
  const bool needs_code = error.code == error_code::MFA_REQUIRED || text::lower(error.text).contains("two factor");
  const char* const failure =
      needs_code ? "Couldn't delete the server: {e} (Discord wants your two-factor code: delete it on {host})"
                 : "Couldn't delete the server: {e}";
  app::toast_error(
      app, i18n::translate_format(failure, {{"e", format::cause(error.text)}, {"host", discord::addresses::WEB_HOST}}));
}

void deletion_answered(App& app, Snowflake guild, Deletion* deletion, const ApiResult<void>& answer) {
  if (answer && deletion) *deletion = {};
  if (!answer) return tell_refusal(app, answer.error());
  app::toast(app, "Server deleted.");
  if (settings_frame::target(app) == guild) settings_frame::close(app);
}

// Some servers know only the older route.
bool needs_older_route(App& app, Snowflake guild, const ApiResult<void>& answer) {
  constexpr int UNKNOWN = 404, WRONG_METHOD = 405;
  if (answer) return false;
  return answer.error().status == WRONG_METHOD ||
         (answer.error().status == UNKNOWN && store::guild(app.store(), guild));
}

// Not sent as a request of the settings window, since GUILD_DELETE may close the window before the answer arrives.
void delete_server(App& app, Snowflake guild) {
  const auto answered = app::for_form<Deletion>(app, [=](App& app, Deletion* deletion, const ApiResult<void>& answer) {
    deletion_answered(app, guild, deletion, answer);
  });
  app::request(app, routes::delete_guild(guild), [=](App& app, const ApiResult<void>& answer) mutable {
    if (!needs_older_route(app, guild, answer)) return answered(app, answer);
    app::request(app, routes::delete_guild_by_post(guild), answered);
  });
}

void draw_warning(Ui& ui, std::string_view name) {
  const Frame box{.inner = Margin::same(10), .corners = CornerRadii::same(6), .fill = {240, 178, 50, 255}};
  box.show(ui, [&](Ui& ui) {
    ui.set_min_width(ui.available_width());
    label(ui,
          i18n::translate_format("Are you sure you want to delete {name}? This action cannot be undone.",
                                 {{"name", name}}),
          fonts::plain(14), palette::black(255));
  });
}

}

constexpr settings_frame::Page DELETE_SERVER{.title = "Delete Server", .is_allowed = is_owner, .run = [](App& app) {
                                               app.state<Deletion>() = {settings_frame::target(app)};
                                             }};

void draw_delete_server_dialog(App& app, Context& ctx) {
  auto& deletion = app.state<Deletion>();
  if (!deletion.guild) return;
  const Guild* guild = store::guild(app.store(), *deletion.guild);
  if (!guild) return void(deletion = {});

  const auto is_name_typed = [&] { return text::trim(deletion.typed_name) == text::trim(guild->name); };
  const modal::Dialog dialog{.id = "delete_server",
                             .title = i18n::translate_format("Delete '{name}'", {{"name", guild->name}}),
                             .confirm = "Delete Server",
                             .kind = ButtonKind::Danger,
                             .foot = modal::Foot::Strip,
                             .enabled = is_name_typed(),
                             .opening = &deletion.opening,
                             .closes_when_sent = true};
  const auto answer = modal::show(ctx, dialog, [&](Ui& ui) {
    ui.spacing().y = 0;
    draw_warning(ui, guild->name);
    ui.space(16);
    const TextField field{.text = deletion.typed_name,
                          .id = Id::of("delete_server_name"),
                          .label = "ENTER SERVER NAME",
                          .limit = 100,
                          .takes_focus = true};
    const FieldAnswer typed = text_field(ui, field);
    if (typed.submitted) is_name_typed() ? modal::confirm(ui) : typed.response.request_focus();
  });
  if (answer == modal::Dismissed) deletion = {};
  if (answer == modal::Confirmed) app.later([id = guild->id](App& app) { delete_server(app, id); });
}

}
