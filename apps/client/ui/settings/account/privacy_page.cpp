#include <array>

#include <fmt/ranges.h>

#include "app/people/shared_activities.h"
#include "app/toasts.h"
#include "discord/routes/own_account.h"
#include "local/prefs/privacy.h"
#include "services/registry.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/settings/pages.h"
#include "ui/settings/rows.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"

namespace ui::settings {
namespace {

struct DataCategory {
  const char *label, *backend;
};
constexpr DataCategory DATA_CATEGORIES[] = {
    {"Account", "Accounts"},  {"Your Activity", "Analytics"}, {"Activities", "Activities"},   {"Ads", "Ads"},
    {"Messages", "Messages"}, {"Servers", "Servers"},         {"Support Tickets", "Zendesk"},
};

struct DataRequest {
  bool is_open = false;
  std::array<bool, std::size(DATA_CATEGORIES)> is_wanted{true, true, true, true, true, true, true};
};

void draw_activity(App& app, Ui& ui) {
  account_row(app, ui, "Share my activity", "show_current_game", "Others see the music and the programs that you use.");
  if (const auto labels = app::rich_presence_labels(app); !labels.empty()) {
    description(
        ui, i18n::translate_format("Rich Presence now: {names}", {{"names", fmt::to_string(fmt::join(labels, ", "))}}));
    ui.space(16);
  }
  const char* hint = registry::base_url()
                         ? "Other people who use TalVerno see a badge on your profile."
                         : "Other people who use TalVerno see a badge on your profile. Badges are off in this build.";
  preference_row(app, ui, "Show that I use TalVerno", app.state<prefs::Privacy>().share_talverno, hint);
}

void draw_streamer_mode(App& app, Ui& ui) {
  auto& mode = app.state<prefs::StreamerMode>();
  preference_row(app, ui, "Enable Streamer Mode", mode.streamer_mode, "Use this while others can see your screen.");
  preference_row(app, ui, "Hide personal information", mode.streamer_hide_personal,
                 "Your email, connected accounts and notes.", mode.streamer_mode);
  preference_row(app, ui, "Hide invite links", mode.streamer_hide_invites, {}, mode.streamer_mode);
  preference_row(app, ui, "Disable sounds", mode.streamer_no_sounds, {}, mode.streamer_mode);
  preference_row(app, ui, "Disable notifications", mode.streamer_no_notifications, {}, mode.streamer_mode);
}

void data_request_body(App& app, Ui& ui, DataRequest& request) {
  label(ui, "Submit Data Request", fonts::medium(16), palette::current().header_primary);
  ui.space(4);
  description(ui, "Select the data that you'd like to be included in your data package. Some selections, like "
                  "Messages, may delay the delivery of your package and it may take up to 30 days to collect your "
                  "data. Discord emails you at your account's address when the package is ready.");
  std::vector<std::string> backends;
  for (size_t i = 0; i < std::size(DATA_CATEGORIES); ++i) {
    ui.space(8);
    check_box(ui, request.is_wanted[i], DATA_CATEGORIES[i].label);
    if (request.is_wanted[i]) backends.emplace_back(DATA_CATEGORIES[i].backend);
  }
  ui.space(10);
  const auto route = routes::request_own_data(backends);
  if (!button(ui, "Request My Data", {.enabled = !backends.empty(), .busy = settings_frame::is_sending(app, route)})
           .clicked())
    return;
  settings_frame::send(app, route, "Couldn't request your data: {e}", [](App& app) {
    app.state<DataRequest>().is_open = false;
    app::toast(app, "Data requested. Discord will email you when it's ready.");
  });
}

void draw_data(App& app, Ui& ui) {
  auto& request = app.state<DataRequest>();
  setting_row(
      ui, "Request my data",
      "If you need a copy of your personal data from your account's entire history, you can get it here.", [&](Ui& ui) {
        if (button(ui, request.is_open ? "Never mind" : "Request Data", {.kind = ButtonKind::Neutral}).clicked())
          request.is_open = !request.is_open;
      });
  if (request.is_open) card(ui, [&](Ui& ui) { data_request_body(app, ui, request); });
}

constexpr settings_frame::Section SECTIONS[] = {
    {"Your Data", draw_data, {"Request my data"}},
    {"Activity Privacy", draw_activity, {"Share my activity", "Show that I use TalVerno"}},
    {"Streamer Mode",
     draw_streamer_mode,
     {"Enable Streamer Mode", "Hide personal information", "Hide invite links", "Disable sounds",
      "Disable notifications"}},
};

}

constexpr settings_frame::Page PRIVACY_PAGE{
    .key = "PRIVACY", .title = "Data & Privacy", .icon = icons::SHIELD, .sections = SECTIONS};

}
