#pragma once

#include <cstddef>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

namespace file_dialog::testing {

// A session bus of its own, which this process uses from now on, with a stand-in for the portal. The test answers the
// file dialogs in the user's place.
class Portal {
 public:
  Portal();
  ~Portal();

  struct Shown {
    std::string title, parent;  // the window, as the portal names it
    bool is_closed = false;     // by the program that asked
  };
  std::vector<Shown> dialogs();  // all since the beginning
  void answer(size_t dialog, const std::filesystem::path&);

 private:
  std::unique_ptr<struct Desktop> desktop_;
};

}
