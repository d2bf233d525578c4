#include "app/file_choice.h"

#include "app/mailbox.h"
#include "app/toasts.h"
#include "base/text/utf8.h"

namespace app {
namespace {

struct PicturesBeingRead {
  size_t choices = 0;
};

void read_pictures(const Mailbox& post, const Paths& files, PictureLimits limits,
                   const std::function<void(App&, const ChosenPicture&)>& chosen) {
  for (const std::filesystem::path& file : files) {
    auto upload = media::read_image_upload(file, limits.longest_side, limits.most_bytes);
    const std::string name = files.size() > 1 ? text::make_utf8(file.filename().string()) + ": " : "";
    post([=, upload = std::move(upload)](App& app) {
      upload ? chosen(app, {file, *upload}) : toast_error(app, name + upload.error().text);
    });
  }
}

void choose(App& app, const i18n::Caption& title, PictureLimits limits,
            const std::function<void(App&, const ChosenPicture&)>& chosen, bool several) {
  const auto read = [=](App& app, const Paths& files) {
    if (!app.state<PresetFileChoice>().files.empty())
      return read_pictures([&](const Action& action) { action(app); }, files, limits, chosen);
    ++app.state<PicturesBeingRead>().choices;
    run_in_thread(app, "talverno-attach", [=](const Mailbox& post) {
      read_pictures(post, files, limits, chosen);
      post([](App& app) { --app.state<PicturesBeingRead>().choices; });
    });
  };
  choose_files(app, title, read,
               {.several = several,
                .kind = std::string(i18n::translate("Images")),
                .extensions = {"png", "jpg", "jpeg", "gif", "webp"}});
}

}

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

void choose_picture(App& app, const i18n::Caption& title, PictureLimits limits,
                    std::function<void(App&, const ChosenPicture&)> chosen) {
  choose(app, title, limits, chosen, false);
}

void choose_pictures(App& app, const i18n::Caption& title, PictureLimits limits,
                     std::function<void(App&, const ChosenPicture&)> chosen) {
  choose(app, title, limits, chosen, true);
}

bool reads_pictures(App& app) {
  return app.state<PicturesBeingRead>().choices > 0;
}

}
