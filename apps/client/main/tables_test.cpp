#include <ostream>
#include <set>

#include <doctest/doctest.h>

#include "backend/command_handlers.h"
#include "demo/command_handlers.h"
#include "main/dispatch_handlers.h"
#include "main/event_handlers.h"
#include "main/frame_steps.h"
#include "ui/main_frame/frame_pieces.h"

// Git merges these tables without conflicts when several branches add lines, so a line may come twice.
namespace {

template <class Rows, class Key> void check_no_line_twice(const Rows& rows, Key key_of) {
  std::set<decltype(key_of(*rows.begin()))> seen;
  size_t place = 0;
  for (const auto& row : rows) {
    CAPTURE(place);
    CHECK(seen.insert(key_of(row)).second);
    ++place;
  }
}

}

TEST_CASE("no line stands twice in the tables") {
  const auto itself = [](auto line) { return line; };
  check_no_line_twice(client::frame_steps(), itself);
  check_no_line_twice(ui::main_frame::frame_pieces(), itself);
  check_no_line_twice(client::event_handlers(), [](const client::EventHandler& line) { return line.run; });
  check_no_line_twice(client::dispatch_handlers(), [](const client::DispatchHandler& line) { return line.name; });
  check_no_line_twice(backend::command_handlers(), [](const backend::CommandHandler& line) { return line.command; });
  check_no_line_twice(demo::command_handlers(), [](const demo::CommandHandler& line) { return line.command; });
}

TEST_CASE("the real backend and the demo know the same commands") {
  const auto short_name = [](std::string_view name) { return name.substr(name.rfind(':') + 1); };
  std::set<std::string_view> real, in_demo{"StartSession"};  // the demo's loop handles it itself
  for (const backend::CommandHandler& line : backend::command_handlers()) real.insert(short_name(line.name));
  for (const demo::CommandHandler& line : demo::command_handlers()) in_demo.insert(short_name(line.name));

  for (const std::string_view name : real) CHECK_MESSAGE(in_demo.contains(name), "the demo has no line for ", name);
  for (const std::string_view name : in_demo)
    CHECK_MESSAGE(real.contains(name), "the real backend has no line for ", name);
}

TEST_CASE("an event that its handler takes has no other handler after it") {
  std::set<const void*> taken;
  for (const client::EventHandler& line : client::event_handlers()) {
    CHECK_FALSE(taken.contains(line.event));
    if (line.takes) taken.insert(line.event);
  }
}
