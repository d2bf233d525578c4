/*
 * Draws the soundboard page of a server's settings: a table of the guild's sounds, the use of its
 * slots and the boost levels. The sound list comes from the shared loader, and the table is drawn
 * once that list is there. Uploads and edits are handed to the sound dialog, which this page also
 * draws, last of all. A deletion is asked about first and sent from here, and its callback takes
 * the row out of the same loaded list that the table reads.
 */
#include <span>

#include <fmt/format.h>

#include "discord/routes/guild_expressions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_settings/expression/form_widgets.h"
#include "ui/server_settings/expression/slots.h"
#include "ui/server_settings/expression/sound_dialog.h"
#include "ui/server_settings/loaded_lists.h"
#include "ui/server_settings/row_table.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings_frame/paged_list.h"
#include "ui/settings_frame/requests.h"
#include "ui/soundboard/sounds.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/remote_image.h"

namespace ui::server_settings {
namespace {

using settings_frame::target;

constexpr float ROW = 56;

// Left edges of the second and third columns, counted from the row's left edge. A row 600 wide
// puts the volume at 456; one 400 wide puts it at 284 instead of 304, which keeps the last 116
// clear.
struct Columns {
  // In a narrow window the volume makes way for the buttons.
  explicit Columns(float width) : uploader(0.48f * width), volume(std::min(0.76f * width, width - 116)) {}
  float uploader, volume;
};

// The callback looks the list up again when it runs and holds no pointer to it, so a list that has
// been unloaded meanwhile is simply left alone.
void delete_sound(App& app, Snowflake id) {
  settings_frame::send(app, routes::delete_sound(target(app), id), "Couldn't delete the sound: {e}",
                       [id](App& app) { remove_loaded(app, routes::guild_sounds(target(app)), id); });
}

bool round_button(Ui& ui, const SoundboardSound& sound, Vec2 center, float radius, const char* icon,
                  const char* tooltip) {
  const IconLook look{.glyph = radius * 0.8f,
                      .tooltip = tooltip,
                      .name = (sound.name + ": ").append(i18n::translate(tooltip)),
                      .fill = Shades{palette::faint(31), palette::faint(51)},
                      .radius = radius};
  // The tooltip is part of the id because a row has several of these buttons for the same sound.
  const Id id = Id::of(std::string_view(tooltip), sound.id.value);
  return icon_button_at(ui, Rect::around(center, {2 * radius, 2 * radius}), id, icon, look).clicked();
}

// `right` is where the name has to end, counted from the row's left edge. With 280 the name gets
// 234, or 204 when an emoji pushes its start from 46 to 76.
void paint_name(Ui& ui, const TableRow& row, const SoundboardSound& sound, float right) {
  const auto emoji = emoji_image_url(sound.emoji_id, sound.emoji_name, false);
  if (emoji) paint_inside(ui, Rect::around(row.at(57), {22, 22}), *emoji);
  const float left = emoji ? 76 : 46;
  paint_line(ui, row.at(left), sound.name, fonts::bold(15), palette::current().header_primary, right - left);
}

void draw_row(App& app, Ui& ui, const SoundboardSound& sound) {
  const TableRow row = table_row(ui, ROW);
  const Columns at(row.rect.width());
  if (round_button(ui, sound, row.at(18), 16, icons::PLAY, "Play a Preview"))
    soundboard::play_sound(app, sound.id, sound.volume);
  paint_name(ui, row, sound, at.uploader - 8);
  paint_uploader(ui, row.at(at.uploader), sound.user, at.volume - at.uploader - 8);
  paint_cell(ui, row.at(at.volume), fmt::format("{:.0f}%", sound.volume * 100), row.rect.width() - at.volume);
  // Playing is open to whoever sees the row; editing and deleting depend on who uploaded the
  // sound.
  if (!may_manage(app, sound.user)) return;

  if (round_button(ui, sound, row.from_right(54), 14, icons::EDIT, "Edit")) sound_dialog::open(app, sound);
  // Asks about the same route that delete_sound sends, so the button is busy for as long as that
  // request runs.
  const DeleteButton cross{.center = row.from_right(18),
                           .what = sound.name,
                           .is_row_lit = row.is_lit,
                           .is_busy = settings_frame::is_sending(app, routes::delete_sound(target(app), sound.id))};
  // The closure keeps the id and not `sound`, which refers into the loaded list and may be gone
  // when the question is answered.
  if (delete_button(ui, Id::of("delete_sound", sound.id.value), cross))
    ask_to_delete(app, "Delete Sound", sound.name, [id = sound.id](App& app) { delete_sound(app, id); });
}

void draw_table(App& app, Ui& ui, std::span<const SoundboardSound> sounds) {
  if (sounds.empty()) return empty_notice(ui, "No Sounds", "Get the party started by uploading a sound");
  const Columns at(ui.available_width());
  table_header(ui, {{"SOUND", 0}, {"UPLOADED BY", at.uploader}, {"VOLUME", at.volume}});
  // ROW must stay the height that draw_row gives its row, or the rows and the scroll positions
  // drift apart.
  settings_frame::visible_rows(ui, sounds.size(), ROW, [&](Ui& ui, size_t row) { draw_row(app, ui, sounds[row]); });
}

void draw_soundboard_tab(App& app, Ui& ui) {
  page_title(ui, "Soundboard");
  description(ui, "Upload custom sound reactions that anyone in this server can use. Nitro members will be able to "
                  "access these sounds in any server on Discord.");
  ui.space(20);
  if (const auto sounds = settings_frame::load(app, routes::guild_sounds(target(app))); !not_loaded(ui, sounds)) {
    if (draw_slots_header(app, ui, SOUND_SLOTS, sounds->size(), "Upload Sound", sound_dialog::is_uploading(app)))
      sound_dialog::open(app);
    draw_table(app, ui, *sounds);
  }
  // The levels and the dialog stand outside the check above, so they are drawn while the list is
  // loading or has failed too.
  draw_boost_levels(app, ui, SOUND_SLOTS, "+{more} Sound Slots ({total} total)");
  sound_dialog::draw(app, ui.ctx());
}

}

constexpr settings_frame::Page SOUNDBOARD_TAB{.key = "SOUNDBOARD",
                                              .title = "Soundboard",
                                              .is_allowed = may_upload_expressions,
                                              .draw = draw_soundboard_tab,
                                              .left = sound_dialog::close};

}
