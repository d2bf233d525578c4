#include "ui/composer/uploads.h"

#include <algorithm>
#include <cerrno>
#include <system_error>
#include <utility>

#include <unistd.h>

#include "app/file_choice.h"
#include "app/mailbox.h"
#include "app/messages/drafts.h"
#include "app/toasts.h"
#include "base/files.h"
#include "base/text/utf8.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/number_texts.h"
#include "toolkit/groups.h"
#include "ui/composer/upload_previews.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"

namespace ui::composer {
namespace {

constexpr size_t MOST_FILES = 10;
constexpr Vec2 CARD{176, 168};
constexpr float AROUND = 12;  // the buttons reach over the cards

using drafts::AttachedFile;

std::vector<AttachedFile>& attached(App& app, Snowflake channel) {
  return app::draft(app, channel).files;
}

// How many of these files fit into a message beside those that it has. If there are too many, one toast says so.
size_t room_beside(App& app, size_t own, size_t files) {
  const size_t room = MOST_FILES - std::min(MOST_FILES, own);
  if (files > room) app::toast_error(app, "You can upload up to 10 files at once.");
  return std::min(files, room);
}

FileUpload file_at(const std::filesystem::path& path) {
  return {path.has_filename() ? text::make_utf8(path.filename().string()) : "file", path};
}

struct FoundFile {
  FileUpload file;
  uint64_t size = 0;
  std::error_code error;
};

// Pictures often come from a temporary folder, which may be gone before they are sent. So small ones are read now; ten
// large ones would take hundreds of megabytes.
FoundFile find_file(const std::filesystem::path& path) {
  constexpr uint64_t SMALL = 4 << 20;
  FoundFile found{.file = file_at(path)};
  found.size = std::filesystem::file_size(path, found.error);
  if (!found.error && access(path.c_str(), R_OK) != 0) found.error = {errno, std::generic_category()};
  if (found.error || found.size > SMALL || !is_picture(found.file)) return found;
  if (auto bytes = files::read(path)) found.file.source = std::make_shared<const std::string>(std::move(*bytes));
  return found;
}

// Finds the file's draft by the file's number, whatever channel is open by now. The file may have been sent or removed
// meanwhile.
void complete(App& app, uint64_t number, FoundFile found) {
  app::for_each_draft(app, [&](Snowflake, drafts::Draft& draft) {
    const auto upload = std::ranges::find(draft.files, number, &AttachedFile::number);
    if (upload == draft.files.end()) return;
    if (!found.error) {
      *upload = {std::move(found.file), found.size, number};
      return;
    }
    draft.files.erase(upload);
    app::toast_error(app, i18n::translate_format("Couldn't read {name}: {e}",
                                                 {{"name", found.file.name}, {"e", found.error.message()}}));
  });
}

Id remove_button_id(const AttachedFile& upload) {
  return Id::of("remove_upload", upload.number);
}

bool draw_remove_button(Ui& ui, const Rect& card, const AttachedFile& upload) {
  const palette::Palette& colours = palette::current();
  const Rect box{{card.max.x - 26, card.min.y - 10}, {card.max.x + 10, card.min.y + 26}};
  const IconLook look{.glyph = 16,
                      .tooltip = "Remove attachment",
                      .fill = Shades{colours.bg_primary, colours.danger},
                      .ink = Shades{colours.danger, palette::WHITE},
                      .line = {1, colours.bg_tertiary}};
  name_next(ui, i18n::translate("Remove attachment"), upload.file.name);
  return icon_button_at(ui, box.grown(-0.5f), remove_button_id(upload), icons::DELETE, look).clicked();
}

// True when the attachment's remove button was clicked.
bool draw_card(App& app, Ui& ui, const AttachedFile& upload) {
  const palette::Palette& colours = palette::current();
  const Rect card = ui.allocate(CARD).rect;
  ui.painter().rect(card.grown(-0.5f), CornerRadii::same(8), colours.bg_secondary, {1, colours.bg_tertiary});

  const Rect preview = Rect::from_size(card.min + Vec2{8, 8}, {160, 108});
  if (!paint_preview(app, ui, preview, upload)) {
    ui.painter().rect(preview, CornerRadii::same(4), colours.bg_secondary_alt);
    paint_icon(ui.painter(), preview.center(), icons::DOCUMENT, 48, colours.text_muted);
  }

  const float room = card.width() - 16;
  Painter text = ui.painter_at(card.intersect(ui.clip_rect()));
  text.text(card.min + Vec2{8, 124}, LEFT_TOP, cut_to_width(ui, upload.file.name, fonts::bold(13), room),
            fonts::bold(13), colours.header_primary);
  if (!upload.is_being_read)
    text.text(card.min + Vec2{8, 142}, LEFT_TOP, format::file_size(upload.size), fonts::plain(12), colours.text_muted);
  return draw_remove_button(ui, card, upload);
}

}

void choose_files(App& app, Snowflake channel) {
  app::choose_files(app, "Upload a file",
                    [=](App& app, const app::Paths& files) { attach_files(app, channel, files); });
}

void attach_files(App& app, Snowflake channel, std::span<const std::filesystem::path> paths) {
  std::vector<FileUpload> files;
  for (const auto& path : paths) files.push_back(file_at(path));
  attach(app, channel, std::move(files));
}

void attach(App& app, Snowflake channel, std::vector<FileUpload> files) {
  if (files.empty()) return;  // for example, only text was pasted
  if (!store::allows(app.store(), channel, ATTACH_FILES))
    return app::toast_error(app, "You don't have permission to attach files");
  files.resize(room_beside(app, attached(app, channel).size(), files.size()));
  std::vector<std::pair<uint64_t, std::filesystem::path>> unread;
  for (FileUpload& file : files) {
    speak(app.ctx(), file.name);
    const auto* path = std::get_if<std::filesystem::path>(&file.source);
    AttachedFile& added =
        attached(app, channel).emplace_back(path ? drafts::attached(file, 0) : drafts::attached(file));
    added.is_being_read = path;
    if (path) unread.emplace_back(added.number, *path);
  }
  if (unread.empty()) return;
  // The disk may be slow, or on another computer. If the user presses Enter meanwhile, the file is sent all the same.
  app::run_for_anybody(app, "talverno-attach", [unread = std::move(unread)](const app::Mailbox& post) {
    for (const auto& [number, path] : unread)
      post([number, found = find_file(path)](App& app) { complete(app, number, found); });
  });
}

FileUpload upload_of(const FileInput& file) {
  return file.path.empty() ? FileUpload{file.name, file.bytes} : file_at(file.path);
}

void attach(App& app, Snowflake channel, std::span<const FileInput> files) {
  std::vector<FileUpload> uploads;
  for (const FileInput& file : files)
    if (!file.path.empty() || file.bytes) uploads.push_back(upload_of(file));
  attach(app, channel, std::move(uploads));
}

void attach(App& app, std::vector<FileUpload>& held, std::span<const FileInput> files) {
  for (const FileInput& file : files.first(room_beside(app, held.size(), files.size())))
    held.push_back(upload_of(file));
}

std::vector<FileUpload> waiting_uploads(App& app, Snowflake channel) {
  std::vector<FileUpload> files;
  for (const AttachedFile& upload : attached(app, channel)) files.push_back(upload.file);
  return files;
}

std::vector<FileUpload> take_uploads(App& app, Snowflake channel) {
  std::vector<FileUpload> files;
  for (AttachedFile& upload : std::exchange(attached(app, channel), {})) {
    forget_preview(app, upload.number);
    files.push_back(std::move(upload.file));
  }
  return files;
}

bool has_uploads(App& app, Snowflake channel) {
  return !attached(app, channel).empty();
}

void draw_uploads(App& app, Ui& ui, Snowflake channel) {
  auto& uploads = attached(app, channel);
  if (uploads.empty()) return;
  std::optional<size_t> removed;
  const Rect strip = ui.allocate({ui.available_width(), CARD.y + 2 * AROUND}).rect;
  // Most mice have only one wheel, and here it has nothing to scroll vertically.
  if (Vec2& wheel = ui.input().scroll_delta; wheel.x == 0 && ui.pointer_over(strip)) std::swap(wheel.x, wheel.y);
  ui.child({.rect = strip}, [&](Ui& ui) {
    const ScrollArea cards{.id = Id::of("uploads", channel), .vertical = false, .horizontal = true, .shrink_y = false};
    cards.show(ui, [&](Ui& ui) {
      const Frame margin{.inner = Margin::same(AROUND)};
      margin.show(ui, [&](Ui& ui) {
        ui.row([&](Ui& ui) {
          ui.spacing().x = 16;
          for (size_t i = 0; i < uploads.size(); ++i)
            if (draw_card(app, ui, uploads[i])) removed = i;
        });
      });
    });
  });
  if (!removed) return;
  const bool by_keys = ui.ctx().has_focus(remove_button_id(uploads[*removed]));
  forget_preview(app, uploads[*removed].number);
  uploads.erase(uploads.begin() + ptrdiff_t(*removed));
  // The focus goes to the next card. In the message box, another Enter would send the remaining files.
  if (by_keys && !uploads.empty())
    ui.ctx().request_focus(remove_button_id(uploads[std::min(*removed, uploads.size() - 1)]));
}

}
