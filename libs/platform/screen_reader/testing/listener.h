#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace screen_reader::testing {

struct Object {
  std::string path, parent, name, description;
  uint32_t role = 0;
  uint64_t states = 0;
  std::vector<std::string> interfaces;

  bool is(int state) const { return states >> state & 1; }
};

// In the protocol's numbers.
inline constexpr int CHECKED = 4, EXPANDED = 10, FOCUSED = 12, SELECTED = 23;

// Behaves like a screen reader. It starts a session bus of its own, which this process uses from now on, with stand-ins
// for the service that reports whether anybody listens, for the screen readers' bus and for its registry.
class Listener {
 public:
  Listener();
  ~Listener();

  void listen(bool on = true);
  void lose_bus();  // the screen readers' bus; the next listen() starts another one

  bool has_program() const;                // the program has announced itself
  std::vector<Object> objects();           // of the program, parents first
  Object find(std::string_view name);      // throws if there is none
  std::vector<std::string> take_events();  // "focused 1: Send Message"

  void take_keys();  // takes every key as a command from now on
  bool act(const Object&, int action = 0);
  std::string text(const Object&);
  std::string line_at_caret(const Object&);
  bool write(const Object&, const std::string& text);
  std::string ask_wrongly(const std::string& path, const std::string& method, int32_t number);  // the error's name

 private:
  std::unique_ptr<struct Buses> buses_;
};

}
