#pragma once

#include <functional>
#include <memory>

#include "services/updater/update_state.h"

namespace updater {

// Looks for a new version a minute after the start, every six hours and on request, on a thread of its own.
class Updater {
 public:
  // Null: this copy isn't installed, or its build names no release repository. `changed` is called on any thread.
  static std::unique_ptr<Updater> start(std::function<void()> changed);
  ~Updater();  // doesn't wait for a running check

  UpdateState snapshot() const;
  void check_now();  // even fetches a version again that was taken back

  bool auto_update() const { return auto_update_; }
  void set_auto_update(bool on);

  struct Shared;
  explicit Updater(std::shared_ptr<Shared>);

 private:
  std::shared_ptr<Shared> shared_;
  bool auto_update_;
};

}
