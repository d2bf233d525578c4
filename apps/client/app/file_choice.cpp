#include "app/file_choice.h"

#include <memory>

#include "app/mailbox.h"
#include "app/toasts.h"
#include "base/text/utf8.h"

namespace app {
namespace {

struct OpenDialog {
  std::unique_ptr<file_dialog::Dialog> dialog;
};

struct PicturesBeingRead {
  size_t choices = 0;
};

void read_pictures(const Mailbox& post, const Paths& files, PictureLimits limits, const Taker<ChosenPicture>& chosen) {
  for (const std::filesystem::path& file : files) {
    auto upload = media::read_image_upload(file, limits.longest_side, limits.most_bytes);
    const std::string name = files.size() > 1 ? text::make_utf8(file.filename().string()) + ": " : "";
    post([=, upload = std::move(upload)](App& app) {
      upload ? chosen(app, {file, *upload}) : toast_error(app, name + upload.error().text);
    });
  }
}

void choose(App& app, const i18n::Caption& title, PictureLimits limits, const Taker<ChosenPicture>& take,
            bool several) {
  const auto read = [=](App& app, const Paths& files) {
    if (!app.state<PresetFileChoice>().files.empty())
      return read_pictures([&](const Action& action) { action(app); }, files, limits, take);
    ++app.state<PicturesBeingRead>().choices;
    run_in_thread(app, "talverno-attach", [=](const Mailbox& post) {
      read_pictures(post, files, limits, take);
      post([](App& app) { --app.state<PicturesBeingRead>().choices; });
    });
  };
  choose_files(app, title, read,
               {.several = several,
                .kind = std::string(i18n::translate("Images")),
                .extensions = {"png", "jpg", "jpeg", "gif", "webp"}});
}

// `open` is called with the dialog's title and the callback for its answer.
void show(App& app, const i18n::Caption& title, Taker<Paths> take, const auto& open) {
  const auto answered = [post = mailbox(app), take = std::move(take)](Result<Paths> files) {
    post([=, files = std::move(files)](App& app) {
      app.state<OpenDialog>().dialog.reset();
      if (!files)
        toast_error(app, i18n::translate_format("Couldn't open the file dialog: {e}",
                                                {{"e", i18n::translate(files.error().text.c_str())}}));
      else if (!files->empty())
        take(app, *files);
    });
  };
  if (const Paths& preset = app.state<PresetFileChoice>().files; !preset.empty()) return answered(preset);
  app.state<OpenDialog>().dialog = open(std::string(title.shown()), answered);
}

}

void choose_files(App& app, const i18n::Caption& title, Taker<Paths> take, const file_dialog::Wanted& wanted) {
  show(app, title, std::move(take), [&](const std::string& title, const file_dialog::Answered& answered) {
    return file_dialog::open(title, answered, wanted);
  });
}

void choose_place(App& app, const i18n::Caption& title, const std::string& file_name,
                  const Taker<std::filesystem::path>& take) {
  const auto take_first = [=](App& app, const Paths& places) { take(app, places.front()); };
  show(app, title, take_first, [&](const std::string& title, const file_dialog::Answered& answered) {
    return file_dialog::save(title, file_name, answered);
  });
}

void choose_picture(App& app, const i18n::Caption& title, PictureLimits limits, const Taker<ChosenPicture>& take) {
  choose(app, title, limits, take, false);
}

void choose_pictures(App& app, const i18n::Caption& title, PictureLimits limits, const Taker<ChosenPicture>& take) {
  choose(app, title, limits, take, true);
}

bool reads_pictures(App& app) {
  return app.state<PicturesBeingRead>().choices > 0;
}

}
