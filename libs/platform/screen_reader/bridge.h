#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/screen_reader/requests.h"
#include "platform/screen_reader/tree.h"

namespace screen_reader {

// Tells screen readers and other assistive programs what the window shows, over AT-SPI 2, from a thread of its own. No
// call waits for that thread or for a reader. Without a session bus nobody ever listens.
class Bridge {
 public:
  // `wake` is called on the bridge's thread when somebody begins to listen, stops, or asks for something.
  Bridge(std::string program, std::function<void()> wake);
  ~Bridge();

  bool is_active() const;  // somebody listens
  void show(Tree);
  void tell_key(KeyStroke);
  std::vector<Request> take_requests();
  std::vector<KeyAnswer> take_key_answers();  // in any order; some never come

 private:
  std::shared_ptr<struct Exchange> exchange_;
};

}
