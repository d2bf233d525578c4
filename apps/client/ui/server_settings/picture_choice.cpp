#include "ui/server_settings/picture_choice.h"

#include "app/file_choice.h"
#include "app/toasts.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/settings_frame/requests.h"

namespace ui::server_settings {

void choose_picture(App& app, const Caption& title, PictureLimits limits,
                    std::function<void(App&, media::ImageUpload)> chosen) {
  const auto read = [=, visit = settings_frame::visit(app)](App& app, const app::Paths& files) {
    if (settings_frame::visit(app) != visit) return;
    auto picture = media::read_image_upload(files.front(), limits.longest_side, limits.most_bytes);
    if (!picture) return app::toast_error(app, picture.error().text);
    chosen(app, std::move(*picture));
  };
  app::choose_files(app, title, read, app::one_picture());
}

void paint_change_prompt(Ui& ui, const Rect& picture, const Caption& words, float text_size) {
  TextJob job = TextJob::single(std::string(words.shown()), fonts::bold(text_size), palette::WHITE);
  job.align = Align::Center;
  const GalleyRef lines = ui.painter().layout(std::move(job));
  ui.painter().circle(picture.center(), picture.width() / 2, palette::black(150));
  ui.painter().galley(picture.center() - lines->rect.center(), lines, palette::WHITE);
}

}
