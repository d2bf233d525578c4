#include "app/frame_costs.h"

#include <algorithm>
#include <cstdlib>

namespace app {

FrameCosts::FrameCosts() : is_measured(std::getenv("TALVERNO_PERF") != nullptr) {}

void FrameCosts::add(std::string name, double value) {
  const auto sum = std::ranges::find(sums, name, &Sum::name);
  if (sum == sums.end()) return sums.push_back({std::move(name), value});
  sum->value += value;
}

void FrameCosts::add_time(const char* name, std::chrono::steady_clock::time_point since) {
  if (is_measured)
    add(name, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - since).count());
}

TimedSection::TimedSection(App& app, const char* name) : costs_(app.state<FrameCosts>()), name_(name) {}

TimedSection::~TimedSection() {
  costs_.add_time(name_, start_);
}

}
