#include "app/file_choice.h"

#include "app/mailbox.h"
#include "app/toasts.h"

namespace app {

void choose_files(App& app, const i18n::Caption& title, std::function<void(App&, const Paths&)> chosen,
                  const file_dialog::Wanted& wanted) {
  const auto answered = [post = mailbox(app), chosen](Result<Paths> files) {
    post([chosen, files = std::move(files)](App& app) {
      if (!files)
        toast_error(app, i18n::translate_format("Couldn't open the file dialog: {e}",
                                                {{"e", i18n::translate(files.error().text.c_str())}}));
      else if (!files->empty())
        chosen(app, *files);
    });
  };
  if (const Paths& preset = app.state<PresetFileChoice>().files; !preset.empty()) return answered(preset);
  file_dialog::open(std::string(title.shown()), answered, wanted);
}

file_dialog::Wanted one_picture() {
  return {.several = false,
          .kind = std::string(i18n::translate("Images")),
          .extensions = {"png", "jpg", "jpeg", "gif", "webp"}};
}

}
