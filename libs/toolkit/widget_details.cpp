/*
 * Collects what a screen reader needs beyond the plain list of widgets. Painted texts are turned
 * into label nodes by list_text(), and the add functions attach details to nodes that are already
 * in the output, so a widget must be described first. Details are shared and constant: a change
 * makes a new object and leaves the old one alone. The questions at the end are answered from the
 * records of the pass, not from the output.
 */
#include "toolkit/widget_details.h"

#include <algorithm>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "toolkit/inside.h"

namespace toolkit {

namespace {

// Icons are characters of the private use areas, or U+FFFC for a picture within a text.
bool is_icon(char32_t letter) {
  return letter == U'\uFFFC' || (letter >= 0xE000 && letter < 0xF900) || letter >= 0xF0000;
}

// The first row in sight. Not the whole galley, since that may begin before another text of the same line.
Rect place_in_sight(const drawcore::text::Galley& galley, Vec2 pos, const Rect& clip) {
  for (const drawcore::text::Row& row : galley.rows) {
    const Rect seen = row.rect.moved(pos).intersect(clip);
    // More than half of the row's height must be visible: of a row 20 high, 11 are enough and 10
    // aren't. If no row passes, the empty rect makes list_text() skip the text.
    if (!row.glyphs.empty() && seen.positive() && 2 * seen.height() > row.rect.height()) return seen;
  }
  return Rect::nothing();
}

// The text without icons. Sections with space before them become separate words.
std::string words_of(const drawcore::text::TextJob& job) {
  std::string words;
  for (const drawcore::text::TextSection& section : job.sections) {
    if (section.leading > 0 && !words.empty()) words += ' ';
    words += text::keep(std::string_view(job.text).substr(section.begin, section.end - section.begin),
                        [](char32_t letter) { return !is_icon(letter); });
  }
  return words;
}

}

bool is_control(WidgetNode::Kind kind) {
  constexpr WidgetNode::Kind CONTROLS[] = {WidgetNode::Link,   WidgetNode::Button,   WidgetNode::Checkbox,
                                           WidgetNode::Radio,  WidgetNode::Select,   WidgetNode::Slider,
                                           WidgetNode::Toggle, WidgetNode::TextEdit, WidgetNode::Tab};
  return std::ranges::find(CONTROLS, kind) != std::end(CONTROLS);
}

// If the earlier widget begins at 200 and the later one ends at 192, the gap is 8 and the answer
// is true. They may overlap by 1, but a gap of 48 or more separates them. The later one's middle
// must lie within the height of the earlier one, or they are on different lines.
bool is_placed_backwards(const Rect& earlier, const Rect& later) {
  constexpr float WIDEST_GAP = 48;
  const float gap = earlier.min.x - later.max.x, middle = later.center().y;
  return gap >= -1 && gap < WIDEST_GAP && middle > earlier.min.y && middle < earlier.max.y;
}

void ContextState::list_text(const drawcore::Shape& shape, const Rect& clip, LayerId layer) {
  // All painted texts share this one object, so listing many of them makes no details for each.
  static const auto PAINTED = std::make_shared<const WidgetDetails>(WidgetDetails{.is_painted = true});
  if (const auto* list = std::get_if<drawcore::shape::List>(&shape.what))
    for (const drawcore::Shape& member : *list) list_text(member, clip, layer);
  const auto* text = std::get_if<drawcore::shape::TextSpec>(&shape.what);
  if (!text || !text->galley) return;
  const Rect rect = place_in_sight(*text->galley, text->pos, clip);
  std::string words = rect.positive() ? words_of(*text->galley->job) : std::string();
  // A text of icons and spaces only has nothing to say, and one out of sight has got no words
  // above.
  if (text::trim(words).empty()) return;
  // The current group belongs to one layer. A text on another layer, such as one above it, gets no
  // group.
  const Id in = group_layer == layer ? group : Id{};
  // The id comes from the layer, the group and the words, not the position, so a text that only
  // moves keeps its id. Equal texts in one group share it.
  output.widgets.push_back({
      .id = Id::of("painted", layer.id, in, std::string_view(words)),
      .kind = WidgetNode::Label,
      .label = std::move(words),
      .rect = rect,
      .layer = layer.id,
      .group = in,
      .details = PAINTED,
  });
}

bool has_listener(const Context& ctx) {
  return state_of(ctx).lists_widgets;
}

void set_listener(Context& ctx, bool listens) {
  ContextState& state = state_of(ctx);
  state.lists_widgets = state.lists_texts = listens;
}

void add_details(const Context& ctx, Id id, WidgetDetails details) {
  auto& widgets = state_of(ctx).output.widgets;
  // Searches from the end, where the widget that was described last is, and finds the newest node
  // if an id occurs twice.
  const auto node = std::find_if(widgets.rbegin(), widgets.rend(), [id](const auto& each) { return each.id == id; });
  if (node == widgets.rend()) return;
  // Only the words survive. A range or writing that was there before is lost unless the caller
  // passes it again.
  if (node->details) details.words = node->details->words;
  node->details = std::make_shared<const WidgetDetails>(std::move(details));
}

void add_range(const Context& ctx, Id id, const WidgetDetails::Range& range) {
  if (has_listener(ctx)) add_details(ctx, id, {.range = range});
}

void add_names(const Context& ctx, Id id, CursorRange selection, std::vector<WidgetDetails::ShownName> names) {
  const auto& widgets = state_of(ctx).output.widgets;
  const auto node = std::find_if(widgets.rbegin(), widgets.rend(), [id](const auto& each) { return each.id == id; });
  // Only a text field that was described with its writing can show names. Anything else is left as
  // it is.
  if (node == widgets.rend() || !node->details || !node->details->writing) return;
  // Works on a copy, since add_details() replaces everything but the words, and the rows and the
  // hint must stay.
  WidgetDetails details = *node->details;
  details.writing->selection = selection;
  details.writing->names = std::move(names);
  add_details(ctx, id, std::move(details));
}

Id choice_id(Id layer) {
  return layer.with("choice");
}

std::optional<Sense> sense_of(const Context& ctx, Id id) {
  const WidgetRecord* record = state_of(ctx).now.find(id);
  return record ? std::optional(record->sense) : std::nullopt;
}

std::optional<Rect> place_in_sight(const Context& ctx, Id id) {
  const WidgetRecord* record = state_of(ctx).now.find(id);
  // The rect is empty if the widget is scrolled out of its clip; no value means that it wasn't
  // placed at all.
  return record ? std::optional(record->rect.intersect(record->clip)) : std::nullopt;
}

std::vector<size_t> reading_order(const Context& ctx, size_t nodes) {
  // Counts in nodes of the output, not in widgets, since a widget needn't have a node and a
  // painted text has no record.
  return state_of(ctx).now.reading_order(nodes, &PassPlace::node);
}

bool is_in_reach(const Context& ctx, Id id) {
  ContextState& state = state_of(ctx);
  const WidgetRecord* record = state.now.find(id);
  // A record that only keeps a place isn't found, so such a widget is out of reach too.
  return record && record->enabled && !state.focus.is_below_trap(id);
}

}
