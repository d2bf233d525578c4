/*
 * Translates SDL scancodes and X11 keysyms into the toolkit's keys, and keysyms into characters.
 * Both key lookups try a table of single keys first and then count within runs of neighbouring
 * keys. For a keysym that neither step knows, the character it stands for leads to the key. No
 * state is kept, and a miss comes back as an empty optional, or as 0 for a character.
 */
#include "shellglue/keys.h"

#include <string>

#include <SDL_scancode.h>
#include <X11/XF86keysym.h>
#include <X11/keysym.h>

namespace shellglue {
namespace {

using toolkit::Key;

struct Place {
  int scancode;
  Key key;
};
// Several places may share a key, such as Return and the keypad's Enter. Zero has its own rows
// because SDL numbers it after 9, so it can't be part of a run that starts at Num1.
constexpr Place PLACES[]{
    {SDL_SCANCODE_GRAVE, Key::Backtick},
    {SDL_SCANCODE_BACKSLASH, Key::Backslash},
    {SDL_SCANCODE_LEFTBRACKET, Key::OpenBracket},
    {SDL_SCANCODE_RIGHTBRACKET, Key::CloseBracket},
    {SDL_SCANCODE_COMMA, Key::Comma},
    {SDL_SCANCODE_EQUALS, Key::Equals},
    {SDL_SCANCODE_MINUS, Key::Minus},
    {SDL_SCANCODE_PERIOD, Key::Period},
    {SDL_SCANCODE_APOSTROPHE, Key::Quote},
    {SDL_SCANCODE_SEMICOLON, Key::Semicolon},
    {SDL_SCANCODE_SLASH, Key::Slash},
    {SDL_SCANCODE_KP_PLUS, Key::Plus},
    {SDL_SCANCODE_KP_MINUS, Key::Minus},
    {SDL_SCANCODE_KP_DIVIDE, Key::Slash},
    {SDL_SCANCODE_KP_ENTER, Key::Enter},
    {SDL_SCANCODE_BACKSPACE, Key::Backspace},
    {SDL_SCANCODE_RETURN, Key::Enter},
    {SDL_SCANCODE_SPACE, Key::Space},
    {SDL_SCANCODE_TAB, Key::Tab},
    {SDL_SCANCODE_ESCAPE, Key::Escape},
    {SDL_SCANCODE_DELETE, Key::Delete},
    {SDL_SCANCODE_INSERT, Key::Insert},
    {SDL_SCANCODE_HOME, Key::Home},
    {SDL_SCANCODE_END, Key::End},
    {SDL_SCANCODE_PAGEUP, Key::PageUp},
    {SDL_SCANCODE_PAGEDOWN, Key::PageDown},
    {SDL_SCANCODE_DOWN, Key::ArrowDown},
    {SDL_SCANCODE_LEFT, Key::ArrowLeft},
    {SDL_SCANCODE_RIGHT, Key::ArrowRight},
    {SDL_SCANCODE_UP, Key::ArrowUp},
    {SDL_SCANCODE_COPY, Key::Copy},
    {SDL_SCANCODE_CUT, Key::Cut},
    {SDL_SCANCODE_PASTE, Key::Paste},
    {SDL_SCANCODE_0, Key::Num0},
    {SDL_SCANCODE_KP_0, Key::Num0},
};

// Both ends belong to the run, and `key` is the key of `first`. The toolkit has to number its keys
// in the same order without gaps.
struct Range {
  int first, last;
  Key key;
};
constexpr Range PLACE_RANGES[]{
    {SDL_SCANCODE_A, SDL_SCANCODE_Z, Key::A},          {SDL_SCANCODE_1, SDL_SCANCODE_9, Key::Num1},
    {SDL_SCANCODE_KP_1, SDL_SCANCODE_KP_9, Key::Num1}, {SDL_SCANCODE_F1, SDL_SCANCODE_F12, Key::F1},
    {SDL_SCANCODE_F13, SDL_SCANCODE_F24, Key::F13},
};

struct Named {
  uint64_t keysym;
  Key key;
};
constexpr Named NAMED[]{
    {XK_Return, Key::Enter},
    {XK_KP_Enter, Key::Enter},
    {XK_Tab, Key::Tab},
    {XK_ISO_Left_Tab, Key::Tab},
    {XK_space, Key::Space},
    {XK_KP_Space, Key::Space},
    {XK_BackSpace, Key::Backspace},
    {XK_Delete, Key::Delete},
    {XK_KP_Delete, Key::Delete},
    {XK_Insert, Key::Insert},
    {XK_KP_Insert, Key::Insert},
    {XK_Escape, Key::Escape},
    {XK_Down, Key::ArrowDown},
    {XK_KP_Down, Key::ArrowDown},
    {XK_Left, Key::ArrowLeft},
    {XK_KP_Left, Key::ArrowLeft},
    {XK_Right, Key::ArrowRight},
    {XK_KP_Right, Key::ArrowRight},
    {XK_Up, Key::ArrowUp},
    {XK_KP_Up, Key::ArrowUp},
    {XK_Home, Key::Home},
    {XK_KP_Home, Key::Home},
    {XK_End, Key::End},
    {XK_KP_End, Key::End},
    {XK_Page_Up, Key::PageUp},
    {XK_KP_Page_Up, Key::PageUp},
    {XK_Page_Down, Key::PageDown},
    {XK_KP_Page_Down, Key::PageDown},
    {XF86XK_Copy, Key::Copy},
    {XF86XK_Cut, Key::Cut},
    {XF86XK_Paste, Key::Paste},
};

}

std::optional<Key> key_at_place(int scancode) {
  for (const auto& [place, key] : PLACES)
    if (place == scancode) return key;
  // C lies 2 after SDL_SCANCODE_A and so gives Key::A + 2.
  for (const auto& [first, last, key] : PLACE_RANGES)
    if (scancode >= first && scancode <= last) return Key(int(key) + scancode - first);
  return {};
}

std::optional<Key> translate_key(uint64_t keysym) {
  for (const auto& [known, key] : NAMED)
    if (known == keysym) return key;
  // XK_F3 lies 2 after XK_F1, which gives Key::F1 + 2. This needs the toolkit's F keys to follow
  // each other, too.
  if (keysym >= XK_F1 && keysym <= XK_F35) return Key(int(Key::F1) + int(keysym - XK_F1));
  const char32_t character = character_of(keysym);
  if (!character) return {};
  // Only ASCII fits the one-byte name. A wider character would be cut to an unrelated letter by
  // the cast.
  return toolkit::key_from_name(character < 128 ? std::string(1, char(character)) : std::string());
}

char32_t character_of(uint64_t keysym) {
  // Latin-1 keysyms equal their characters. The gap from 0x7F to 0x9F holds control characters.
  if ((keysym >= 0x20 && keysym <= 0x7E) || (keysym >= 0xA0 && keysym <= 0xFF)) return char32_t(keysym);
  // The keypad's keysyms run in ASCII order from '*' to '9': XK_KP_7 is 13 after XK_KP_Multiply,
  // and '*' + 13 is '7'.
  if (keysym >= XK_KP_Multiply && keysym <= XK_KP_9) return char32_t(keysym - XK_KP_Multiply + '*');
  // Other Unicode characters have 0x01000000 added: 0x010020AC is U+20AC, the euro sign.
  if (keysym >= 0x01000100 && keysym <= 0x0110FFFF) return char32_t(keysym - 0x01000000);
  return 0;
}

}
