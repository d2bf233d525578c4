#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <variant>
#include <vector>

// IBus, with whose input methods one writes Korean, Japanese, Chinese or Vietnamese by several keys a letter. SDL has a
// client of its own, but it drops the keys that a method hands back, Enter and Space among them.
namespace input_method {

bool is_ibus();  // the desktop has chosen it

struct Key {
  uint32_t keysym = 0, code = 0, modifiers = 0;  // as X11 counts
  bool pressed = true;
};

struct Answer {
  bool is_taken = false;  // the oldest key without an answer
};
struct Composed {
  std::string text;  // not settled yet; empty: nothing any more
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
