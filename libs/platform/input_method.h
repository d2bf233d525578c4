#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <variant>
#include <vector>

// The input methods of IBus and fcitx, with which people type Korean, Japanese, Chinese or Vietnamese by several keys
// for each letter. SDL has clients for both. But one drops the keys that a method hands back. The other reports such a
// key before the word that it has ended, so that Enter would send the message without that word.
namespace input_method {

enum class Daemon : uint8_t { None, Ibus, Fcitx };
Daemon spoken_to();  // the one that Client uses; none: there is no method, or it is an old fcitx, which SDL handles

struct Key {
  uint32_t keysym = 0, code = 0, modifiers = 0;  // X11's numbers
  bool pressed = true;
};

struct Answer {
  bool is_taken = false;  // about the oldest key that has no answer yet
};
struct Composed {
  std::string text;  // not final yet; empty: nothing is being composed any more
  uint32_t cursor = 0;
  uint32_t chosen_begin = 0, chosen_end = 0;  // the part that the user is converting; in characters, like the cursor
};
struct Written {
  std::string text;
};
using Event = std::variant<Answer, Composed, Written, Key>;  // a Key is one that the method hands back

// Never waits. `heard` is called on a thread of its own when there are new events.
class Client {
 public:
  explicit Client(std::function<void()> heard);
  ~Client();
  bool offer(const Key&);   // true: an Answer will come
  void drop_composition();  // without an event: its text stays in the field
  void focus(bool);
  void show_candidates_at(int x, int y, int width, int height);  // of the screen
  std::vector<Event> take_events();

 private:
  std::unique_ptr<struct Conversation> conversation_;
};

}
