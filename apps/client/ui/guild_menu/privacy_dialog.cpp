#include "app/settings/account_document.h"
#include "store/guilds.h"
#include "ui/guild_menu/dialogs.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/setting_rows.h"

namespace ui::guild_menu {
namespace {

struct PrivacySettings {
  std::optional<Snowflake> guild;
};

// A switch of the privacy dialog. It is on unless the account's `list` names the server.
struct Allowance {
  const char *title, *description, *list;
};

constexpr Allowance ALLOWANCES[] = {
    {"Direct Messages", "Allow DMs from other members in this server", "restricted_guilds"},
    {"Share my activity",
     "Share activity information from games and connected apps I use, including when and how I engage.",
     "activity_restricted_guild_ids"},
    {"Activity joining", "Allow users to join your activity in this server.", "activity_joining_restricted_guild_ids"}};

void draw_body(App& app, Ui& ui, Snowflake guild) {
  // A list is saved whole, so none may be changed before it is known.
  if (not_loaded(ui, app::load_account_document(app))) return;
  ui.spacing().y = 10;
  for (const Allowance& allowance : ALLOWANCES) {
    bool on = !app::is_in_list_setting(app, allowance.list, guild);
    if (toggle_row(ui, allowance.title, on, allowance.description))
      app.later([=](App& app) { app::set_in_list_setting(app, allowance.list, guild, !on); });
  }
  description(ui, "Learn about enhanced safety measures in Community Servers here.");
}

}

void open_privacy_settings(App& app, Snowflake guild) {
  app.state<PrivacySettings>().guild = guild;
  app::renew_account_document(app);
}

void draw_privacy_settings(App& app, Context& ctx) {
  auto& shown = app.state<PrivacySettings>().guild;
  const Guild* guild = shown ? store::guild(app.store(), *shown) : nullptr;
  if (!guild) return shown.reset();
  const modal::Dialog look{.id = "server_privacy",
                           .title = i18n::translate_format("Privacy Settings—{name}", {{"name", guild->name}}),
                           .width = 488,
                           .has_close_button = true,
                           .cancel = "Done",
                           .dim = modal::LIGHT_DIM};
  if (modal::show(ctx, look, [&](Ui& ui) { draw_body(app, ui, guild->id); }) != modal::Open) shown.reset();
}

}
