#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "base/result.h"

// The desktop's own dialog for choosing files.
namespace file_dialog {

// Called on another thread. No files: the user cancelled.
using Answered = std::function<void(base::Result<std::vector<std::filesystem::path>>)>;

// The error where no desktop portal answers.
inline constexpr char NO_PORTAL[] =
    "no desktop portal answers. Install xdg-desktop-portal and the part for your desktop, such as "
    "xdg-desktop-portal-gtk.";

struct Wanted {
  bool several = true;
  std::string kind{};                     // what the dialog calls the extensions
  std::vector<std::string> extensions{};  // without the dot; none: any file
};

// A dialog on the screen. Destroying this closes the dialog, and then `Answered` isn't called.
class Dialog {
 public:
  virtual ~Dialog() = default;
};

void stay_above(void* x11_window);  // for dialogs that are opened from now on
[[nodiscard]] std::unique_ptr<Dialog> open(const std::string& title, Answered, const Wanted& = {});
[[nodiscard]] std::unique_ptr<Dialog> save(const std::string& title, const std::string& file_name,
                                           Answered);  // answers with one file: where to save

}
