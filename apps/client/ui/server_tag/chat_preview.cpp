#include "ui/server_tag/chat_preview.h"

#include "base/carried.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/widgets/emoji_text.h"

extern "C" const base::CarriedFile carried_sample_avatars_png;

namespace ui::server_tag {
namespace {

struct SampleUser {
  std::string_view name;
  Colour colour;
  int avatar;  // its place in the picture, from the left
};
constexpr SampleUser JUNIPER{"Juniper", {0x74, 0x87, 0xF8, 255}, 0}, MOSS{"moss", {0x92, 0xDB, 0xA6, 255}, 1},
    ROWAN{"Rowan", {0xF1, 0xA5, 0x79, 255}, 2}, PEBBLE{"pebble", {0x74, 0x87, 0xF8, 255}, 3};

struct SampleMessage {
  const SampleUser& author;
  const char* text;
  bool wears_tag = false;
};
constexpr SampleMessage MESSAGES[] = {
    {JUNIPER, "who's around tonight?"},   {MOSS, "count me in"},
    {ROWAN, "look at my new tag!", true}, {PEBBLE, "how do I get that?"},
    {ROWAN, "anyone here can wear it"},
};

constexpr float AVATAR = 40;

void paint_sample_avatar(Ui& ui, Vec2 corner, int place) {
  constexpr std::string_view ADDRESS = "bytes://sample-avatars.png";
  if (bool& known = ui.data().get_or_insert<bool>(Id::of("sample_avatars")); !std::exchange(known, true))
    ui.ctx().put_bytes(std::string(ADDRESS), std::string(carried_sample_avatars_png.text()));
  const Image avatar{.uri = std::string(ADDRESS),
                     .uv = Rect::from_size({float(place) / 4, 0}, {0.25f, 1}),
                     .corners = CornerRadii::same(AVATAR / 2)};
  avatar.paint(ui, Rect::from_size(corner, {AVATAR, AVATAR}));
}

}

void paint_chat_preview(Ui& ui, const Rect& box, PaintTag paint_tag) {
  constexpr float INSET = 12, PITCH = 52;
  ui.painter().rect(box, CornerRadii::same(4), palette::current().bg_tertiary);
  Rect row = Rect::from_size(box.min + Vec2{INSET, INSET}, {box.width() - 2 * INSET, AVATAR});
  for (const auto& [author, text, wears_tag] : MESSAGES) {
    const Colour name_colour = palette::legible(author.colour);
    const float faint = palette::legible_opacity(name_colour, 0.2f);
    ui.child({.rect = row, .opacity = wears_tag ? 1 : faint}, [&](Ui& ui) {
      paint_sample_avatar(ui, row.min, author.avatar);
      const Vec2 behind_name = paint_preview_message(ui, row, author.name, name_colour, text);
      if (wears_tag) paint_tag(behind_name);
    });
    row = row.moved({0, PITCH});
  }
}

Vec2 paint_preview_message(Ui& ui, const Rect& row, std::string_view name, Colour name_colour, const char* text) {
  constexpr float INDENT = AVATAR + 12, TAG_ROOM = 68;
  const float room = row.width() - INDENT;
  const Rect shown = paint_line(ui, row.min + Vec2{INDENT, 10}, name, fonts::bold(16), name_colour, room - TAG_ROOM);
  paint_line(ui, row.min + Vec2{INDENT, 30}, i18n::translate(text), fonts::medium(16), palette::current().text_normal,
             room);
  return {shown.max.x + 4, row.min.y + 10};
}

}
