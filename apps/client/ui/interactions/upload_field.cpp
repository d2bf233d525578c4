#include "ui/interactions/upload_field.h"

#include <algorithm>

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "style/fonts.h"
#include "style/palette.h"
#include "text/sentence.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/entry_ids.h"
#include "ui/widgets/error_line.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"

namespace ui::interactions {
namespace {

void draw_zone_icon(Ui& ui, const char* icon) {
  const Rect line = ui.allocate({ui.available_width(), 20}).rect;
  paint_icon(ui.painter(), line.center(), icon, 20, palette::current().header_primary);
  ui.space(8);
}

void centered_label(Ui& ui, const Caption& text, float size, Colour colour) {
  const float width = ui.available_width();
  const GalleyRef galley = ui.painter().layout(text.shown(), fonts::plain(size), colour, width - 24);
  const Rect line = ui.allocate({width, galley->rect.size().y}).rect;
  ui.painter().galley({line.center().x - galley->rect.size().x / 2, line.min.y}, galley, colour);
}

bool draw_browse_line(Ui& ui, const UploadField& field) {
  const palette::Palette& colours = palette::current();
  const FontSpec font = fonts::plain(16);
  const auto sentence = field.input.max_files == 1 ? i18n::pieces_of("Drop file here or {browse}")
                                                   : i18n::pieces_of("Drop files here or {browse}");
  const Caption browse = "browse";
  float width = 0;
  for (const auto& [text, is_gap] : sentence)
    width += caption_size(ui.painter(), is_gap ? browse.shown() : text, font).x;
  bool clicked = false;
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {};
    ui.space(std::max(0.f, (ui.available_width() - width) / 2));
    for (const auto& [text, is_gap] : sentence) {
      if (is_gap)
        ui.enabled_if(field.enabled,
                      [&](Ui& ui) { clicked = inline_link(ui, browse, font, colours.text_link).clicked(); });
      else
        label(ui, text, font, colours.text_muted);
    }
  });
  return clicked;
}

// True: its remove badge was clicked. The badge is always there for the keyboard, and seen when the chip is pointed at.
bool draw_file_chip(Ui& ui, const Rect& rect, Id id, const FileUpload& file, bool is_large, bool enabled) {
  const palette::Palette& colours = palette::current();
  const float icon = is_large ? 32 : 24, left = rect.min.x + 9 + icon + 12;
  ui.painter().rect(rect, CornerRadii::same(8), colours.bg_floating, {1, colours.border});
  paint_icon(ui.painter(), {rect.min.x + 9 + icon / 2, rect.center().y}, icons::DOCUMENT, 0.8f * icon,
             colours.interactive_normal);
  paint_line(ui, {left, rect.center().y}, file.name.empty() ? i18n::translate("Unknown file") : file.name,
             fonts::medium(is_large ? 16 : 12), colours.header_primary, rect.max.x - 9 - left);
  if (!enabled) return false;
  const Rect badge = Rect::from_size({rect.max.x - 22, rect.min.y - 6}, {28, 28});
  const bool is_seen = ui.pointer_over(rect.united(badge)) || ui.ctx().has_focus(id);
  const IconLook look{.glyph = 16,
                      .tooltip = "Remove",
                      .fill = is_seen ? Shades{colours.bg_tertiary, colours.bg_secondary} : NO_FILL,
                      .ink = is_seen ? Shades{colours.interactive_normal, colours.danger} : Shades{},
                      .radius = 8,
                      .line = is_seen ? LineStyle{1, colours.border} : LineStyle{}};
  return icon_button_at(ui, badge, id, icons::DELETE, look).clicked();
}

void draw_file_grid(Ui& ui, const UploadField& field) {
  constexpr float ROW = 50, GAP = 8, EDGE = 12;
  const std::vector<FileUpload>& files = field.input.files;
  if (files.empty()) return;
  const Rect grid = ui.allocate({ui.available_width(), float((files.size() + 1) / 2) * ROW - GAP + EDGE}).rect;
  const Vec2 chip{(grid.width() - 2 * EDGE - GAP) / 2, ROW - GAP};
  EntryIds ids(ui, field.id, files.size());
  std::optional<size_t> removed;
  for (size_t i = 0; i < files.size(); ++i) {
    const Vec2 at = grid.min + Vec2{EDGE + float(i % 2) * (chip.x + GAP), float(i / 2) * ROW};
    if (draw_file_chip(ui, Rect::from_size(at, chip), ids[i], files[i], false, field.enabled)) removed = i;
  }
  if (!removed) return;
  ids.erase(field.input.files, *removed);
  field.error.clear();
}

