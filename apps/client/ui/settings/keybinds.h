#pragma once

#include <string>
#include <string_view>

// The keyboard shortcuts as the System page and the shortcut overlay list them.
namespace ui::settings {

struct Keybind {
  const char* action;
  std::string_view keys{};  // separated by spaces, combinations by "|"; empty: a group's title
};

inline constexpr Keybind DEFAULT_KEYBINDS[] = {
    {"Messages"},
    {"Edit your last message (empty box)", "↑"},
    {"Save an edit", "ENTER"},
    {"Cancel an edit", "ESC"},
    {"Select messages (MessageSelect plugin)", "CTRL SHIFT CLICK"},
    {"Copy the selected messages", "CTRL C"},
    {"Navigation"},
    {"Navigate forward and backward in page history", "ALT ← | ALT →"},
    {"Toggle QuickSwitcher", "CTRL K"},
    {"Voice and Video"},
    {"Toggle mute", "CTRL SHIFT M"},
    {"Toggle deafen", "CTRL SHIFT D"},
    {"Chat"},
    {"Send message", "ENTER"},
    {"New line", "SHIFT ENTER"},
    {"Mark channel as read or cancel a reply", "ESC"},
    {"Pick from a mention, emoji or command list", "TAB"},
    {"Move in a mention, emoji or command list", "↑ | ↓"},
    {"Miscellaneous"},
    {"Search", "CTRL F"},
    {"Open User Settings", "CTRL ,"},
    {"Zoom in or out", "CTRL + | CTRL -"},
    {"Reset zoom", "CTRL 0"},
    {"Full Screen", "F11"},
    {"Reload TalVerno", "CTRL R"},
    {"Close a window or menu", "ESC"},
};

std::string spoken_keybind(const Keybind&);  // "Zoom in or out: CTRL +, CTRL -"

}
