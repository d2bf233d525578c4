#pragma once

#include <filesystem>
#include <functional>
#include <vector>

#include "app/app.h"
#include "platform/file_dialog.h"
#include "text/i18n.h"

namespace app {

using Paths = std::vector<std::filesystem::path>;

// Opens the desktop's file dialog. `chosen` runs between frames, maybe long after its screen was left, but not after a
// change of account, and not when the user cancels. A dialog that can't be opened is told by a toast.
void choose_files(App&, const i18n::Caption& title, std::function<void(App&, const Paths&)> chosen,
                  const file_dialog::Wanted& = {});

file_dialog::Wanted one_picture();

// For tests: while it holds files, they are the answer and no dialog opens.
struct PresetFileChoice {
  Paths files;
};

}
