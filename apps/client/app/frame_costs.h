#pragma once

#include <chrono>
#include <string>
#include <vector>

#include "app/app.h"

// The cost of the frames since the last report. Measured only with TALVERNO_PERF in the environment.
namespace app {

struct FrameCosts {
  struct Sum {
    std::string name;
    double value = 0;
  };
  static constexpr auto lives = Lives::Program;

  FrameCosts();
  void add(std::string name, double value);
  void add_time(const char* name, std::chrono::steady_clock::time_point since);  // in milliseconds

  const bool is_measured;
  std::vector<Sum> sums;  // in the order of their first appearance
};

// Adds the time for which it exists.
class TimedSection {
 public:
  TimedSection(App&, const char* name);
  ~TimedSection();

 private:
  FrameCosts& costs_;
  const char* name_;
  std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

}
