#include "ui/composer/upload_previews.h"

#include <mutex>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "app/mailbox.h"
#include "base/text/strings.h"
#include "media/decoding/helper.h"
#include "media/net_images/decode_limits.h"
#include "ui/widgets/names.h"

namespace ui::composer {
namespace {

// By the numbers of their files. None: it is on its way; an empty one: there is no picture in the file.
struct Previews {
  std::unordered_map<uint64_t, std::optional<drawcore::OwnedTexture>> pictures;
};

bool is_image_name(std::string_view name) {
  constexpr std::string_view ENDINGS[] = {".png", ".jpg", ".jpeg", ".gif", ".webp", ".bmp"};
  return text::has_ending(name, ENDINGS);
}

std::shared_ptr<const drawcore::RgbaImage> read_small(const discord::model::FileUpload& file, size_t most_pixels) {
  constexpr uint64_t LARGEST_SHOWN = 64 << 20;
  static std::mutex one_at_a_time;  // ten photos at once would take hundreds of megabytes
  const std::scoped_lock turn(one_at_a_time);
  const auto* path = std::get_if<std::filesystem::path>(&file.source);
  std::error_code failure;
  if (path && std::filesystem::file_size(*path, failure) > LARGEST_SHOWN) return nullptr;
  const auto bytes = load_bytes(file);
  if (!bytes) return nullptr;
  const auto picture = decoding::shared_helper()->image(**bytes, most_pixels, false);
  return picture ? picture->pixels : nullptr;
}

void make_preview(App& app, const drafts::AttachedFile& upload, size_t most_pixels) {
  app::run_in_thread(app, "talverno-attach", [=, file = upload.file, number = upload.number](const app::Mailbox& post) {
    post([number, picture = read_small(file, most_pixels)](App& app) {
      auto& pictures = app.state<Previews>().pictures;
      const auto awaited = pictures.find(number);
      if (awaited == pictures.end()) return;
      awaited->second.emplace();
      if (picture) awaited->second = app.ctx().make_texture("talverno-upload", *picture);
    });
  });
}

}

bool paint_preview(App& app, Ui& ui, const Rect& rect, const drafts::AttachedFile& upload) {
  if (!is_image_name(upload.file.name)) return false;
  const auto [preview, is_new] = app.state<Previews>().pictures.try_emplace(upload.number);
  if (is_new)
    make_preview(app, upload, net_images::pixels_to_keep({.pixels = rect.size() * ui.ctx().pixels_per_point()}));
  const auto& picture = preview->second;
  if (!picture)
    paint_spinner(ui, Rect::around(rect.center(), {32, 32}));
  else if (*picture)
    Image{.texture = picture->key(), .fit = Image::Inside, .corners = CornerRadii::same(4)}.paint(ui, rect);
  return !picture || *picture;
}

void forget_preview(App& app, uint64_t number) {
  app.state<Previews>().pictures.erase(number);
}

}
