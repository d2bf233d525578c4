#include "ui/profile/profile_body.h"

#include "local/prefs/privacy.h"
#include "style/fonts.h"
#include "text/format/service_labels.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/header/action_row.h"
#include "ui/profile/header/mutuals_row.h"
#include "ui/profile/header/name_header.h"
#include "ui/profile/sections/body_sections.h"
#include "ui/profile/sections/command_chips.h"
#include "ui/profile/sections/dates_and_roles.h"
#include "ui/profile/sections/games_card.h"
#include "ui/profile/sections/note.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/shades.h"

namespace ui::profile {
namespace {

bool opens_full_profile(const ShownPerson& shown) {
  return shown.surface == Surface::Popout || shown.surface == Surface::Conversation;
}

// The note button behind the name, shown while the card is hovered. Its tooltip is the note.
void draw_note_button(App& app, Ui& ui, const ShownPerson& shown, const Rect& row, float x) {
  constexpr float BOX = 24;
  const auto& streaming = app.state<prefs::StreamerMode>();
  const bool is_hidden = streaming.streamer_mode && streaming.streamer_hide_personal;
  if (shown.is_me || shown.is_app() || is_hidden) return;
  const std::string note = note_about(app, shown.id());  // requested before the pointer gets there
  if (x + BOX > row.max.x || !ui.pointer_over(ui.clip_rect())) return;

  const Rect box = Rect::from_size({x, row.center().y - BOX / 2}, {BOX, BOX});
  const Caption name = "Add Note (only visible to you)";
  const IconLook look{.glyph = 16,
                      .tooltip = note.empty() ? name : Caption(note),
                      .name = name,
                      .fill = NO_FILL,
                      .ink = Shades{shown.colours.interactive_normal, shown.colours.header_primary}};
  const Id id = Id::of("profile_add_note", shown.id(), shown.surface);
  if (icon_button_at(ui, box, id, note.empty() ? icons::ADD_NOTE : icons::DOCUMENT, look).clicked())
    app.later([user = shown.user, guild = shown.guild](App& app) {
      open_full_profile(app, user, guild);
      write_note(app, user.id);
    });
}

void draw_name(App& app, Ui& ui, const ShownPerson& shown) {
  const bool is_full = shown.surface == Surface::Full, is_link = opens_full_profile(shown);
  const float height = is_full ? 32 : is_link ? 24 : 22;
  const Rect row = ui.allocate({ui.available_width(), height}).rect;
  const Vec2 at{row.min.x, row.center().y - (is_link ? 1 : 0)};
  const float tag_room = shown.is_app() ? 4 + bot_tag_width(ui.painter(), shown.user) : 0;
  const Rect name = paint_person_name(ui, at, shown.name(), fonts::bold(is_full ? 24 : 20), shown.user,
                                      shown.colours.header_primary, row.width() - tag_room);
  if (is_link) {
    const Response link = ui.interact(name, Id::of("profile_name", shown.id(), shown.surface), Sense::clicks());
    link.hand().describe(WidgetNode::Link, shown.name());
    const float line = name.max.y - 2;
    if (is_lit(link))
      ui.painter().segment({name.min.x, line}, {name.max.x, line}, {1.5f, shown.colours.header_primary});
    if (link.clicked())
      app.later([user = shown.user, guild = shown.guild](App& app) { open_full_profile(app, user, guild); });
  }
  float x = name.max.x + 4;
  if (shown.surface != Surface::Own)
    if (const float right = paint_bot_tag(ui, {x, row.center().y}, shown.user); right > x) x = right + 4;
  if (is_link) draw_note_button(app, ui, shown, row, x);
}

void draw_waiting(Ui& ui, const ShownPerson& shown) {
  if (shown.error) {
    ui.label(Text(i18n::translate_format("Couldn't load the full profile: {error}",
                                         {{"error", format::cause(shown.error->text)}}))
                 .font(fonts::plain(12))
                 .colour(shown.colours.text_muted));
    return;
  }
  if (shown.profile) return;
  ui.space(12);
  for (const float share : {0.62f, 0.9f, 0.74f}) {
    const Rect bar = ui.allocate({ui.available_width() * share, 12}).rect;
    ui.painter().rect(bar, CornerRadii::same(6), palette::faint(26));
    ui.space(8);
  }
}

}

void draw_body(App& app, Ui& ui, const ShownPerson& shown) {
  draw_name(app, ui, shown);
  draw_name_header(app, ui, shown);
  draw_waiting(ui, shown);
  if (shown.surface == Surface::Full && !shown.is_me) {
    ui.space(24);
    draw_action_row(app, ui, shown);
  }
  draw_mutuals(app, ui, shown);
  draw_add_app(ui, shown);
  draw_bio(app, ui, shown);
  draw_command_chips(app, ui, shown);
  draw_account_age(ui, shown);
  draw_game_collection(app, ui, shown);
  draw_current_activity(app, ui, shown);
  draw_member_dates(app, ui, shown);
  draw_roles(app, ui, shown);
}

void section_heading(Ui& ui, const palette::Palette& colours, const Caption& caption) {
  const Rect row = ui.allocate({ui.available_width(), 16}).rect;
  ui.painter().text({row.min.x, row.center().y}, LEFT_CENTER, caption.shown(), fonts::medium(12), quiet_text(colours));
}

void info_line(Ui& ui, const palette::Palette& colours, std::string_view text) {
  const Rect row = ui.allocate({ui.available_width(), 18}).rect;
  ui.painter().text({row.min.x, row.center().y}, LEFT_CENTER, text, fonts::plain(14), colours.text_normal);
}

Colour chip_line(const ShownPerson& shown) {
  if (!shown.theme) return palette::current().border;
  return shown.theme->dark ? Colour{20, 20, 20, 20} : palette::black(31);
}

}
