/*
 * Answers the bus methods and properties for reading, selecting and editing a node's text. A
 * handler reads its arguments, fails with -EINVAL if they don't fit, and wraps the node in Shown,
 * which settles what its text is and brings places from outside into range. Queries are answered
 * at once from the current picture, whereas changes are handed on as a Request and not made here.
 * Places are counted in characters, not bytes. The tables at the end tie the protocol's names to
 * the handlers.
 */
#include <algorithm>

#include "base/text/characters.h"
#include "base/text/utf8.h"
#include "platform/screen_reader/objects.h"
#include "platform/screen_reader/text_units.h"

namespace screen_reader {
namespace {

// A label's text is its name.
struct Shown {
  // text points either into the node or to this object's own copy of the name, so a Shown must not
  // outlive its node. The length is counted once, as every clamp needs it.
  explicit Shown(const Node& node) {
    if (!node.text) named.content = node.name;
    text = node.text ? node.text.get() : &named;
    length = text::length(text->content);
  }
  // A copy's pointer would still lead to the named field of the object it was copied from.
  Shown(const Shown&) = delete;

  // A negative place means the end of the text, and one too large is cut to it: with 5 characters,
  // both -1 and 99 become 5.
  size_t clamp(int32_t place) const { return place < 0 ? length : std::min(size_t(place), length); }
  // The end never lies before the beginning. With 5 characters, (0, -1) is the whole text {0, 5},
  // and (4, 2) becomes the empty {4, 4}.
  Span clamp(int32_t begin, int32_t end) const {
    const size_t first = clamp(begin);
    return {first, std::max(first, clamp(end))};
  }

