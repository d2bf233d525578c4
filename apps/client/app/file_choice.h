#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "app/app.h"
#include "app/forms.h"
#include "media/image_upload.h"
#include "platform/file_dialog.h"
#include "text/i18n.h"

namespace app {

using Paths = std::vector<std::filesystem::path>;

// Who has asked for files, and takes them. As soon as `is_there` says no, the desktop's dialog closes by itself, as it
// does when the account is left: so nobody answers a question that nobody asks any more.
template <class What> struct Asker {
  Asker(std::function<bool(App&)> is_there, std::function<void(App&, const What&)> take)
      : is_there(std::move(is_there)), take(std::move(take)) {}

  template <class Find, class Callback>
  Asker(const WhileOpen<Find, Callback>& form)
      : is_there([form](App& app) { return form.find_open(app) != nullptr; }), take(form) {}

  std::function<bool(App&)> is_there;
  std::function<void(App&, const What&)> take;  // between frames
};

// Opens the desktop's file dialog. Nothing is taken when the user cancels. A dialog that can't be opened is told by a
// toast. A second one of the same title, as after a double click, takes the place of the first.
void choose_files(App&, const i18n::Caption& title, Asker<Paths>, const file_dialog::Wanted& = {});
void choose_place(App&, const i18n::Caption& title, const std::string& file_name,
                  Asker<std::filesystem::path>);  // where a file is saved

void close_abandoned_dialogs(App&, toolkit::Context&);  // in every frame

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
void choose_picture(App&, const i18n::Caption& title, PictureLimits, Asker<ChosenPicture>);
void choose_pictures(App&, const i18n::Caption& title, PictureLimits, Asker<ChosenPicture>);  // taken one by one
bool reads_pictures(App&);                                                                    // some are still to come

// For tests: while it holds files, they are the answer, no dialog opens and pictures are read at once.
struct PresetFileChoice {
  Paths files;
};

}
