#pragma once

#include <chrono>

namespace testing {

// While it exists, the clocks of the whole program only advance by `pass`, and by a microsecond each time they are
// read. Afterwards they go on from there, so that no clock ever goes back. Only for tests: made_clock_test.cpp replaces
// functions of the C library.
class MadeClock {
 public:
  MadeClock();
  ~MadeClock();
  MadeClock(const MadeClock&) = delete;

  void pass(std::chrono::duration<double>);
};

}
