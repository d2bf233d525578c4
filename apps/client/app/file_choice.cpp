#include "app/file_choice.h"

#include <list>
#include <memory>

#include "app/mailbox.h"
#include "app/toasts.h"
#include "base/text/utf8.h"

namespace app {
namespace {

struct OpenDialog {
  uint64_t number;
  std::string title;
  std::function<bool(App&)> is_there;
  std::unique_ptr<file_dialog::Dialog> dialog{};
};

struct OpenDialogs {
  std::list<OpenDialog> all;
  uint64_t last = 0;
};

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

void choose(App& app, const i18n::Caption& title, PictureLimits limits, Asker<ChosenPicture> asker, bool several) {
  const auto read = [=, taken = std::move(asker.take)](App& app, const Paths& files) {
    if (!app.state<PresetFileChoice>().files.empty())
      return read_pictures([&](const Action& action) { action(app); }, files, limits, taken);
    ++app.state<PicturesBeingRead>().choices;
    run_in_thread(app, "talverno-attach", [=](const Mailbox& post) {
      read_pictures(post, files, limits, taken);
      post([](App& app) { --app.state<PicturesBeingRead>().choices; });
    });
  };
  choose_files(app, title, {std::move(asker.is_there), read},
               {.several = several,
                .kind = std::string(i18n::translate("Images")),
                .extensions = {"png", "jpg", "jpeg", "gif", "webp"}});
}

// `open` is called with the title and with who hears the answer.
void show(App& app, const i18n::Caption& title, Asker<Paths> asker, const auto& open) {
  auto& dialogs = app.state<OpenDialogs>();
  const uint64_t number = ++dialogs.last;
  const auto answered = [post = mailbox(app), number, take = std::move(asker.take)](Result<Paths> files) {
    post([=, files = std::move(files)](App& app) {
      std::erase_if(app.state<OpenDialogs>().all, [&](const OpenDialog& one) { return one.number == number; });
      if (!files)
        toast_error(app, i18n::translate_format("Couldn't open the file dialog: {e}",
                                                {{"e", i18n::translate(files.error().text.c_str())}}));
      else if (!files->empty())
        take(app, *files);
    });
  };
  if (const Paths& preset = app.state<PresetFileChoice>().files; !preset.empty()) return answered(preset);
  const std::string shown(title.shown());
  std::erase_if(dialogs.all, [&](const OpenDialog& one) { return one.title == shown; });
  dialogs.all.push_back({number, shown, std::move(asker.is_there), open(shown, answered)});
}

}

void choose_files(App& app, const i18n::Caption& title, Asker<Paths> asker, const file_dialog::Wanted& wanted) {
  show(app, title, std::move(asker), [&](const std::string& title, const file_dialog::Answered& answered) {
    return file_dialog::open(title, answered, wanted);
  });
}

void choose_place(App& app, const i18n::Caption& title, const std::string& file_name,
                  Asker<std::filesystem::path> asker) {
  const auto take = [taken = std::move(asker.take)](App& app, const Paths& places) { taken(app, places.front()); };
  show(app, title, {std::move(asker.is_there), take},
       [&](const std::string& title, const file_dialog::Answered& answered) {
         return file_dialog::save(title, file_name, answered);
       });
}

void close_abandoned_dialogs(App& app, toolkit::Context&) {
  std::erase_if(app.state<OpenDialogs>().all, [&](const OpenDialog& one) { return !one.is_there(app); });
}

void choose_picture(App& app, const i18n::Caption& title, PictureLimits limits, Asker<ChosenPicture> asker) {
  choose(app, title, limits, std::move(asker), false);
}

void choose_pictures(App& app, const i18n::Caption& title, PictureLimits limits, Asker<ChosenPicture> asker) {
  choose(app, title, limits, std::move(asker), true);
}

bool reads_pictures(App& app) {
  return app.state<PicturesBeingRead>().choices > 0;
}

}
