/*
 * Offers to turn a guild into a Community and, once it is one, shows its settings. The COMMUNITY
 * feature in the loaded guild settings picks the view on every frame: the introduction with its
 * setup dialog, or the overview. Channels, language and switching off go through
 * change_guild_settings as soon as they are chosen or confirmed. The description waits for its own
 * button, so the typed text is kept in Tab between frames, reported as unsaved and dropped when
 * the user leaves.
 */
#include <algorithm>

#include "base/text/characters.h"
#include "discord/model/guild_features.h"
#include "discord/routes/guild_settings.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/locales.h"
#include "ui/server_settings/community/channel_setting.h"
#include "ui/server_settings/community/setup_dialog.h"
#include "ui/server_settings/guild_record.h"
#include "ui/server_settings/headings.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/safety/safety_sections.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings_frame/question.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings {
namespace {

using settings_frame::state, settings_frame::target;

struct Benefit {
  const char *icon, *title, *text;
};
constexpr Benefit BENEFITS[] = {
    {icons::SEARCH, "Grow your community",
     "Apply to be in Server Discovery so more people can find your server directly on Discord."},
    {icons::PEOPLE, "Keep members engaged",
     "Access tools like Server Insights that can better help you moderate and keep your server engaged."},
    {icons::NOTIFICATIONS, "Stay informed",
     "Get direct updates about new features built for communities from Discord."},
};

// An emptied field is an edit too, so "untouched" needs the optional and can't be an empty string.
// The saved text is kept here because has_unsaved_description gets no guild settings.
struct Tab {
  std::optional<std::string> description;  // as typed; none: untouched
  std::string saved_description;           // as last seen
};

// Blanks at either end make no difference: " Soup " over a saved "Soup" is not a change. It
// decides about the buttons below the field as well as the page's unsaved state.
bool has_unsaved_description(App& app) {
  const Tab& tab = state<Tab>(app);
  return tab.description && text::trim(*tab.description) != text::trim(tab.saved_description);
}

void draw_benefit(Ui& ui, const Benefit& benefit) {
  const palette::Palette& colours = palette::current();
  const Frame card{.inner = Margin::same(16), .corners = CornerRadii::same(8), .fill = colours.bg_secondary};
  card.show(ui, [&](Ui& ui) {
    // Makes the cards equally wide, however short their texts are.
    ui.set_min_width(ui.available_width());
    ui.row([&](Ui& ui) {
      // A circle of radius 20 exactly fills this square of 40, and the icon shares its centre.
      const Vec2 center = ui.allocate({40, 40}).rect.center();
      ui.painter().circle(center, 20, colours.accent);
      paint_icon(ui.painter(), center, benefit.icon, 18, palette::WHITE);
      ui.space(8);
      ui.column([&](Ui& ui) {
        label(ui, benefit.title, fonts::bold(16), colours.header_primary);
        ui.space(4);
        description(ui, benefit.text);
      });
    });
  });
  ui.space(8);
}

void draw_introduction(App& app, Ui& ui, const GuildSettings& guild) {
  const palette::Palette& colours = palette::current();
  ui.space(12);
  label(ui, "Are you building a Community?", fonts::bold(24), colours.header_primary);
  ui.space(8);
  label(ui,
        "Convert to a Community Server to access additional administrative tools that help you moderate and grow your "
        "server.",
        fonts::plain(15), colours.text_muted);
  ui.space(20);
  if (button(ui, "Enable Community").clicked()) open_community_setup(app, guild);
  separator(ui);
  description(ui, "Community Servers are larger spaces where people with shared interests can come together.");
  ui.space(16);
  for (const Benefit& benefit : BENEFITS) draw_benefit(ui, benefit);
  ui.space(8);
  description(ui, "Enabling Community does not make your server visible on Server Discovery.");
  // Runs on every frame and not just after the click, because the dialog has to be drawn for as
  // long as it is open.
  draw_community_setup(app, ui.ctx(), guild);
}

void draw_channels(App& app, Ui& ui, const GuildSettings& guild, bool is_free) {
  // Takes a pointer to the member, so both channel fields share one way of drawing and saving.
  const auto draw = [&](std::optional<Snowflake> GuildSettings::* field, const Option& setting) {
    // The select box writes to this copy. The loaded settings are const here and change only by
    // way of change_guild_settings.
    auto channel = guild.*field;
    if (channel_setting(ui, setting, channel, channel_choices(app.store(), target(app), {ChannelType::Text}, channel)))
      change_guild_settings(app, [&](GuildSettings& edited) { edited.*field = channel; });
  };
  draw(&GuildSettings::rules_channel_id,
       {"RULES OR GUIDELINES CHANNEL", "Members see this channel's rules or guidelines.", is_free});
  draw(&GuildSettings::public_updates_channel_id,
       {"COMMUNITY UPDATES CHANNEL", "Discord sends updates for moderators of Community servers here.", is_free});
}

void draw_language(App& app, Ui& ui, const GuildSettings& guild, bool is_free) {
  subsection_title(ui, "Primary Language");
  description(ui, "Server Discovery and Discord's messages to this server use this language.");
  ui.space(8);
  std::vector<Choice<std::string_view>> languages;
  for (const i18n::Locale& locale : i18n::LOCALES) languages.push_back({locale.code, locale.english_name});
  // Views the guild's own string until a choice points it at a code from the table. The comparison
  // below is by text, so choosing the same language again sends nothing.
  std::string_view code = guild.preferred_locale;
  // A locale that isn't in the list appears as its bare code. The box is 320 wide at most: with
  // 280 available it takes 280.
  select_box(ui, Id::of("community_locale"), code, languages,
             {.width = std::min(320.f, ui.available_width()), .placeholder = code, .enabled = is_free});
  if (code != guild.preferred_locale)
    change_guild_settings(app, [&](GuildSettings& edited) { edited.preferred_locale = code; });
}

void save_description(App& app, const GuildSettings& guild, const std::string& text) {
  // The route gets the settings before and after the edit, and they differ in the description
  // alone.
  GuildSettings edited = guild;
  edited.description = text;
  const auto saved = [text](App& app) {
    // Runs when the answer arrives. If "Soup" was sent and the field says "Soup with bread" by
    // then, the texts differ and the newer one stays. If they match, the field goes back to
    // showing the saved text.
    if (auto& typed = state<Tab>(app).description; typed == text) typed.reset();
  };
  send_guild_change(app, routes::change_guild(target(app), guild, edited), SAVING_GUILD_FAILED, saved);
}

void draw_description(App& app, Ui& ui, const GuildSettings& guild, bool is_free) {
  subsection_title(ui, "Server Description");
  description(ui, "How did your server get started? Why should people join? Shown in Server Discovery and invites.");
  ui.space(8);
  Tab& tab = state<Tab>(app);
  std::optional<std::string>& typed = tab.description;
  // Refreshed on every frame, so that typed text is compared with the newest saved one, even if
  // somebody else has changed it.
  tab.saved_description = guild.description;
  // A copy is edited and stored only on a change. An untouched field therefore keeps following the
  // guild.
  std::string shown = typed.value_or(guild.description);
  if (text_field(ui, {.text = shown,
                      .id = Id::of("community_description"),
                      .label = only_heard("Server Description"),
                      .hint = "Tell people what your server is about",
                      .rows = 3,
                      .limit = 120})
          .changed)
    typed = shown;
  // Comes after the field, so a change made in this frame already brings up the buttons.
  if (!has_unsaved_description(app)) return;
  ui.space(8);
  ui.row([&](Ui& ui) {
    // Any guild change under way locks this button, for example one of the language. The field
    // itself stays open for typing.
    if (button(ui, is_free ? "Save Changes" : "Saving…", {.kind = ButtonKind::Confirm, .enabled = is_free}).clicked())
      save_description(app, guild, shown);
    // Dropping the typed text is enough: the next frame shows the saved description.
    if (text_link(ui, "Reset", palette::current().text_normal).clicked()) typed.reset();
  });
}

// DISCOVERABLE has to go as well, since only a Community can be discoverable. Both are cleared in
// one change, and the guild's other features are not touched.
void disable_community(App& app) {
  change_guild_settings(app, [](GuildSettings& edited) {
    set_feature(edited, feature::COMMUNITY, false);
    set_feature(edited, feature::DISCOVERABLE, false);
  });
}

void draw_way_out(App& app, Ui& ui, bool is_free) {
  subsection_title(ui, "Disable Community");
  description(
      ui, "Turns off Community features like Server Insights and Server Discovery. Your channels and settings stay.");
  ui.space(12);
  // The click merely opens the question. disable_community is handed over to run on a yes.
  if (!button(ui, "Disable Community", {.kind = ButtonKind::Danger, .enabled = is_free}).clicked()) return;
  settings_frame::ask(app,
                      {"Disable Community?",
                       "Server Insights, Server Discovery and the other Community features will be turned off. You can "
                       "enable Community again at any time.",
                       "Disable Community"},
                      disable_community);
}

void draw_overview(App& app, Ui& ui, const GuildSettings& guild) {
  // Read once, so that the sections that get it agree within a frame.
  const bool is_free = !is_changing_guild(app);
  description(ui, "Community servers get tools that help moderate the server and keep members informed.");
  ui.space(20);
  draw_channels(app, ui, guild, is_free);
  separator(ui);
  draw_activity_alerts_section(app, ui, guild);
  separator(ui);
  draw_language(app, ui, guild, is_free);
  separator(ui);
  draw_description(app, ui, guild, is_free);
  separator(ui);
  draw_way_out(app, ui, is_free);
}

const char* title(bool is_community) {
  return is_community ? "Community Overview" : "Enable Community";
}

// Takes the features from the store, so the sidebar has its title without loading the guild's
// settings. A guild the store doesn't know gets "Enable Community".
const char* sidebar_title(const store::Store& store, Snowflake id) {
  const Guild* guild = store::guild(store, id);
  return title(guild && has_feature(*guild, feature::COMMUNITY));
}

void draw_community_tab(App& app, Ui& ui) {
  const auto guild = load_guild_settings(app);
  const bool is_community = guild && has_feature(*guild, feature::COMMUNITY);
  // Drawn before the check for loading, so the page has a heading meanwhile. Until the settings
  // arrive it is "Enable Community".
  page_title(ui, title(is_community));
  if (not_loaded(ui, guild)) return;
  if (!is_community) return draw_introduction(app, ui, *guild);
  // The dialog belongs to the introduction, which is no longer drawn from here on. Closing it also
  // covers a guild that somebody else has enabled in the meantime.
  close_community_setup(app);
  draw_overview(app, ui, *guild);
}

// Both texts become empty, so nothing counts as unsaved, and neither a half-typed description nor
// an open dialog greets the next visit.
void leave_community_tab(App& app) {
  state<Tab>(app) = {};
  close_community_setup(app);
}

}

constexpr settings_frame::Page COMMUNITY_TAB{.key = "COMMUNITY",
                                             .title = "Community Settings",
                                             .is_allowed = has_any<MANAGE_GUILD>,
                                             .sidebar_title = sidebar_title,
                                             .draw = draw_community_tab,
                                             .is_unsaved = has_unsaved_description,
                                             .left = leave_community_tab};

}
