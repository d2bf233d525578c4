#include <fmt/format.h>

#include "app/pages.h"
#include "discord/routes/own_account.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/settings/connections/section.h"
#include "ui/settings/pages.h"
#include "ui/settings/rows.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"

namespace ui::settings {
namespace {

struct Scope {
  std::string_view name;
  const char* description;
};
constexpr Scope SCOPES[] = {
    {"identify", "Access your username, avatar and banner"},
    {"email", "Access your email address"},
    {"connections", "Access your connected accounts"},
    {"guilds", "Know what servers you're in"},
    {"guilds.join", "Join servers for you"},
    {"guilds.members.read", "Read your nickname, avatar and roles in your servers"},
    {"gdm.join", "Join group DMs for you"},
    {"relationships.read", "Know who your friends are"},
    {"messages.read", "Read all your messages"},
    {"activities.read", "Read your activity"},
    {"activities.write", "Update your activity"},
    {"applications.commands", "Create commands"},
    {"role_connections.write", "Update your connection for this app"},
    {"rpc", "Control the client on this computer"},
    {"voice", "Connect to voice for you"},
};

// The first click on "Deauthorise" only asks.
struct PendingConfirmation {
  std::optional<Snowflake> token;
};

std::string_view scope_description(std::string_view name) {
  const Scope* scope = std::ranges::find(SCOPES, name, &Scope::name);
  return scope == std::end(SCOPES) ? name : i18n::translate(scope->description);
}

void deauthorise_control(App& app, Ui& ui, Snowflake id) {
  auto& pending = settings_frame::state<PendingConfirmation>(app).token;
  const auto revoke = routes::revoke_authorisation(id);
  const ButtonLook look{.kind = ButtonKind::Neutral,
                        .busy = settings_frame::is_sending(app, revoke),
                        .ink = palette::current().danger_text};
  const Response deauthorise = button(ui, pending == id ? "Click again to confirm" : "Deauthorise", look);
  if (pending == id || deauthorise.clicked()) deauthorise.must_be_seen();
  if (!deauthorise.clicked()) return;
  if (pending != id) return void(pending = id);
  pending.reset();
  settings_frame::send(app, revoke, "Couldn't deauthorise that app: {e}", [id](App& app) {
    if (auto* tokens = app::find_loaded(app, routes::authorisations()))
      std::erase_if(*tokens, [&](const Authorisation& token) { return token.id == id; });
  });
}

void authorised_app_card(App& app, Ui& ui, const Authorisation& token) {
  const auto& colours = palette::current();
  const auto& [name, about] = token.application;
  setting_row(ui, name.empty() ? Caption("Unknown app") : name, about,
              [&](Ui& ui) { deauthorise_control(app, ui, token.id); });
  const size_t count = token.scopes.size();
  if (count == 0) return;
  ui.spacing().y = 4;
  label(ui, i18n::translate_format(count == 1 ? "{n} Permission enabled" : "{n} Permissions enabled", {{"n", count}}),
        fonts::plain(12), colours.text_muted);
  for (const std::string& scope : token.scopes)
    label(ui, fmt::format("•  {}", scope_description(scope)), fonts::plain(14), colours.text_normal);
}

void draw_connections(App& app, Ui& ui) {
  connections::draw_section(app, ui);
  ui.space(24);
  account_row(app, ui, "Detect accounts on this computer", "detect_platform_accounts");
}

void draw_authorised_apps(App& app, Ui& ui) {
  const auto tokens = settings_frame::load(app, routes::authorisations());
  if (not_loaded(ui, tokens, {.failure = "Couldn't load your authorised apps: {e}"})) return;
  if (tokens->empty()) description(ui, "No apps are authorised.");
  for (const Authorisation& token : *tokens) card(ui, [&](Ui& ui) { authorised_app_card(app, ui, token); });
}

constexpr settings_frame::Section SECTIONS[] = {
    {"Connections",
     draw_connections,
     {"Display on profile", "Display details on profile", "Detect accounts on this computer"}},
    {"Authorised Apps", draw_authorised_apps}};

}

constexpr settings_frame::Page CONNECTED_APPS_PAGE{
    .key = "CONNECTED_APPS", .title = "Connected Apps", .icon = icons::LINK, .sections = SECTIONS};

}
