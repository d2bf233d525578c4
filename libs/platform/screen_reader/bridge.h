#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/screen_reader/requests.h"
#include "platform/screen_reader/tree.h"

namespace screen_reader {

// Tells screen readers and other assistive programs what the window shows, over AT-SPI 2, from a thread of its own. No
// call waits for that thread or for a screen reader. Without a session bus, there are never any listeners.
class Bridge {
 public:
  // `wake` is called on the bridge's thread when a program begins or stops listening, or asks for something.
  Bridge(std::string program, std::function<void()> wake);
  ~Bridge();

  bool is_active() const;  // a program listens
  void show(Tree);
  void tell_key(KeyStroke);
  std::vector<Request> take_requests();
  std::vector<KeyAnswer> take_key_answers();  // in any order; some never come

 private:
  std::shared_ptr<struct Exchange> exchange_;
};

}
