#pragma once

#include <filesystem>
#include <functional>
#include <vector>

#include "app/app.h"
#include "media/image_upload.h"
#include "platform/file_dialog.h"
#include "text/i18n.h"

namespace app {

using Paths = std::vector<std::filesystem::path>;

// Opens the desktop's file dialog. `chosen` runs between frames, maybe long after its screen was left, but not after a
// change of account, and not when the user cancels. A dialog that can't be opened is told by a toast.
void choose_files(App&, const i18n::Caption& title, std::function<void(App&, const Paths&)> chosen,
                  const file_dialog::Wanted& = {});

// Pictures in a form that the service takes. To shrink a photo takes seconds, so it is done beside the interface. One
// that can't be used is told by a toast.
struct PictureLimits {
  uint32_t longest_side;
  size_t most_bytes;
};
struct ChosenPicture {
  std::filesystem::path file;
  media::ImageUpload upload;
};
void choose_picture(App&, const i18n::Caption& title, PictureLimits,
                    std::function<void(App&, const ChosenPicture&)> chosen);
void choose_pictures(App&, const i18n::Caption& title, PictureLimits,
                     std::function<void(App&, const ChosenPicture&)> chosen);  // for each of them
bool reads_pictures(App&);                                                     // some are still to come

// For tests: while it holds files, they are the answer, no dialog opens and pictures are read at once.
struct PresetFileChoice {
  Paths files;
};

}
