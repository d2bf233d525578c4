#include <algorithm>
#include <cmath>
#include <utility>

#include "toolkit/laid_out_text.h"
#include "toolkit/movement.h"
#include "toolkit/region.h"
#include "toolkit/text_editor.h"
#include "toolkit/text_gaps.h"
#include "toolkit/widget_details.h"
#include "toolkit/widgets.h"

namespace toolkit {

namespace {

constexpr float ENDLESS = std::numeric_limits<float>::infinity();
constexpr double BLINK = 0.5, BLINKS_FOR = 10;
constexpr float CARET_WIDTH = 1.5f;
constexpr double SECONDS_BETWEEN_PRESSES = 0.4;  // between presses that select a word, then a paragraph
constexpr float POINTS_BETWEEN_PRESSES = 5;
constexpr size_t LONGEST_TOLD = 10'000;  // a longer text's rows aren't reported to screen readers

// What a field remembers besides its selection, which screens may read and write.
struct FieldMemory {
  std::string text;  // at the end of the last pass; if it differs now, the screen has changed it
  CursorRange selection;
  TextHistory history;
  LaidOutText::Sizes pieces;
  float scrolled = 0;                    // sideways, in one line
  bool at_row_end = false;               // where a line wraps, the cursor has two possible places
  std::optional<float> up_down_x;        // the column that Up and Down keep to
  double active_at = 0;                  // the last use; the cursor doesn't blink for a moment then
  std::optional<CursorRange> composing;  // text of an input method that isn't final yet
  CursorRange chosen;                    // the part of it that is being converted

  int presses = 0;  // 2 selects by words, 3 by paragraphs
  double pressed_at = -1;
  Vec2 pressed_pos;
  CursorRange pressed_unit;
};

std::string dots(size_t count) {
  std::string hidden;
  for (; count > 0; --count) hidden += "•";
  return hidden;
}

class Field {
 public:
  Field(Ui& ui, const TextEdit& edit, Id id)
      : edit_(edit),
        ui_(ui),
        region_(ui.region()),
        state_(region_.state),
        id_(id),
        memory_(state_.store.get_or_insert<FieldMemory>(id)),
        outer_width_(std::isfinite(edit.width) ? edit.width : std::max(0.f, ui.available_width())),
        inner_width_(std::max(1.f, outer_width_ - edit.margin.left - edit.margin.right)),
        editor_{.text = edit.text,
                .selection = selection_,
                .history = memory_.history,
                .time = state_.input.time,
                .limit = edit.char_limit,
                .one_line = !edit.multiline,
                .hides_words = edit.password,
                .tokens = &edit.tokens} {}

  TextEdit::Output show();

 private:
  void take_over_changes();
  void take_arrivals();
  void read_keys();
  void paste(const event::Paste&);
  void note_changes(CursorRange selected_before);
  void press_key(const event::KeyPress&);
  void compose(const event::ImePreedit&);
  void settle(const std::string& text);
  void keep_composed(const std::string& text);
  void copy(bool cut);
  void move_cursor(size_t to, bool selecting, bool at_row_end = false);
  void move_sideways(bool to_right, bool word, bool selecting);
  void move_by_row(bool down, bool selecting);
  void leave_tokens(const CursorRange& from);
  void take_pointer(const Response&, Vec2 origin);
  CursorRange unit_at(size_t character) const;

  LaidOutText& layout();
  GalleyRef lay_out(std::string_view) const;
  Vec2 place_text(const Rect& inner);
  void paint_hint(const Rect& inner) const;
  void paint_text(Painter, Vec2 origin);
  void paint_cursor(Painter, Vec2 origin, const Response&);
  Colour text_colour() const;
  void tell_writing(Vec2 origin);

