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

// Opens the desktop's file dialog, in place of the one before it. Nothing is taken when the user cancels, nor once the
// account is left. A dialog that can't be opened is told by a toast.
void choose_files(App&, const i18n::Caption& title, Taker<Paths>, const file_dialog::Wanted& = {});
void choose_place(App&, const i18n::Caption& title, const std::string& file_name,
                  const Taker<std::filesystem::path>&);  // where a file is saved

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
void choose_picture(App&, const i18n::Caption& title, PictureLimits, const Taker<ChosenPicture>&);
void choose_pictures(App&, const i18n::Caption& title, PictureLimits, const Taker<ChosenPicture>&);  // taken one by one
bool reads_pictures(App&);  // some are still to come

// For tests: while it holds files, they are the answer, no dialog opens and pictures are read at once.
struct PresetFileChoice {
  Paths files;
};

}
