#include "app/file_choice.h"

#include <mutex>

#include "app/toasts.h"
#include "toolkit/context.h"

namespace app {
namespace {

// The dialog answers on a thread of its own.
struct Answers {
  struct Box {
    std::mutex lock;
    std::vector<Action> waiting;
  };
  std::shared_ptr<Box> box = std::make_shared<Box>();
};

}

void choose_files(App& app, const i18n::Caption& title, std::function<void(App&, const Paths&)> chosen,
                  const file_dialog::Wanted& wanted) {
  const auto answered = [box = app.state<Answers>().box, ctx = app.ctx(), chosen](Result<Paths> files) {
    const std::scoped_lock held(box->lock);
    box->waiting.push_back([chosen, files = std::move(files)](App& app) {
      if (!files)
        toast_error(app, i18n::translate_format("Couldn't open the file dialog: {e}", {{"e", files.error().text}}));
      else if (!files->empty())
        chosen(app, *files);
    });
    ctx.request_redraw();
  };
  if (const Paths& preset = app.state<PresetFileChoice>().files; !preset.empty()) return answered(preset);
  file_dialog::open(std::string(title.shown()), answered, wanted);
}

void take_chosen_files(App& app, toolkit::Context&) {
  auto& box = *app.state<Answers>().box;
  const std::scoped_lock held(box.lock);
  for (Action& action : std::exchange(box.waiting, {})) app.later(std::move(action));
}

}
