#include <span>
#include <utility>

#include "app/file_choice.h"
#include "base/text/strings.h"
#include "media/image_addresses.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_settings/expression/form_widgets.h"
#include "ui/server_settings/expression/slots.h"
#include "ui/server_settings/loaded_lists.h"
#include "ui/server_settings/row_table.h"
#include "ui/server_settings/tabs.h"
#include "ui/server_settings/text_limits.h"
#include "ui/settings_frame/paged_list.h"
#include "ui/settings_frame/question.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings {
namespace {

using i18n::translate_format, settings_frame::state, settings_frame::target;

constexpr float ROW = 56, NAME_LEFT = 72;

constexpr const char* REQUIREMENTS[] = {
    "File type: JPEG, PNG, GIF, WEBP",
    "Recommended file size: 256 KB (TalVerno shrinks bigger still images for you)",
    "Recommended dimensions: 128x128",
    ("Naming: Emoji names must be at least 2 characters long and can only contain alphanumeric characters and "
     "underscores"),
};

struct Section {
  bool is_animated;
  const char *title, *if_empty;
};
constexpr Section SECTIONS[] = {
    {false, "Emoji — {n} slots available", "No emoji yet. Upload one to get started."},
    {true, "Animated Emoji — {n} slots available", "No animated emoji yet."},
};

struct Rename {
  std::optional<Snowflake> emoji{};  // none: no name is being edited
  std::string before{}, typed{};
  bool wants_focus = true;
  uint64_t typed_in = 0;  // the last pass in which its field had the keyboard
};

// Names that were typed for an emoji and refused: the field opens with them again.
struct RefusedNames {
  std::map<Snowflake, std::string> of_emoji;
};

Id rename_field() {
  return Id::of("emoji_rename");
}

Id name_id(Snowflake emoji) {
  return Id::of("emoji_name", emoji.value);
}

template <class Failure>
void send_emoji(App& app, Snowflake guild, const routes::Route<UploadedEmoji>& route, Failure failure) {
  settings_frame::send(app, route, failure, [guild](App& app, const UploadedEmoji& emoji) {
    put_loaded(app, routes::guild_emojis(guild), emoji);
  });
}

void pick_files(App& app) {
  const auto upload = [guild = target(app)](App& app, const app::ChosenPicture& picture) {
    const std::string name = emoji_name_from(picture.file.stem().string());
    send_emoji(app, guild, routes::upload_emoji(guild, name, picture.upload.data_address()),
               "Couldn't upload the emoji: {e}");
  };
  app::choose_pictures(app, "Upload Emoji", {.longest_side = 128, .most_bytes = 256 * 1024}, upload);
}

void delete_emoji(App& app, Snowflake id) {
  settings_frame::send(app, routes::delete_emoji(target(app), id), "Couldn't delete the emoji: {e}",
                       [id](App& app) { remove_loaded(app, routes::guild_emojis(target(app)), id); });
}

void ask_to_delete_emoji(App& app, const GuildEmoji& emoji) {
  const settings_frame::Question question{
      translate_format("Delete :{name}:", {{"name", emoji.name}}),
      translate_format("Are you sure you want to delete :{name}:? Messages that use it will show its name instead.",
                       {{"name", emoji.name}}),
      "Delete"};
  settings_frame::ask(app, question, [id = *emoji.id](App& app) { delete_emoji(app, id); });
}

void finish_rename(App& app) {
  const Rename rename = std::exchange(state<Rename>(app), {});
  if (!rename.emoji || rename.typed == rename.before || !trimmed_length_within(rename.typed, 2, LONGEST_EMOJI_NAME))
    return;
  send_emoji(app, target(app), routes::rename_emoji(target(app), *rename.emoji, rename.typed),
             [rename](App& app, const app::ApiError& error) {
               app::toast_failure(app, "Couldn't rename the emoji: {e}", error);
               state<RefusedNames>(app).of_emoji[*rename.emoji] = rename.typed;
             });
}

// Call it after the rows were drawn, since the field also loses the focus by being scrolled out of sight.
void end_rename_if_left(App& app, Ui& ui) {
  Rename& rename = state<Rename>(app);
  if (!rename.emoji || rename.wants_focus) return;
  const uint64_t pass = ui.ctx().frame_nr();
  const bool has_keyboard = ui.ctx().has_focus(rename_field());
  // If the page wasn't drawn in between, the user hasn't left the field, and the name is kept there.
  if (!has_keyboard && rename.typed_in + 1 < pass) return;
  rename.typed_in = pass;
  if (ui.input().key_pressed(Key::Enter) || ui.input().key_pressed(Key::Escape))
    ui.ctx().request_focus(name_id(*rename.emoji));  // Tab goes on from this row
  if (ui.input().consume(Key::Escape)) rename = {};
  if (rename.emoji && ui.ctx().has_focus(rename_field())) return;
  finish_rename(app);
  ui.ctx().request_redraw();
}

bool fits_emoji_name(char32_t character) {
  return character == '_' || (character < 0x80 && text::is_letter_or_digit(character));
}

void draw_rename_field(Ui& ui, const Rect& rect, Rename& rename) {
  ui.child({.rect = rect}, [&](Ui& ui) {
    const FieldAnswer field = text_field(
        ui, {.text = rename.typed, .id = rename_field(), .label = only_heard("Name"), .limit = LONGEST_EMOJI_NAME});
    if (std::exchange(rename.wants_focus, false)) field.response.request_focus();
    if (field.changed) rename.typed = text::keep(rename.typed, fits_emoji_name);
  });
}

void draw_name(App& app, Ui& ui, const TableRow& row, const GuildEmoji& emoji, bool is_manageable) {
  const Rect column{row.at(NAME_LEFT - 8) - Vec2{0, 18}, row.at(row.rect.width() / 2 - 16) + Vec2{0, 18}};
  if (state<Rename>(app).emoji == emoji.id) return draw_rename_field(ui, column, state<Rename>(app));

  const std::string shown = ":" + emoji.name + ":";
  if (is_manageable) {
    const Response name = ui.interact(column, name_id(*emoji.id), Sense::clicks());
    name.cursor(CursorShape::Text).describe(WidgetNode::Button, shown);
    if (is_lit(name)) ui.painter().rect(column, CornerRadii::same(8), palette::faint(20));
    if (name.clicked()) {
      app.later([emoji](App& app) {
        finish_rename(app);
        const auto refused = state<RefusedNames>(app).of_emoji.extract(*emoji.id);
        state<Rename>(app) = {emoji.id, emoji.name, refused ? refused.mapped() : emoji.name};
      });
    }
  }
  paint_line(ui, row.at(NAME_LEFT), shown, fonts::plain(15), palette::current().text_normal, column.width() - 16);
}

void draw_row(App& app, Ui& ui, const UploadedEmoji& emoji) {
  const TableRow row = table_row(ui, ROW);
  const bool is_manageable = may_manage(app, emoji.user);
  const float half = row.rect.width() / 2;
  paint_inside(ui, Rect::around(row.at(24), {32, 32}), media::custom_emoji_url(*emoji.id, emoji.animated, 64));
  draw_name(app, ui, row, emoji, is_manageable);
  paint_uploader(ui, row.at(half), emoji.user, half - 38);
  if (!is_manageable) return;

  const DeleteButton cross{.center = row.from_right(18),
                           .what = emoji.name,
                           .is_row_lit = row.is_lit,
                           .is_busy = settings_frame::is_sending(app, routes::delete_emoji(target(app), *emoji.id))};
  if (delete_button(ui, Id::of("delete_emoji", emoji.id->value), cross)) ask_to_delete_emoji(app, emoji);
}

void draw_section(App& app, Ui& ui, const Section& section, std::span<const UploadedEmoji> all) {
  std::vector<const UploadedEmoji*> emojis;
  for (const UploadedEmoji& emoji : all)
    if (emoji.animated == section.is_animated) emojis.push_back(&emoji);
  const std::string title = translate_format(section.title, {{"n", free_slots(app, EMOJI_SLOTS, emojis.size())}});
  label(ui, title, fonts::bold(16), palette::current().header_primary);
  ui.space(12);
  if (emojis.empty()) {
    description(ui, section.if_empty);
    return ui.space(28);
  }
  table_header(ui, {{"IMAGE", 0}, {"NAME", NAME_LEFT}, {"UPLOADED BY", ui.available_width() / 2}});
  settings_frame::visible_rows(ui, emojis.size(), ROW, [&](Ui& ui, size_t row) { draw_row(app, ui, *emojis[row]); });
  ui.space(32);
}

void draw_requirements(Ui& ui) {
  field_label(ui, "UPLOAD REQUIREMENTS");
  for (const char* requirement : REQUIREMENTS) {
    ui.painter().text(ui.cursor(), LEFT_TOP, "•", fonts::plain(14), palette::current().text_muted);
    ui.indent(14, [&](Ui& ui) { description(ui, requirement); });
    ui.space(4);
  }
  ui.space(12);
}

bool has_unsaved_name(App& app) {
  const Rename& rename = state<Rename>(app);
  return rename.typed != rename.before;
}

void draw_emoji_tab(App& app, Ui& ui) {
  page_title(ui, "Emoji");
  description(ui, translate_format("Add up to {slots} custom emoji that anyone can use in this server. Animated GIF "
                                   "emoji may be used by members with Discord Nitro.",
                                   {{"slots", all_slots(app, EMOJI_SLOTS)}}));
  ui.space(16);
  draw_requirements(ui);
  const bool is_uploading =
      app::reads_pictures(app) || settings_frame::is_sending(app, routes::upload_emoji(target(app), {}, {}));
  if (button(ui, is_uploading ? "Uploading…" : "Upload Emoji", {.enabled = !is_uploading}).clicked()) pick_files(app);
  separator(ui);

  const auto emojis = settings_frame::load(app, routes::guild_emojis(target(app)));
  if (not_loaded(ui, emojis)) return;
  for (const Section& section : SECTIONS)
    ui.scope(Id::of("emoji_section", section.is_animated), [&](Ui& ui) { draw_section(app, ui, section, *emojis); });
  end_rename_if_left(app, ui);
}

}

constexpr settings_frame::Page EMOJI_TAB{.key = "EMOJI",
                                         .title = "Emoji",
                                         .is_allowed = may_upload_expressions,
                                         .draw = draw_emoji_tab,
                                         .is_unsaved = has_unsaved_name,
                                         .left = [](App& app) { state<Rename>(app) = {}; }};

}
