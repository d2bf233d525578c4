#include "ui/composer/upload_previews.h"

#include <memory>
#include <mutex>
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

struct Preview {
  std::shared_ptr<const bool> is_awaited = std::make_shared<const bool>(true);  // null once the file was read
  drawcore::OwnedTexture picture{};                                             // none: not read yet, or not a picture
};

// Keyed by the files' numbers.
struct Previews {
  std::unordered_map<uint64_t, Preview> all;
};

std::shared_ptr<const drawcore::RgbaImage> read_small(const discord::model::FileUpload& file, size_t most_pixels) {
  constexpr uint64_t LARGEST_SHOWN = 64 << 20;
  const auto* path = std::get_if<std::filesystem::path>(&file.source);
  std::error_code failure;
  if (path && std::filesystem::file_size(*path, failure) > LARGEST_SHOWN) return nullptr;
  const auto bytes = load_bytes(file);
  if (!bytes) return nullptr;
  const auto picture = decoding::shared_helper()->image(**bytes, most_pixels, false);
  return picture ? picture->pixels : nullptr;
}

void make_preview(App& app, const drafts::AttachedFile& upload, const Preview& preview, size_t most_pixels) {
  const std::weak_ptr is_awaited = preview.is_awaited;
  app::run_in_thread(app, "talverno-attach", [=, file = upload.file, number = upload.number](const app::Mailbox& post) {
    static std::mutex one_at_a_time;  // ten photos at once would take hundreds of megabytes
    const std::scoped_lock turn(one_at_a_time);
    if (is_awaited.expired()) return;
    post([number, picture = read_small(file, most_pixels)](App& app) {
      auto& previews = app.state<Previews>().all;
      const auto awaited = previews.find(number);
      if (awaited == previews.end()) return;
      awaited->second.is_awaited.reset();
      if (picture) awaited->second.picture = app.ctx().make_texture("talverno-upload", *picture);
    });
  });
}

}

bool is_picture(const drafts::FileUpload& file) {
  constexpr std::string_view ENDINGS[] = {".png", ".jpg", ".jpeg", ".gif", ".webp", ".bmp"};
  return text::has_ending(file.name, ENDINGS);
}

bool paint_preview(App& app, Ui& ui, const Rect& rect, const drafts::AttachedFile& upload) {
  if (!is_picture(upload.file)) return false;
  const auto [found, is_new] = app.state<Previews>().all.try_emplace(upload.number);
  const Preview& preview = found->second;
  const size_t most_pixels = net_images::pixels_to_keep({.pixels = rect.size() * ui.ctx().pixels_per_point()});
  if (is_new) make_preview(app, upload, preview, most_pixels);
  if (preview.is_awaited)
    paint_spinner(ui, Rect::around(rect.center(), {32, 32}));
  else if (preview.picture)
    Image{.texture = preview.picture.key(), .fit = Image::Inside, .corners = CornerRadii::same(4)}.paint(ui, rect);
  return preview.is_awaited || preview.picture;
}

void forget_preview(App& app, uint64_t number) {
  app.state<Previews>().all.erase(number);
}

}
