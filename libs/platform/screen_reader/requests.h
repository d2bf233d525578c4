#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace screen_reader {

// What a screen reader asks of a widget. Places are in characters.
struct Request {
  enum Kind : uint8_t { Click, OpenMenu, Focus, Slide, Select, Replace, Copy, Cut, Paste } kind;
  uint64_t node = 0;
  int steps = 0;              // Slide: negative: to the left
  size_t begin = 0, end = 0;  // Select, Replace, Copy, Cut; Paste goes to `begin`
  std::string text{};         // Replace
};

// A key of the keyboard, before the window acts on it.
struct KeyStroke {
  bool is_pressed = false;
  int32_t symbol = 0, code = 0;  // as the X server numbers them
  uint32_t modifiers = 0;        // the X server's bits
  uint32_t time = 0;             // in milliseconds
  std::string text;              // the text that it types, or the key's name
  bool writes = false;
  uint64_t question = 0;  // number of the question whether the reader takes the key; 0: it isn't asked
};

struct KeyAnswer {
  uint64_t question = 0;
  bool is_taken = false;  // the key is a command to the reader
};

}
