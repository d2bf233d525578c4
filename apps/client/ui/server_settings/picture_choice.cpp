/*
 * Lets the user choose a picture for the open settings window, and paints the prompt over a
 * picture that can be changed.
 */
#include "ui/server_settings/picture_choice.h"

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/settings_frame/requests.h"

namespace ui::server_settings {

void choose_picture(App& app, const Caption& title, PictureLimits limits,
                    std::function<void(App&, media::ImageUpload)> chosen) {
  // Remembers which opening of the window asked, so a window closed and opened again doesn't get
  // the old answer.
  const auto take = [=, asked = settings_frame::opening(app)](App& app, const app::ChosenPicture& picture) {
    if (settings_frame::opening(app) == asked) chosen(app, picture.upload);
  };
  app::choose_picture(app, title, limits, take);
}

void paint_change_prompt(Ui& ui, const Rect& picture, const Caption& words, float text_size) {
  TextJob job = TextJob::single(std::string(words.shown()), fonts::bold(text_size), palette::WHITE);
  job.align = Align::Center;
  const GalleyRef lines = ui.painter().layout(std::move(job));
  ui.painter().circle(picture.center(), picture.width() / 2, palette::black(150));
  // Subtracting the text's own centre puts it in the middle, wherever its rectangle starts.
  ui.painter().galley(picture.center() - lines->rect.center(), lines, palette::WHITE);
}

}