  const TextEdit& edit_;
  Ui& ui_;
  Region& region_;
  ContextState& state_;
  Id id_;
  FieldMemory& memory_;
  float outer_width_, inner_width_;
  CursorRange selection_;
  TextEditor editor_;
  std::string shown_;  // what is shown instead of a password
  std::optional<LaidOutText> layout_;
  TextGaps* waiting_ = nullptr;  // if the field waits for something pasted
  bool changed_ = false, moved_ = false;
};

Colour Field::text_colour() const {
  const Visuals& visuals = region_.style->visuals;
  return edit_.colour.value_or(visuals.override_text.value_or(visuals.inactive.foreground.colour));
}

GalleyRef Field::lay_out(std::string_view text) const {
  const float wrap = edit_.multiline ? inner_width_ : ENDLESS;
  if (edit_.layout) return edit_.layout(ui_, text, wrap);
  TextJob job = TextJob::single(std::string(text), edit_.font, drawcore::PLACEHOLDER_COLOUR, wrap);
  job.break_on_newline = edit_.multiline;
  job.fills_rows = true;
  return region_.painter.layout(std::move(job));
}

LaidOutText& Field::layout() {
  if (layout_) return *layout_;
  if (edit_.password) shown_ = dots(character_of(edit_.text, edit_.text.size()));
  const Vec2 letter{edit_.font.size * 0.55f, state_.context->row_height(edit_.font)};
  layout_.emplace(
      edit_.password ? std::string_view(shown_) : edit_.text, !edit_.multiline, letter, inner_width_,
      [this](std::string_view text) { return lay_out(text); }, memory_.pieces);
  return *layout_;
}

// The screen may have changed the text, the selection or both since the last pass.
void Field::take_over_changes() {
  std::string& old = memory_.text;
  const std::string& now = edit_.text;
  if (old != now) {
    keep_composed(old);
    // An empty text before or after means that it was sent, or belongs to another page. A field that wasn't drawn
    // belongs to another form. All other changes by the screen can be undone.
    if (now.empty() || old.empty() || !state_.before.has(id_)) {
      memory_.history.clear();
    } else {
      const auto front = size_t(std::ranges::mismatch(old, now).in1 - old.begin());
      size_t back = 0;
      while (back < std::min(old.size(), now.size()) - front &&
             old[old.size() - 1 - back] == now[now.size() - 1 - back])
        ++back;
      const size_t end = character_of(now, now.size() - back);
      memory_.history.record({.at = front,
                              .removed = old.substr(front, old.size() - back - front),
                              .inserted = now.substr(front, now.size() - back - front),
                              .before = {end, end},
                              .after = {end, end}},
                             EditKind::Other, state_.input.time);
    }
  }
  const size_t end = character_of(now, now.size());
  selection_ = state_.store.get_or(id_, TextEditState{}).selection.value_or(CursorRange{end, end});
  // A cursor at the end stays at the end, unless the screen has moved it.
  const bool is_untouched = selection_ == memory_.selection && selection_.empty();
  if (old != now && is_untouched && selection_.cursor >= character_of(old, old.size())) selection_ = {end, end};
  if (old != now) old = now;
  selection_ = {std::min(selection_.anchor, end), std::min(selection_.cursor, end)};
}

void Field::move_cursor(size_t to, bool selecting, bool at_row_end) {
  selection_ = {selecting ? selection_.anchor : to, to};
  memory_.at_row_end = at_row_end;
  memory_.up_down_x.reset();
  moved_ = true;
}

void Field::move_sideways(bool to_right, bool word, bool selecting) {
  const auto [from, to] = std::minmax({selection_.anchor, selection_.cursor});
  if (!selecting && !word && from != to) return move_cursor(to_right ? to : from, false);
  if (!word)
    if (const auto place = layout().beside_in_mixed_row(selection_.cursor, to_right))
      return move_cursor(*place, selecting);
  move_cursor(editor_.beside(selection_.cursor, to_right, word), selecting);
}

void Field::move_by_row(bool down, bool selecting) {
  const Rect caret = layout().caret(selection_.cursor, memory_.at_row_end);
  const float x = memory_.up_down_x.value_or(caret.min.x);
  const float y = down ? caret.max.y + 1 : caret.min.y - 1;
  const Rect whole = layout().rect();
  if (y < 0)
    move_cursor(0, selecting);
  else if (y > whole.max.y)
    move_cursor(character_of(edit_.text, edit_.text.size()), selecting);
  else {
    bool at_end = false;
    const size_t place = layout().character_at({x, y}, &at_end);
    move_cursor(place, selecting, at_end);
  }
  memory_.up_down_x = x;
}

// Moves the cursor out of a token, even if the token has only just formed around it.
void Field::leave_tokens(const CursorRange& from) {
  const bool selects = !selection_.empty();
  const size_t cursor = editor_.outside_tokens(selection_.cursor, from.cursor);
  selection_ = {selects ? editor_.outside_tokens(selection_.anchor, from.anchor) : cursor, cursor};
}

void Field::copy(bool cut) {
  if (edit_.password || selection_.empty()) return;
  state_.context->copy_text(std::string(editor_.selected()));
  if (cut) editor_.erase(true, false);
}

void Field::press_key(const event::KeyPress& press) {
  const Modifiers held = press.modifiers;
  const bool word = held.ctrl || held.command;
  const bool selecting = held.shift;
  const size_t end = character_of(edit_.text, edit_.text.size());
  switch (press.key) {
  case Key::ArrowLeft:
  case Key::ArrowRight:
    if (!held.alt) move_sideways(press.key == Key::ArrowRight, word, selecting);
    break;
  case Key::ArrowUp:
  case Key::ArrowDown:
    if (edit_.multiline && !held.alt) move_by_row(press.key == Key::ArrowDown, selecting);
    break;
  case Key::Home:
    move_cursor(word ? 0 : layout().row_at(selection_.cursor, memory_.at_row_end).anchor, selecting);
    break;
  case Key::End:
    move_cursor(word ? end : layout().row_at(selection_.cursor, memory_.at_row_end).cursor, selecting, true);
    break;
  case Key::Backspace:
    editor_.erase(false, word);
    break;
  case Key::Delete:
    if (!selecting) editor_.erase(true, word);
    break;
  case Key::Enter:
    if (edit_.multiline)
      editor_.insert("\n", EditKind::Typing);
    else
      state_.context->surrender_focus(id_);
    break;
  case Key::A:
    if (word) selection_ = {0, end};
    break;
  case Key::Z:
    if (word) selecting ? editor_.redo() : editor_.undo();
    break;
  case Key::Y:
    if (word) editor_.redo();
    break;
  default:
    break;
  }
}

// Text that an input method is composing is already in the field, but only its final form can be undone.
void Field::compose(const event::ImePreedit& preedit) {
  const std::string& text = preedit.text;
  if (!memory_.composing && !selection_.empty() && !text.empty()) editor_.erase(true, false);
  const CursorRange old = memory_.composing.value_or(selection_);
  const size_t begin = byte_of(edit_.text, old.anchor);
  if (memory_.composing) edit_.text.erase(begin, byte_of(edit_.text, old.cursor) - begin);
  edit_.text.insert(begin, text);
  const size_t end = old.anchor + character_of(text, text.size());
  const auto place_of = [&](size_t character) { return std::min(old.anchor + character, end); };
  const size_t cursor = preedit.cursor ? place_of(*preedit.cursor) : end;
  if (memory_.composing || !text.empty()) selection_ = {cursor, cursor};
  memory_.composing = text.empty() ? std::nullopt : std::optional(CursorRange{old.anchor, end});
  memory_.chosen = {place_of(preedit.chosen_begin), place_of(preedit.chosen_end)};
}

void Field::settle(const std::string& text) {
  if (memory_.composing) compose({});
  editor_.insert(text, EditKind::Typing);
}

// The input method won't finish this text any more, so it counts as typed.
void Field::keep_composed(const std::string& text) {
  const auto composed = std::exchange(memory_.composing, {});
  if (!composed) return;
  selection_ = {composed->cursor, composed->cursor};
  const size_t begin = byte_of(text, composed->anchor), end = byte_of(text, composed->cursor);
  memory_.history.record({.at = begin,
                          .inserted = text.substr(begin, end - begin),
                          .before = {composed->anchor, composed->anchor},
                          .after = {composed->cursor, composed->cursor}},
                         EditKind::Typing, state_.input.time);
}

// Puts text that was pasted earlier into its place, wherever the keyboard is now.
void Field::take_arrivals() {
  auto& fields = waiting_fields(*state_.context);
  const auto field = fields.find(id_);
  if (field == fields.end()) return;
  auto& [gaps, pass, one_line, is_another, since] = field->second;
  pass = state_.pass;
  if (!gaps.follow(edit_.text)) is_another = true;
  if (is_another || !edit_.interactive || !region_.enabled) return;
  std::erase_if(state_.input.events, [&](const Event& event) {
    const auto* arrival = std::get_if<event::Arrival>(&event);
    if (!arrival || !arrival->content || !arrival->content->files.empty()) return false;
    const CursorRange selected = selection_;
    const auto filled = gaps.fill(arrival->number, arrival->content->text, editor_);
    if (filled) selection_ = filled->moved(selected);
    if (filled && memory_.composing) memory_.composing = filled->moved(*memory_.composing);
    return filled.has_value();
  });
  waiting_ = &gaps;
}

void Field::paste(const event::Paste& pasted) {
  if (!pasted.text.empty()) return editor_.insert(pasted.text);
  if (!pasted.awaited) return;
  auto& field = waiting_fields(*state_.context)[id_];
  field.pass = state_.pass;
  field.one_line = !edit_.multiline;
  const auto [from, to] = std::minmax({selection_.anchor, selection_.cursor});
  field.await({pasted.awaited, byte_of(edit_.text, from), byte_of(edit_.text, to)}, edit_.text, state_.input.time);
  waiting_ = &field.gaps;
}

void Field::read_keys() {
  for (const Event& event : state_.input.events) {
    const CursorRange before = selection_;
    const auto [first, last] = std::minmax({before.anchor, before.cursor});
    if (const auto* typed = std::get_if<event::Text>(&event))
      editor_.insert(typed->text, EditKind::Typing);
    else if (const auto* pasted = std::get_if<event::Paste>(&event))
      paste(*pasted);
    else if (const auto* text = std::get_if<event::ImePreedit>(&event))
      compose(*text);
    else if (const auto* settled = std::get_if<event::ImeCommit>(&event))
      settle(settled->text);
    else if (std::holds_alternative<event::ImeDisabled>(event))
      keep_composed(edit_.text);
    else if (std::holds_alternative<event::Copy>(event) || std::holds_alternative<event::Cut>(event))
      copy(std::holds_alternative<event::Cut>(event));
    else if (const auto* press = std::get_if<event::KeyPress>(&event); press && press->pressed && !memory_.composing)
      press_key(*press);
    else
      continue;
    layout_.reset();  // the next event may need the new places of the letters
    if (!memory_.composing) leave_tokens(before);
    if (!waiting_) continue;
    if (const std::string& old = waiting_->text; old != edit_.text)
      waiting_->selection_replaced(byte_of(old, first), byte_of(old, last));
    waiting_->follow(edit_.text, byte_of(edit_.text, selection_.cursor));
  }
}

void Field::note_changes(CursorRange selected_before) {
  changed_ = edit_.text != memory_.text;
  if (changed_) {
    memory_.text = edit_.text;
    memory_.at_row_end = false;
    memory_.up_down_x.reset();
  }
  moved_ |= changed_ || selected_before != selection_;
}

CursorRange Field::unit_at(size_t character) const {
  if (memory_.presses == 2) return editor_.word_at(character);
  if (memory_.presses == 3) return editor_.paragraph_at(character);
  return {character, character};
}

void Field::take_pointer(const Response& response, Vec2 origin) {
  const bool is_held = response.down() || response.dragged();
  const auto character_at = [&](Vec2 pos) { return layout().character_at(pos - origin, &memory_.at_row_end); };
  for (const PointerEvent& event : state_.input.pointer.events) {
    if (event.kind != PointerEvent::Pressed || !response.rect.intersect(response.clip).contains(event.pos)) continue;
    if (!is_held && !response.clicked(event.button)) continue;
    response.request_focus();
    keep_composed(edit_.text);
    moved_ = true;
    const size_t at = character_at(event.pos);
    if (event.button != PointerButton::Primary) {
      selection_ = {at, at};
      continue;
    }
    const Vec2 off = event.pos - memory_.pressed_pos;
    const bool again = state_.input.time - memory_.pressed_at < SECONDS_BETWEEN_PRESSES &&
                       std::hypot(off.x, off.y) < POINTS_BETWEEN_PRESSES;
    memory_.presses = again ? memory_.presses % 3 + 1 : 1;
    memory_.pressed_at = state_.input.time;
    memory_.pressed_pos = event.pos;
    memory_.pressed_unit = unit_at(state_.input.modifiers.shift ? selection_.anchor : at);
    const CursorRange unit = unit_at(at);
    selection_ = state_.input.modifiers.shift ? CursorRange{selection_.anchor, at} : unit;
    return;
  }

  const bool dragging = is_held && state_.input.pointer.down[int(PointerButton::Primary)];
  if (!dragging || state_.input.pointer.delta == Vec2{} || !state_.input.pointer.interact_pos) return;
  const CursorRange unit = unit_at(character_at(*state_.input.pointer.interact_pos));
  const CursorRange first = memory_.pressed_unit;
  selection_ = unit.anchor < first.anchor ? CursorRange{first.cursor, unit.anchor}
                                          : CursorRange{first.anchor, std::max(unit.cursor, first.cursor)};
  moved_ = true;
}

// The place of the text's (0, 0). A single line is moved sideways to keep the cursor in view.
Vec2 Field::place_text(const Rect& inner) {
  const Rect text = layout().rect();
  if (edit_.multiline || inner.width() - text.width() >= CARET_WIDTH) {
    memory_.scrolled = 0;
    return {inner.min.x - text.min.x, inner.min.y};
  }
  float& scrolled = memory_.scrolled;
  if (state_.context->has_focus(id_)) {
    const float caret = layout().caret(selection_.cursor, memory_.at_row_end).min.x - text.min.x;
    scrolled = std::clamp(scrolled, caret - std::max(0.f, inner.width() - CARET_WIDTH), caret);
  }
  scrolled = region_.snap(std::clamp(scrolled, 0.f, std::max(0.f, text.width() - inner.width() + CARET_WIDTH)));
  return {inner.min.x - scrolled - text.min.x, inner.min.y};
}

void Field::paint_hint(const Rect& inner) const {
  const GalleyRef hint = Text(edit_.hint).font(edit_.font).layout(ui_, inner.width(), edit_.rows < 2);
  const Colour colour = region_.style->visuals.noninteractive.foreground.colour.scaled(0.7f);
  region_.painter.with_clip(region_.painter.clip().intersect(inner))
      .galley({region_.snap(inner.min.x), region_.snap(inner.min.y)}, hint, colour);
}

void Field::paint_text(Painter painter, Vec2 origin) {
  const bool has_focus = state_.context->has_focus(id_);
  const bool is_part = memory_.chosen != memory_.composing;
  const CursorRange lit = !memory_.composing ? selection_ : is_part ? memory_.chosen : CursorRange();
  if ((has_focus || state_.focus.comes_back_to(id_)) && !lit.empty())
    for (const Rect& box : layout().boxes(lit, painter.clip().moved(-origin)))
      painter.rect(box.moved(origin), CornerRadii::same(2), region_.style->visuals.selection_fill);
  layout().paint(painter, origin, text_colour());
  if (memory_.composing)
    for (const Rect& box : layout().boxes(*memory_.composing, painter.clip().moved(-origin))) {
      const float y = region_.snap(origin.y + box.max.y) - 1;
      painter.segment({origin.x + box.min.x, y}, {origin.x + box.max.x, y}, {1, text_colour()});
    }
}

void Field::paint_cursor(Painter painter, Vec2 origin, const Response& response) {
  const Rect caret = layout().caret(selection_.cursor, memory_.at_row_end).moved(origin);
  const bool arrived = response.gained_focus();
  if (moved_ || arrived) memory_.active_at = state_.input.time;
  // For a text that is higher than the view, the cursor is shown instead, since otherwise the view would jump to the
  // beginning.
  const bool fits = response.rect.height() <= response.clip.height();
  if (edit_.multiline && (moved_ || (arrived && !fits)))
    ui_.scroll_to(caret.grown(0, 2));
  else if (arrived)
    response.scroll_to_me();
  state_.output.ime = ImeArea{response.rect, caret};
  if (!state_.input.focused) {
    memory_.active_at = state_.input.time;  // starts to blink when the window gets the keyboard again
    return;
  }
  const float x = region_.snap(caret.min.x);
  const drawcore::shape::RectangleSpec bar{.rect = {{x, caret.min.y}, {x + CARET_WIDTH, caret.max.y}},
                                           .fill = region_.style->visuals.selection_outline.colour};
  // After a while the caret stops blinking, as elsewhere on the desktop. Otherwise it would keep waking an idle
  // program.
  paint_moving(*state_.context, painter, Pace::Smooth, [bar, since = memory_.active_at](double time) {
    if (time >= since + BLINKS_FOR) return Pose{{bar}};
    const double beat = std::fmod(std::max(0., time - since), 2 * BLINK);
    return beat < BLINK ? Pose{{bar}, BLINK - beat} : Pose{{}, 2 * BLINK - beat};
  });
}

// Describes the text for screen readers. Rows of a long text take time, so only the field with the focus reports them.
void Field::tell_writing(Vec2 origin) {
  WidgetDetails::Writing writing{.selection = selection_, .multiline = edit_.multiline};
  if (edit_.text.empty()) writing.example = edit_.hint.plain();
  const size_t end = character_of(edit_.text, edit_.text.size());
  if (edit_.password) writing.hidden = end;
  const bool has_rows = state_.context->has_focus(id_) && end <= LONGEST_TOLD && !edit_.password;
  const auto breaks_at = [&](size_t at) { return edit_.text[byte_of(edit_.text, at)] == '\n'; };
  for (size_t at = 0; has_rows && (at < end || (at > 0 && breaks_at(at - 1)));) {
    const CursorRange row = layout().row_at(at);
    const Rect first = layout().caret(row.anchor), last = layout().caret(row.cursor, true);
    writing.rows.push_back({row.anchor, row.cursor, first.united(last).moved(origin), layout().letters(row)});
    for (LetterSides& letter : writing.rows.back().letters) {
      letter.left += origin.x;
      letter.right += origin.x;
    }
    if (row.cursor >= end) break;
    at = row.cursor + (row.cursor == at || breaks_at(row.cursor));
  }
  add_details(*state_.context, id_, {.writing = std::move(writing)});
}

TextEdit::Output Field::show() {
  take_over_changes();
  const bool is_live = edit_.interactive && region_.enabled;
  const bool has_focus = state_.context->has_focus(id_);
  if (!has_focus || state_.focus.hears_gain(id_)) keep_composed(edit_.text);
  const CursorRange selected = selection_;
  take_arrivals();
  if (is_live && has_focus) read_keys();
  note_changes(selected);

  const Margin& margin = edit_.margin;
  const float rows = float(edit_.multiline ? edit_.rows : 1) * state_.context->row_height(edit_.font);
  const float height = std::max(rows, std::ceil(layout().rect().height())) + margin.top + margin.bottom;
  const Rect rect = region_.next_rect({outer_width_, height});
  region_.take(rect);
  region_.begin_item();
  Response response = state_.respond({.id = id_,
                                      .layer = region_.painter.layer(),
                                      .rect = rect,
                                      .clip = region_.painter.clip(),
                                      .sense = is_live ? Sense::click_and_drag() : Sense::hover(),
                                      .enabled = region_.enabled,
                                      .takes_text = is_live,
                                      .hides_text = edit_.password});
  if (is_live) response.cursor(CursorShape::Text);

  const Rect inner{rect.min + Vec2{margin.left, margin.top}, rect.max - Vec2{margin.right, margin.bottom}};
  if (is_live) take_pointer(response, place_text(inner));
  if (!memory_.composing) leave_tokens(selection_);
  const Vec2 origin = place_text(inner);
  // Slanted letters, and the cursor at either end, reach a little beyond the text.
  const Rect text_clip =
      region_.painter.clip().intersect(inner.grown(std::min(2.f, std::min(margin.left, margin.right)), 0));
  const Painter painter = region_.painter.with_clip(text_clip);
  if (edit_.text.empty()) paint_hint(inner);
  paint_text(painter, origin);
  if (is_live && response.has_focus()) paint_cursor(painter, origin, response);

  if (changed_) response.mark_changed();
  response.describe(WidgetNode::TextEdit, edit_.name.text, edit_.password ? std::string_view() : edit_.text);
  if (state_.lists_widgets) tell_writing(origin);
  if (is_live) state_.store.set(id_, TextEditState{selection_});
  memory_.selection = selection_;

  const LaidOutText::Piece piece = layout().piece_at(selection_.cursor);
  for (auto& each : memory_.pieces) each.galley = nullptr;
  return {response, piece.galley, origin + piece.pos, text_clip, selection_, memory_.composing};
}

}

TextEdit::Output TextEdit::place(Ui& ui) const {
  return Field(ui, *this, id.value ? id : ui.region().next_widget_id()).show();
}

}
