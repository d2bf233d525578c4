/*
 * Draws the completion list beside the message box and reports its rectangle and the clicked row.
 * `draw_popup` adds up the height that the contents need, picks the side of the box and caps the
 * height to the room there, then draws the rows in a scroll area. The height is computed before
 * anything is laid out, so `contents_height` and the drawing functions must agree on every size.
 * Selection by pointer goes back to the caller through `popup.selected`, clicks through the
 * answer.
 */
#include "ui/composer/completion/popup.h"

#include <algorithm>
#include <cmath>

#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/names.h"

namespace ui::composer {
namespace {

constexpr float HEADING = 42.7f, LINE = 17, EDGE = 8;
constexpr float LEAST_ABOVE = 80;  // keeps the title bar and the channel's header free
constexpr float LONG_LIST = 400;   // if a list of this height fits above, the list is above, however short it is now

// Rows with an avatar are the tallest. Both the sum in `contents_height` and the drawing take
// their heights from here, so a change stays consistent.
float row_height(const Suggestion& suggestion) {
  return suggestion.user ? 40.f : suggestion.picture.empty() ? 36.f : 31.f;
}

// The first row never starts a group, which also keeps `i - 1` from wrapping at 0.
bool starts_group(const std::vector<Suggestion>& list, size_t i) {
  return i > 0 && list[i].group != list[i - 1].group;
}

// Mirrors `draw_rows`: heading or a plain edge, rows with their separators, and an edge at the
// end. If one changes without the other, the popup gets a gap or scrolls needlessly.
float contents_height(const Popup& popup) {
  float height = popup.heading.empty() ? EDGE : HEADING;
  for (size_t i = 0; i < popup.suggestions.size(); ++i)
    height += row_height(popup.suggestions[i]) + (starts_group(popup.suggestions, i) ? LINE : 0);
  return height + EDGE;
}

void draw_heading(Ui& ui, std::string_view text) {
  if (text.empty()) return ui.space(EDGE);
  const Rect row = ui.allocate({ui.available_width(), HEADING}).rect;
  paint_line(ui, {row.min.x + EDGE, row.center().y}, text, fonts::medium(14), palette::current().text_muted,
             row.width() - 2 * EDGE);
}

void draw_separator(Ui& ui) {
  const Rect row = ui.allocate({ui.available_width(), LINE}).rect;
  // Rounded so that the line, one unit thick, starts on a whole coordinate.
  const float y = std::round(row.min.y + EDGE);
  ui.painter().rect({{row.min.x, y}, {row.max.x, y + 1}}, {}, palette::current().border);
}

// Returns the x at which the name begins.
float paint_picture(Ui& ui, const Rect& row, const Suggestion& suggestion) {
  const float left = row.min.x + EDGE, middle = row.center().y;
  // A user wins over a picture, and a picture over an icon. The offsets are the picture's width
  // plus a gap of 8: 24 + 8 for an avatar, 20 + 8 for a picture, 16 + 8 for an icon.
  if (suggestion.user) {
    paint_avatar(ui, Rect::around({left + 12, middle}, {24, 24}), *suggestion.user);
    return left + 32;
  }
  if (!suggestion.picture.empty()) {
    Image{.uri = suggestion.picture}.paint(ui, Rect::around({left + 10, middle}, {20, 20}));
    return left + 28;
  }
  // An empty icon string means no icon, and the name starts at the edge. The pointer itself must
  // not be null here.
  if (!*suggestion.icon) return left;
  paint_icon(ui.painter(), {left + 8, middle}, suggestion.icon, 16, palette::current().text_muted);
  return left + 24;
}

Response draw_suggestion(Ui& ui, const Suggestion& suggestion, size_t place, bool selected) {
  const palette::Palette& colours = palette::current();
  const float width = ui.available_width(), height = row_height(suggestion);
  const Rect space = ui.allocate({width, height}).rect;
  const Rect row{{space.min.x + EDGE, space.min.y}, {space.max.x - EDGE, space.max.y}};
  const Response response =
      ui.interact(row, Id::of("mention_row", place, std::string_view(suggestion.insertion)), Sense{.click = true});
  // Painted before the picture and the text, which would otherwise be covered.
  if (selected) ui.painter().rect(row, CornerRadii::same(3), colours.bg_selected);

  const float left = paint_picture(ui, row, suggestion), right = row.max.x - EDGE, middle = row.center().y;
  const FontSpec font = fonts::plain(16), note_font = fonts::plain(14);
  const Rect name = paint_line(ui, {left, middle}, suggestion.name, font,
                               suggestion.colour.value_or(colours.text_normal), right - left);
  // The name gets its room first and the note takes the rest. With the right edge at 400 and the
  // name ending at 300, the note has 84; at 24 or less it is dropped.
  const float note_room = right - name.max.x - 16;
  if (!suggestion.note.empty() && note_room > 24) {
    const std::string note = cut_to_width(ui, suggestion.note, note_font, note_room);
    // The width is measured after the cut, so that the shortened note still ends at the right
    // edge.
    paint_line(ui, {right - text_width(ui, note, note_font), middle}, note, note_font, colours.text_muted);
  }
  response.hand().describe(WidgetNode::Button, suggestion.name, suggestion.note);
  return response;
}

void draw_rows(Ui& ui, const Popup& popup, std::optional<size_t>& clicked) {
  // A pointer that merely rests on the list must not take the selection back from the arrow keys.
  const bool pointer_moved = ui.input().pointer.delta != Vec2{};
  draw_heading(ui, popup.heading);
  for (size_t i = 0; i < popup.suggestions.size(); ++i) {
    if (starts_group(popup.suggestions, i)) draw_separator(ui);
    const Response row = draw_suggestion(ui, popup.suggestions[i], i, i == popup.selected);
    if (i == popup.selected) speak_choice(ui.ctx(), row, popup.suggestions[i].name);
    // Scrolling follows the keys alone; if it followed the pointer too, rows would slide away
    // under it. The extra edge keeps a little space above and below the row.
    if (popup.by_keys && i == popup.selected) ui.scroll_to(row.rect.grown(0, EDGE));
    // `selected` writes through to the caller, even though `popup` is const. This row is already
    // painted, so its highlight appears in the next frame.
    if (row.hovered() && pointer_moved) popup.selected = i;
    if (row.clicked()) clicked = i;
  }
  ui.space(EDGE);
}

}

PopupAnswer draw_popup(Context& ctx, const Popup& popup) {
  const float wanted = contents_height(popup);
  // Both are the room left after the gaps; `above` also leaves out the strip at the top of the
  // window.
  const float above = popup.box.min.y - EDGE - LEAST_ABOVE,
              below = ctx.screen_rect().max.y - popup.box.max.y - 2 * EDGE;
  // The test uses `LONG_LIST` and not `wanted`, so the list doesn't jump to the other side as
  // typing shortens it. With 212 above and 534 below it goes below; with 450 above it stays above.
  const bool is_below = above < LONG_LIST && below > above;
  const float height = std::round(std::min(wanted, is_below ? below : above));
  // Above the box, the top depends on the height, so a short list still sits right next to the
  // box.
  const float top = is_below ? popup.box.max.y + EDGE : popup.box.min.y - EDGE - height;
  const Rect rect{{popup.box.min.x + EDGE, top}, {popup.box.max.x - 2 * EDGE, top + height}};
  const Frame frame{.corners = CornerRadii::same(5),
                    .fill = palette::current().bg_floating,
                    .line = {1, {20, 20, 20, 20}},
                    .shadow = {.offset = {0, 12}, .blur = 24, .colour = palette::black(61)}};
  PopupAnswer answer{.rect = rect, .clicked = {}};
  const Area area{.id = Id::of("completion"), .order = Order::Foreground, .pos = rect.min};
  area.show(ctx, [&](Ui& ui) {
    frame.show(ui, [&](Ui& ui) {
      // `contents_height` counts no spacing between rows, so the default spacing has to go.
      ui.spacing() = {};
      ui.set_width(rect.width());
      // Limited to the popup's size: when `wanted` exceeds the room, the rest of the rows is
      // reached by scrolling.
      const ScrollArea room{
          .id = Id::of("completion_rows"), .max_size = rect.size(), .min_scrolled = {0, height}, .animated = false};
      room.show(ui, [&](Ui& ui) { draw_rows(ui, popup, answer.clicked); });
    });
  });
  return answer;
}

}
