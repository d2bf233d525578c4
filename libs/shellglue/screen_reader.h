#pragma once

#include <deque>
#include <string>

#include "platform/screen_reader/bridge.h"
#include "shellglue/input.h"
#include "toolkit/context.h"

namespace shellglue {

// Between the toolkit and a screen reader. While none listens, the toolkit lists no widgets and nothing happens here.
class ScreenReader {
 public:
  ScreenReader(toolkit::Context, std::string program);

  bool hear(const SDL_Event&);  // before the window does; true: the key is the reader's alone
  void take_requests(toolkit::RawInput&, WindowInputState&);  // before a frame
  void show(const toolkit::PlatformOutput&, const toolkit::WindowInfo&);

 private:
  using Request = screen_reader::Request;
  void tell(screen_reader::KeyStroke);
  bool edits(const Request&, toolkit::RawInput&, WindowInputState&);

  toolkit::Context ctx_;
  screen_reader::Bridge bridge_;
  std::deque<Request> waiting_;
  bool in_password_ = false;
};

}
