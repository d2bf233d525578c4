/*
 * Fits the general settings frame to guilds: WINDOW names the shape, the pages, the test for an
 * existing target and the heading. Listing the tabs and opening them both pass this one WINDOW, so
 * they work from the same set of pages.
 */
#include "ui/server_settings/window.h"

#include "base/text/characters.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings_frame/window.h"
#include "ui/widgets/label.h"

namespace ui::server_settings {
namespace {

bool has_guild(const store::Store& store, Snowflake guild) {
  return store::guild(store, guild);
}

void draw_guild_name(App& app, Ui& ui) {
  const auto* guild = store::guild(app.store(), settings_frame::target(app));
  // A guild missing from the store gets no heading and no empty space either.
  if (!guild) return;
  ui.space(6);
  ui.indent(10, [&](Ui& ui) { label(ui, text::upper(guild->name), fonts::bold(12), palette::current().text_normal); });
  ui.space(6);
}

constexpr settings_frame::Window WINDOW{
    .shape = settings_frame::Shape::Sheet, .entries = tabs, .has_target = has_guild, .draw_head = draw_guild_name};

}

// Keeps the order of allowed_pages, which the sidebar's order test relies on.
std::vector<wishes::SettingsTab> available_tabs(App& app, Snowflake guild) {
  std::vector<wishes::SettingsTab> available;
  for (const auto* tab : settings_frame::allowed_pages(app, WINDOW, guild)) available.push_back({tab->key, tab->title});
  return available;
}

void open_server_settings(App& app, Snowflake guild, std::string_view tab_key) {
  settings_frame::open(app, WINDOW, guild, tab_key);
}

}
