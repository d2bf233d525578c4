#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <variant>
#include <vector>

// IBus and fcitx, with whose input methods one writes Korean, Japanese, Chinese or Vietnamese by several keys a letter.
// SDL has clients of its own, but one drops the keys that a method hands back, and the other puts them before the word
// that they have ended: an Enter sends the message without it.
namespace input_method {

enum class Daemon : uint8_t { None, Ibus, Fcitx };
Daemon spoken_to();  // by the Client; none: there is no method, or an old fcitx, which is left to SDL

struct Key {
  uint32_t keysym = 0, code = 0, modifiers = 0;  // as X11 counts
  bool pressed = true;
};

struct Answer {
  bool is_taken = false;  // the oldest key without an answer
};
struct Composed {
  std::string text;  // not settled yet; empty: nothing any more
  uint32_t cursor = 0;
  uint32_t chosen_begin = 0, chosen_end = 0;  // the part for which the user picks signs; characters, like the cursor
};
struct Written {
  std::string text;
};
using Event = std::variant<Answer, Composed, Written, Key>;  // a key: one that is handed back

// Never waits. What it hears comes from a thread of its own.
class Client {
 public:
  explicit Client(std::function<void()> heard);
  ~Client();
  bool offer(const Key&);   // true: an Answer will come
  void drop_composition();  // without a word: its text stays where it stands
  void focus(bool);
  void show_candidates_at(int x, int y, int width, int height);  // of the screen
  std::vector<Event> take_events();

 private:
  std::unique_ptr<struct Conversation> conversation_;
};

}
