#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/json/table.h"
#include "base/lives.h"

namespace prefs {

enum class AnimateStickers : uint8_t { Always, OnInteraction, Never };

struct Chat {
  float chat_font_size = 16;  // points: 12 to 24
  float group_spacing = 16;   // points between message groups: 0 to 24
  bool compact = false;
  bool compact_avatars = false;
  bool underline_links = false;
  bool image_descriptions = true;
  AnimateStickers animate_stickers = AnimateStickers::Always;  // as the account has it
  uint8_t skin_tone = 0;                                       // of emoji: 0 none, 1 to 5
  int32_t tts_rate = 0;                                        // reading aloud: -6 slowest, 6 fastest

  bool send_button = false;
  bool spellcheck = true;
  bool legacy_chat_input = false;  // a plain box: no emoji pictures, no typing effects

  static constexpr auto lives = base::Lives::Program;
  static const json::Table table;
};

enum class TypingAnimation : uint8_t { Off, Bounce, Wave, Ripple, Shake, Pop, Drop };
enum class TypingColour : uint8_t { Theme, Solid, Gradient, Animated };
enum class TypingColourAnimation : uint8_t { Rainbow, Flow, Pulse };

// What the letters in the message box do while the user types.
struct Typing {
  TypingAnimation typing_animation = TypingAnimation::Off;
  TypingColour typing_color_mode = TypingColour::Theme;
  TypingColourAnimation typing_color_anim = TypingColourAnimation::Rainbow;
  std::array<uint8_t, 3> typing_color_a{88, 101, 242}, typing_color_b{235, 69, 158};

  static constexpr auto lives = base::Lives::Program;
  static const json::Table table;
};

// A field without a value follows the forum channel.
struct ForumView {
  std::optional<bool> by_creation, gallery, match_all;
  static const json::Table table;
};

struct Forums {
  std::map<std::string, ForumView> forum_views;  // by the channel's id
  std::vector<std::string> forum_setup_hidden;   // channels whose setup notice the user hid

  static constexpr auto lives = base::Lives::Program;
  static const json::Table table;
};

}