  FieldText named;
  const FieldText* text;
  size_t length;
};

// The borders are those of the span in the node's text; they are not derived from the string that
// is sent.
int reply_with(const Call& call, const Shown& shown, Span span) {
  const std::string part = sendable(part_of(shown.text->content, span));
  return sd_bus_reply_method_return(call.message, "sii", part.c_str(), int(span.begin), int(span.end));
}

int get_text(const Call& call) {
  int32_t begin = 0, end = 0;
  if (sd_bus_message_read(call.message, "ii", &begin, &end) < 0) return -EINVAL;
  const Shown shown(*call.node());
  const std::string part = sendable(part_of(shown.text->content, shown.clamp(begin, end)));
  return sd_bus_reply_method_return(call.message, "s", part.c_str());
}

int get_string_at(const Call& call) {
  int32_t place = 0;
  uint32_t unit = 0;
  // The unit is checked before the cast, as the caller may send any number. The protocol's numbers
  // are those of Unit, from 0 for a character to 4 for a paragraph.
  if (sd_bus_message_read(call.message, "iu", &place, &unit) < 0 || unit > uint32_t(Unit::Paragraph)) return -EINVAL;
  const Shown shown(*call.node());
  return reply_with(call, shown, unit_at(*shown.text, shown.clamp(place), Unit(unit)));
}

// These older methods number the units differently: each but the first has two numbers, one for its start and one for
// its end.
template <int neighbour> int get_text_near(const Call& call) {
  int32_t place = 0;
  uint32_t boundary = 0;
  if (sd_bus_message_read(call.message, "iu", &place, &boundary) < 0 || boundary > 6) return -EINVAL;
  // 0 is a character, 1 and 2 a word, 3 and 4 a sentence, 5 and 6 a line. Both numbers of a pair
  // thus give the same span.
  const Unit unit{uint8_t((boundary + 1) / 2)};
  const Shown shown(*call.node());
  Span span = unit_at(*shown.text, shown.clamp(place), unit);
  // The end of a span is exclusive, so the neighbours are the units around begin - 1 and around
  // end. In "one two" at place 5 the word is {4, 7}, and the one before it {0, 4}. Where there is
  // no neighbour, the reply is an empty span at that edge of the text; the check for 0 also keeps
  // begin - 1 from wrapping round.
  if (neighbour < 0) span = span.begin == 0 ? Span{} : unit_at(*shown.text, span.begin - 1, unit);
  if (neighbour > 0) span = span.end == shown.length ? Span{span.end, span.end} : unit_at(*shown.text, span.end, unit);
  return reply_with(call, shown, span);
}

int get_character(const Call& call) {
  int32_t place = 0;
  if (sd_bus_message_read(call.message, "i", &place) < 0) return -EINVAL;
  const Shown shown(*call.node());
  const size_t at = shown.clamp(place);
  // At the end of the text this part is empty, and the reply is 0.
  std::string_view letter = part_of(shown.text->content, {at, at + 1});
  return sd_bus_reply_method_return(call.message, "i", letter.empty() ? 0 : int(text::take_character(letter)));
}

int get_attributes(const Call& call) {
  // An array of no attributes, then the range it holds for: one run over the whole text. The
  // arguments of the call aren't read, since the answer is the same for any place.
  return sd_bus_reply_method_return(call.message, "a{ss}ii", 0, 0, int(Shown(*call.node()).length));
}

int get_default_attributes(const Call& call) {
  return sd_bus_reply_method_return(call.message, "a{ss}", 0);
}

int get_attribute(const Call& call) {
  return sd_bus_reply_method_return(call.message, "s", "");
}

// Boxes are kept relative to the window's corner, so the window's position is added only if the
// caller asks for places on the screen. Any other type gets the window's coordinates.
int reply_with_box(const Call& call, Span span, uint32_t type) {
  const Shown shown(*call.node());
  const Tree& tree = call.program.picture.tree();
  Box box = box_of(*shown.text, call.node()->box, span);
  if (type == ON_SCREEN) {
    box.x += tree.left;
    box.y += tree.top;
  }
  return sd_bus_reply_method_return(call.message, "iiii", box.x, box.y, box.width, box.height);
}

int get_letter_box(const Call& call) {
  int32_t place = 0;
  uint32_t type = 0;
  if (sd_bus_message_read(call.message, "iu", &place, &type) < 0) return -EINVAL;
  // At the end of the text the span reaches beyond it; box_of() cuts it to the line, which gives a
  // box without width after the last letter.
  const size_t at = Shown(*call.node()).clamp(place);
  return reply_with_box(call, {at, at + 1}, type);
}

int get_span_box(const Call& call) {
  int32_t begin = 0, end = 0;
  uint32_t type = 0;
  if (sd_bus_message_read(call.message, "iiu", &begin, &end, &type) < 0) return -EINVAL;
  return reply_with_box(call, Shown(*call.node()).clamp(begin, end), type);
}

int get_place_at(const Call& call) {
  int32_t x = 0, y = 0;
  uint32_t type = 0;
  if (sd_bus_message_read(call.message, "iiu", &x, &y, &type) < 0) return -EINVAL;
  const Tree& tree = call.program.picture.tree();
  if (type == ON_SCREEN) {
    // The reverse of the shift in reply_with_box(). It is done in 64 bits because the caller may
    // send any 32-bit number and the difference may not fit into an int.
    x = int(int64_t(x) - tree.left);
    y = int(int64_t(y) - tree.top);
  }
  const Shown shown(*call.node());
  return sd_bus_reply_method_return(call.message, "i", int(place_at(*shown.text, call.node()->box, x, y)));
}

// --- the selection: there is one at most ---

Span selection(const Node& node) {
  if (!node.text) return {};
  // The caret lies before the anchor if the text was selected backwards: anchor 5 and caret 2 give
  // {2, 5}. The braces matter, as this form of minmax returns values and not references.
  const auto [begin, end] = std::minmax({node.text->anchor, node.text->caret});
  return {begin, end};
}

// A bare caret is an empty span and doesn't count as a selection.
int count_selections(const Call& call) {
  const Span span = selection(*call.node());
  return sd_bus_reply_method_return(call.message, "i", int(span.begin != span.end));
}

int get_selection(const Call& call) {
  const Span span = selection(*call.node());
  return sd_bus_reply_method_return(call.message, "ii", int(span.begin), int(span.end));
}

// All changes of the caret and the selection end up here. A node without a text of its own, or a
// disabled one, gets a plain false and no request is made.
int select(const Call& call, int32_t begin, int32_t end) {
  if (!call.node()->text || !call.node()->is_enabled) return sd_bus_reply_method_return(call.message, "b", 0);
  const Shown shown(*call.node());
  // The two ends are clamped singly, so their direction survives: (5, 2) stays that way, while
  // clamping them as a span would make it (5, 5).
  return call.ask({.kind = Request::Select, .begin = shown.clamp(begin), .end = shown.clamp(end)});
}

int set_caret(const Call& call) {
  int32_t place = 0;
  return sd_bus_message_read(call.message, "i", &place) < 0 ? -EINVAL : select(call, place, place);
}

int add_selection(const Call& call) {
  int32_t begin = 0, end = 0;
  return sd_bus_message_read(call.message, "ii", &begin, &end) < 0 ? -EINVAL : select(call, begin, end);
}

// With one selection at most, the number has no effect, but it must be read to get to the two
// places behind it.
int set_selection(const Call& call) {
  int32_t number = 0, begin = 0, end = 0;
  return sd_bus_message_read(call.message, "iii", &number, &begin, &end) < 0 ? -EINVAL : select(call, begin, end);
}

// Selects nothing at the caret, which drops the selection and leaves the caret where it is. For a
// label, select() answers false.
int remove_selection(const Call& call) {
  const auto caret = call.node()->text ? int32_t(call.node()->text->caret) : 0;
  return select(call, caret, caret);
}

// --- org.a11y.atspi.EditableText, which only fields that can be written in have ---

int set_contents(const Call& call) {
  const char* text = nullptr;
  if (sd_bus_message_read(call.message, "s", &text) < 0) return -EINVAL;
  // The span to replace ends at the old text's length, not the new one's.
  return call.ask({.kind = Request::Replace, .end = Shown(*call.node()).length, .text = text});
}

int insert_text(const Call& call) {
  int32_t place = 0, length = 0;
  const char* text = nullptr;
  if (sd_bus_message_read(call.message, "isi", &place, &text, &length) < 0) return -EINVAL;
  const size_t at = Shown(*call.node()).clamp(place);
  // The length counts characters, so 2 of "héllo" is "hé", which has three bytes. A negative
  // length takes the whole string, and one too large stops at its end.
  const std::string_view inserted = part_of(text, {0, length < 0 ? text::length(text) : size_t(length)});
  // An insertion is a replacement of an empty span.
  return call.ask({.kind = Request::Replace, .begin = at, .end = at, .text = std::string(inserted)});
}

// Deleting is a Replace that brings no text.
template <Request::Kind kind> int edit_span(const Call& call) {
  int32_t begin = 0, end = 0;
  if (sd_bus_message_read(call.message, "ii", &begin, &end) < 0) return -EINVAL;
  const Span span = Shown(*call.node()).clamp(begin, end);
  // Copying changes nothing and its method has no result, so the request is passed on and an empty
  // reply sent at once.
  if (kind == Request::Copy) {
    call.pass_on({.kind = kind, .begin = span.begin, .end = span.end});
    return sd_bus_reply_method_return(call.message, "");
  }
  return call.ask({.kind = kind, .begin = span.begin, .end = span.end});
}

int paste_text(const Call& call) {
  int32_t place = 0;
  if (sd_bus_message_read(call.message, "i", &place) < 0) return -EINVAL;
  return call.ask({.kind = Request::Paste, .begin = Shown(*call.node()).clamp(place)});
}

// Some names share a handler, and the three older methods are one template that differs only in
// the neighbour it looks for.
constexpr Method METHODS[] = {
    {TEXT, "GetText", get_text},
    {TEXT, "GetStringAtOffset", get_string_at},
    {TEXT, "GetTextBeforeOffset", get_text_near<-1>},
    {TEXT, "GetTextAtOffset", get_text_near<0>},
    {TEXT, "GetTextAfterOffset", get_text_near<1>},
    {TEXT, "GetCharacterAtOffset", get_character},
    {TEXT, "GetAttributes", get_attributes},
    {TEXT, "GetAttributeRun", get_attributes},
    {TEXT, "GetDefaultAttributes", get_default_attributes},
    {TEXT, "GetDefaultAttributeSet", get_default_attributes},
    {TEXT, "GetAttributeValue", get_attribute},
    {TEXT, "GetCharacterExtents", get_letter_box},
    {TEXT, "GetRangeExtents", get_span_box},
    {TEXT, "GetOffsetAtPoint", get_place_at},
    {TEXT, "GetNSelections", count_selections},
    {TEXT, "GetSelection", get_selection},
    {TEXT, "SetCaretOffset", set_caret},
    {TEXT, "AddSelection", add_selection},
    {TEXT, "SetSelection", set_selection},
    {TEXT, "RemoveSelection", remove_selection},
    {EDITABLE_TEXT, "SetTextContents", set_contents},
    {EDITABLE_TEXT, "InsertText", insert_text},
    {EDITABLE_TEXT, "CopyText", edit_span<Request::Copy>},
    {EDITABLE_TEXT, "CutText", edit_span<Request::Cut>},
    {EDITABLE_TEXT, "DeleteText", edit_span<Request::Replace>},
    {EDITABLE_TEXT, "PasteText", paste_text},
};

// Counts what Shown shows, so a label reports the length of its name, in agreement with the places
// that GetText accepts.
int append_length(const Call& call, sd_bus_message* reply) {
  return sd_bus_message_append(reply, "i", int(Shown(*call.node()).length));
}

// A label has no caret and reports 0.
int append_caret(const Call& call, sd_bus_message* reply) {
  return sd_bus_message_append(reply, "i", call.node()->text ? int(call.node()->text->caret) : 0);
}

constexpr Property PROPERTIES_OF_TEXTS[] = {
    {TEXT, "CharacterCount", "i", append_length},
    {TEXT, "CaretOffset", "i", append_caret},
};

}

std::span<const Method> text_methods() {
  // The table has static storage, so the span stays valid as long as the program runs.
  return METHODS;
}

std::span<const Property> text_properties() {
  return PROPERTIES_OF_TEXTS;
}

}
