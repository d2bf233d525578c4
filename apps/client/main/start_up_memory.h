#pragma once

#include <cstddef>
#include <optional>

namespace toolkit {
class Context;
}

namespace client {

// Gives the system back what only the start has needed: free memory, and the pages of code that has run once.
class StartUpMemory {
 public:
  void hand_back_when_due(toolkit::Context&);  // in every frame after the first picture

 private:
  std::optional<double> shown_at_;
  size_t times_done_ = 0;
};

}
