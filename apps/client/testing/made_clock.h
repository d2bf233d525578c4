#pragma once

#include <chrono>

namespace testing {

// While it stands, the clocks of the whole program go on only when told (and a microsecond with each look). Afterwards
// they run on from there, so that none ever goes back. Tests alone have it: made_clock_test.cpp replaces the C
// library's.
class MadeClock {
 public:
  MadeClock();
  ~MadeClock();
  MadeClock(const MadeClock&) = delete;

  void pass(std::chrono::duration<double>);
};

}
