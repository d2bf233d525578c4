/*
 * Edits a server's icon, name and description in a draft that the settings frame saves and merges.
 * A chosen picture takes a detour: the file dialog's callback leaves it in the page's state, and
 * the next frame moves it into the draft as a data address. The same state keeps a preview, which
 * stands in for the service's copy once the icon is saved. The header is laid out anew by the room
 * there is.
 */
#include "base/text/encodings.h"
#include "media/image_addresses.h"
#include "media/picture_preview.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_settings/guild_record.h"
#include "ui/server_settings/picture_choice.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings_frame/draft.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings {
namespace {

using settings_frame::state, settings_frame::target;

constexpr float ICON = 100;

// Kept in the page's state because it has to outlast single frames and the dialog's callback can't
// reach the draft.
struct ChosenIcon {
  std::string data_address;  // from the file dialog; the next frame puts it into the draft
  std::optional<media::PicturePreview> preview;
  std::string replaced, uploaded;  // the icon before, and the service's name for the chosen one
};

void choose_icon(App& app) {
  constexpr PictureLimits LIMITS{.longest_side = 1024, .most_bytes = 8 << 20};
  choose_picture(app, "Choose a server icon", LIMITS, [](App& app, media::ImageUpload icon) {
    // The address is built first, since the next line moves the bytes out of `icon`.
    state<ChosenIcon>(app).data_address = icon.data_address();
    state<ChosenIcon>(app).preview.emplace(app.ctx(), std::move(icon.bytes));
  });
}

// The chosen picture is still shown after the icon is saved, since the service's copy would have to be loaded first.
std::string icon_address(App& app, const std::string& icon) {
  auto& [chosen, preview, replaced, uploaded] = state<ChosenIcon>(app);
  if (icon.starts_with("data:")) {
    // This choice isn't saved yet, so a name remembered from an earlier upload no longer belongs
    // to the preview.
    uploaded.clear();
    // After a refused save, the chosen icon is back even if the window was opened again.
    if (!preview) preview.emplace(app.ctx(), text::from_base64(icon.substr(icon.find(',') + 1)).value_or(""));
    return preview->address();
  }
  // After a save the draft holds a new name instead of the data address. The first one that
  // differs from the replaced icon is taken as the preview's: with "a" replaced and "b" now in the
  // draft, `uploaded` becomes "b". If "a" comes back, it isn't mistaken for the chosen picture.
  if (preview && uploaded.empty() && icon != replaced) uploaded = icon;
  // An empty icon means it was removed, so the preview must not be shown for it.
  if (preview && !icon.empty() && icon == uploaded) return preview->address();
  return media::guild_icon_url({.id = target(app), .icon = icon}, 256);
}

void draw_icon(App& app, Ui& ui, const GuildSettings& edited) {
  const Response icon = ui.allocate({ICON, ICON}, Sense::clicks());
  if (!edited.icon.empty() || !is_lit(icon))  // otherwise the initials would show through the words
    paint_server_icon(ui, icon.rect, icon_address(app, edited.icon), edited.name, IconShape::Round);
  if (is_lit(icon)) paint_change_prompt(ui, icon.rect, "CHANGE\nICON", 11);
  if (icon.hand().describe(WidgetNode::Button, i18n::translate("Choose a server icon")).clicked())
    app.later(choose_icon);
}

void draw_icon_actions(App& app, Ui& ui, std::string& icon) {
  const Colour muted = palette::current().text_muted;
  ui.set_width(std::min(180.f, ui.available_width()));
  label(ui, "We recommend an image of at least 512x512 for the server.", fonts::plain(13), muted);
  ui.space(10);
  if (button(ui, "Upload Image", {.kind = ButtonKind::Neutral}).clicked()) app.later(choose_icon);
  if (icon.empty()) return;
  ui.space(2);
  // This empties the draft alone; the server keeps its icon until the save, which sends null.
  if (text_link(ui, "Remove", muted).clicked()) icon.clear();
}

void draw_name(Ui& ui, std::string& name) {
  text_field(ui, {.text = name, .id = Id::of("server_name"), .label = "SERVER NAME", .limit = 100});
}

// Wide windows get icon, actions and name in one row. With less than 480 the name goes below, and
// if even the upload button doesn't fit beside the icon, the actions go below too.
void draw_header(App& app, Ui& ui, GuildSettings& edited) {
  constexpr float GAP = 12;
  const bool has_room_for_name = ui.available_width() >= 480;
  const bool has_room_for_actions = ui.available_width() >= ICON + GAP + button_width(ui, "Upload Image");
  ui.with_layout({Direction::LeftToRight}, [&](Ui& ui) {
    // Without this, default spacing would be added to the widths that were summed up for
    // `has_room_for_actions`.
    ui.spacing() = {};
    draw_icon(app, ui, edited);
    ui.space(GAP);
    if (has_room_for_actions) ui.column([&](Ui& ui) { draw_icon_actions(app, ui, edited.icon); });
    // This leaves only the row; the name is drawn after it.
    if (!has_room_for_name) return;
    ui.space(20);
    ui.column([&](Ui& ui) { draw_name(ui, edited.name); });
  });
  if (has_room_for_name) return;
  if (!has_room_for_actions) {
    ui.space(GAP);
    ui.column([&](Ui& ui) { draw_icon_actions(app, ui, edited.icon); });
  }
  ui.space(20);
  draw_name(ui, edited.name);
}

void draw_profile_tab(App& app, Ui& ui) {
  page_title(ui, "Server Profile");
  const auto saved = load_guild_settings(app);
  if (not_loaded(ui, saved)) return;
  GuildSettings& edited = settings_frame::draft(app, *saved, save_guild_settings, merge_guild_settings);
  if (ChosenIcon& chosen = state<ChosenIcon>(app); !chosen.data_address.empty()) {
    // This is the saved icon, not the draft's, which may already hold an earlier choice as a data
    // address.
    chosen.replaced = saved->icon;
    // The exchange empties the address, so it is applied once. Otherwise each frame would put the
    // picture back after "Remove".
    edited.icon = std::exchange(chosen.data_address, {});
  }

  draw_header(app, ui, edited);
  separator(ui);
  field_label(ui, "SERVER DESCRIPTION");
  description(ui, "How did your server get started? Why should people join? Shown in server invites and, for Community "
                  "servers, in Server Discovery.");
  ui.space(8);
  text_field(ui, {.text = edited.description,
                  .id = Id::of("server_description"),
                  .label = only_heard("SERVER DESCRIPTION"),
                  .hint = "Tell people what your server is about",
                  .rows = 3,
                  .limit = 120});
}

}

constexpr settings_frame::Page PROFILE_TAB{
    .key = "PROFILE", .title = "Server Profile", .is_allowed = has_any<MANAGE_GUILD>, .draw = draw_profile_tab};

}
