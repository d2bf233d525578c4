#include "shellglue/frame_events.h"

#include <algorithm>

#include "toolkit/keyboard.h"

namespace shellglue {
namespace {

using namespace toolkit;

enum class Effect { None, Writes, Points, Acts };

// Whether a key does something with the written text, or changes where the next key goes.
bool acts(const event::KeyPress& press, bool is_typing) {
  constexpr Key ACTING[]{Key::Enter, Key::Tab, Key::Escape, Key::ArrowUp, Key::ArrowDown};
  return press.modifiers.ctrl || press.modifiers.alt || press.key >= Key::F1 ||
         (press.key == Key::Space && !is_typing) || std::ranges::count(ACTING, press.key) > 0;
}

template <class... Kinds> bool is_any(const Event& event) {
  return (std::holds_alternative<Kinds>(event) || ...);
}

Effect effect_of(const Event& event, bool is_typing = true) {
  if (const auto* press = std::get_if<event::KeyPress>(&event))
    return !press->pressed ? Effect::None : acts(*press, is_typing) ? Effect::Acts : Effect::Writes;
  if (is_any<event::PointerPress>(event)) return Effect::Points;
  if (is_any<event::Copy, event::Cut, event::Paste>(event)) return Effect::Acts;
  return writes_text(event) ? Effect::Writes : Effect::None;
}

bool is_repeated(const Event& event) {
  const auto* press = std::get_if<event::KeyPress>(&event);
  return press && press->repeat;
}

bool is_press(const Event& event) {
  const auto* press = std::get_if<event::PointerPress>(&event);
  return press && press->pressed;
}

bool is_blank(const Event& event) {
  const auto* text = std::get_if<event::Text>(&event);
  return text && text->text == " ";
}

}

bool has_action(const std::vector<Event>& events, bool is_typing) {
  return std::ranges::any_of(events, [=](const Event& event) {
    const Effect effect = effect_of(event, is_typing);
    return effect == Effect::Points || effect == Effect::Acts;
  });
}

bool begins_with_press(const std::vector<Event>& events) {
  const auto first = std::ranges::find_if(events, [](const Event& event) { return effect_of(event) != Effect::None; });
  return first != events.end() && is_press(*first);
}

void drop_actions_for_missed(std::vector<Event>& events, size_t count) {
  const auto last = events.begin() + ptrdiff_t(std::min(count, events.size()));
  const auto end = std::find_if(events.begin(), last, is_press);  // from there on, events have a new target
  const auto is_action = [](const Event& event) {
    return std::holds_alternative<event::KeyPress>(event) && effect_of(event) == Effect::Acts;
  };
  events.erase(std::remove_if(events.begin(), end, is_action), end);
}

// A click must be handled at its own place, so the pointer moves on only in the next frame.
std::vector<Event>::iterator first_of_next_frame(std::vector<Event>& events, bool is_typing) {
  Effect before = Effect::None;
  bool has_clicked = false;
  return std::ranges::find_if(events, [&](const Event& event) {
    if (has_clicked && is_any<event::PointerMoved, event::PointerGone>(event)) return true;
    has_clicked |= std::holds_alternative<event::PointerPress>(event) && !is_press(event);
    const Effect effect = effect_of(event, is_typing);
    if (effect == Effect::None || (before == Effect::Acts && is_blank(event))) return false;  // the Space key's text
    const bool is_one_action = effect == Effect::Acts ? is_repeated(event) : !is_press(event);
    const bool goes_on = before == Effect::None || (effect == before && is_one_action);
    before = effect;
    return !goes_on;
  });
}

Modifiers modifiers_at(const std::vector<Event>& events, Modifiers now) {
  for (const Event& event : events) {
    if (effect_of(event) == Effect::None) continue;
    if (const auto* key = std::get_if<event::KeyPress>(&event)) now = key->modifiers;
    if (const auto* button = std::get_if<event::PointerPress>(&event)) now = button->modifiers;
  }
  return now;
}

}