bool draw_drop_zone(Ui& ui, const UploadField& field) {
  const palette::Palette& colours = palette::current();
  bool wants_to_browse = false;
  ui.set_min_width(ui.available_width());
  ui.space(24);
  if (field.is_dragged_over) {
    draw_zone_icon(ui, icons::UPLOAD);
    centered_label(ui, "Drop here to upload", 16, colours.header_primary);
  } else if (field.input.files.size() < field.input.max_files) {
    draw_zone_icon(ui, icons::UPLOAD);
    wants_to_browse = draw_browse_line(ui, field);
    ui.space(8);
    centered_label(ui, upload_hint(field.input, field.limit_mib), 12, colours.text_muted);
  } else {
    draw_zone_icon(ui, icons::CHECK);
    centered_label(ui, "File upload limit reached", 16, colours.header_primary);
    ui.space(8);
    centered_label(ui, "Remove some files to upload new ones.", 12, colours.text_muted);
  }
  ui.space(24);
  draw_file_grid(ui, field);
  return wants_to_browse;
}

}

std::string types_text(const UploadInput& input) {
  constexpr const char* CATEGORIES[] = {"image", "video", "audio"};  // the other names are file endings
  std::vector<std::string> names = input.type_names;
  for (const char* category : CATEGORIES) std::ranges::replace(names, category, i18n::translate(category));
  if (names.size() < 2) return names.empty() ? "" : names[0];
  const std::string first = fmt::to_string(fmt::join(names.begin(), names.end() - 1, ", "));
  return names.size() == 2 ? i18n::translate_format("{first} or {last}", {{"first", first}, {"last", names.back()}})
                           : i18n::translate_format("{first}, or {last}", {{"first", first}, {"last", names.back()}});
}

std::string upload_hint(const UploadInput& input, uint64_t limit_mib) {
  struct Hint {
    const char *any_type, *with_types;
  };
  constexpr Hint ONE{"Upload a file under {size} MB.", "Upload 1 {types} file under {size} MB."};
  constexpr Hint UP_TO{"Upload up to {max} files under {size} MB.",
                       "Upload up to {max} {types} files under {size} MB."};
  constexpr Hint EXACTLY{"Upload {max} files under {size} MB.", "Upload {max} {types} files under {size} MB."};
  constexpr Hint BETWEEN{"Upload {min}–{max} files under {size} MB.",
                         "Upload {min}–{max} {types} files under {size} MB."};
  const size_t least = input.min_files, most = input.max_files;
  const Hint hint = most == 1 ? ONE : least < 2 ? UP_TO : least == most ? EXACTLY : BETWEEN;
  return i18n::translate_format(input.type_names.empty() ? hint.any_type : hint.with_types,
                                {{"min", least}, {"max", most}, {"types", types_text(input)}, {"size", limit_mib}});
}

std::string add_upload_files(UploadInput& input, const std::vector<FileUpload>& files) {
  if (input.files.size() + files.size() > input.max_files) {
    if (input.max_files == 1) return std::string(i18n::translate("Too many uploads! You can upload up to 1 file."));
    return i18n::translate_format("Too many uploads! You can upload up to {n} files.", {{"n", input.max_files}});
  }
  if (!std::ranges::all_of(files, [&](const FileUpload& file) { return accepts(input, file); }))
    return i18n::translate_format("Invalid file type. File must be {types}.", {{"types", types_text(input)}});
  input.files.insert(input.files.end(), files.begin(), files.end());
  return {};
}

bool draw_upload_field(Ui& ui, const UploadField& field) {
  const palette::Palette& colours = palette::current();
  bool wants_to_browse = false;
  if (field.input.max_files == 1 && field.input.files.size() == 1) {
    const Rect chip = ui.allocate({ui.available_width(), 50}).rect;
    if (draw_file_chip(ui, chip, field.id, field.input.files[0], true, field.enabled)) {
      field.input.files.clear();
      field.error.clear();
    }
  } else {
    const Frame zone{.corners = CornerRadii::same(8),
                     .fill = field.is_dragged_over ? colours.bg_floating : palette::black(colours.light ? 10 : 31),
                     .line = {1, field.error.empty() ? palette::faint(51) : colours.danger}};
    zone.show(ui, [&](Ui& ui) { wants_to_browse = draw_drop_zone(ui, field); });
  }
  if (!field.error.empty()) {
    ui.space(8);
    error_line(ui, field.error);
  }
  return wants_to_browse;
}

}
