#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "app/app.h"
#include "media/image_upload.h"
#include "platform/file_dialog.h"
#include "text/i18n.h"

namespace app {

using Paths = std::vector<std::filesystem::path>;

template <class What> using Taker = std::function<void(App&, const What&)>;  // called between frames

// Opens the desktop's file dialog, in place of one that is still open. The callback isn't called if the user cancels,
// or has left the account. If the dialog can't be opened, a toast says so.
void choose_files(App&, const i18n::Caption& title, Taker<Paths>, const file_dialog::Wanted& = {});
void choose_place(App&, const i18n::Caption& title, const std::string& file_name,
                  const Taker<std::filesystem::path>&);  // where a file is saved

// Pictures in a form that the service accepts. Shrinking a photo takes seconds, so another thread does it. If a picture
// can't be used, a toast says why.
struct PictureLimits {
  uint32_t longest_side;
  size_t most_bytes;
};
struct ChosenPicture {
  std::filesystem::path file;
  media::ImageUpload upload;
};
void choose_picture(App&, const i18n::Caption& title, PictureLimits, const Taker<ChosenPicture>&);
void choose_pictures(App&, const i18n::Caption& title, PictureLimits, const Taker<ChosenPicture>&);  // taken one by one
bool reads_pictures(App&);  // some are still being read

// For tests: files in here are chosen without a dialog, and pictures are read at once.
struct PresetFileChoice {
  Paths files;
};

}
