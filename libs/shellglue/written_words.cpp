#include "shellglue/written_words.h"

#include <algorithm>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "base/text/utf8.h"
#include "toolkit/widget_details.h"

namespace shellglue {
namespace {

using namespace toolkit;

// Text fields and sliders already say everything: their text or value.
bool says_all(const WidgetNode& widget) {
  return widget.kind == WidgetNode::TextEdit || widget.kind == WidgetNode::Slider;
}

// The text in lower case, from its first letter to its last, for comparing: it may be painted in capitals, cut, or with
// a dot at its end.
std::string plain(std::string_view text) {
  size_t begin = text.size(), end = 0;
  for (std::string_view rest = text; !rest.empty();) {
    const size_t at = text.size() - rest.size();
    if (!text::is_letter_or_digit(text::take_character(rest))) continue;
    begin = std::min(begin, at);
    end = text.size() - rest.size();
  }
  return begin < end ? text::lower(text.substr(begin, end - begin)) : std::string();
}

// Whether `said` contains the words. Short ones must be whole words: "Pronouns" doesn't say "on".
bool says(std::string_view said, std::string_view words) {
  constexpr size_t SHORT = 2;
  const auto is_letter = [&](size_t at) { return at < said.size() && text::is_letter_or_digit(uint8_t(said[at])); };
  for (size_t at = said.find(words); at != said.npos; at = said.find(words, at + 1))
    if (words.size() > SHORT || (!is_letter(at - 1) && !is_letter(at + words.size()))) return true;
  return false;
}

float area_of(const Rect& rect) {
  return rect.width() * rect.height();
}

}

WrittenWords::WrittenWords(const Context& ctx, const std::vector<WidgetNode>& widgets) : ctx_(ctx) {
  for (const WidgetNode& widget : widgets) {
    const bool is_painted = widget.details && widget.details->is_painted;
    if (is_painted || is_part(widget) || widget.label.empty()) continue;
    const auto [place, is_new] = places_.emplace(widget.id.value, holders_.size());
    if (is_new) holders_.emplace_back();
    holders_[place->second].widget = &widget;  // if it was described twice, the later words count
  }
  for (Holder& holder : holders_) {
    const WidgetNode& widget = *holder.widget;
    holder.place = place_of(widget);
    holder.said = text::lower(widget.label) + "\n" + text::lower(widget.value);
    holder.said += "\n" + text::lower(text::initials(widget.label, widget.label.size()));  // shown without a picture
    if (!widget.details) continue;
    const auto& [name, caption, hint] = widget.details->words;
    for (const std::string& words : {name, caption, hint}) holder.said += "\n" + text::lower(words);
  }
  for (const WidgetNode& widget : widgets)
    if (widget.kind == WidgetNode::Label) place(widget);
}

std::string_view WrittenWords::of(Id widget) const {
  const auto place = places_.find(widget.value);
  return place == places_.end() ? std::string_view() : std::string_view(holders_[place->second].unsaid);
}

Rect WrittenWords::place_of(const WidgetNode& widget) const {
  return place_in_sight(ctx_, widget.id).value_or(widget.rect);
}

// A text belongs to the smallest control around it, or else to its row. Nothing is said twice.
void WrittenWords::place(const WidgetNode& text) {
  const std::string words = plain(text.label);
  const bool is_painted = text.details && text.details->is_painted;
  const Vec2 middle = is_painted ? text.rect.center() : place_of(text).center();
  Holder* holder = nullptr;
  for (Holder& around : holders_) {
    const WidgetNode& widget = *around.widget;
    const bool is_text = widget.kind == WidgetNode::Label || widget.kind == WidgetNode::Notice;
    if (widget.kind == WidgetNode::ListItem || (is_text && !is_painted)) continue;
    if (widget.layer != text.layer || !around.place.contains(middle)) continue;
    if (says_all(widget) || says(around.said, words)) {
      inside_.insert(&text);
      return;
    }
    if (!is_text && (!holder || area_of(around.place) < area_of(holder->place))) holder = &around;
  }
  if (const auto row = places_.find(text.group.value); row != places_.end()) {
    Holder& group = holders_[row->second];
    if (!holder || says(group.said, words)) holder = &group;
  }
  if (!holder) return;
  inside_.insert(&text);
  if (says(holder->said, words)) return;
  holder->said += "\n" + words;
  if (!holder->unsaid.empty()) holder->unsaid += ", ";
  holder->unsaid += text::trim(text.label);
}

}
