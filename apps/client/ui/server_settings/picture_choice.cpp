#include "ui/server_settings/profile/picture_choice.h"

#include "app/file_choice.h"
#include "app/toasts.h"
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

}
