#pragma once

#include <memory>
#include <thread>

namespace appshell {

// The first picture needs some megabytes at once, and each fresh page costs a trip into the kernel. A thread makes
// those trips while the window opens. When this goes, the allocator hands its pages out next, to the thread that made
// it.
class WarmHeap {
 public:
  WarmHeap();

 private:
  std::unique_ptr<volatile char[]> memory_;
  std::jthread toucher_;
};

}
