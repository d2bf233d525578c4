#include "pages.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/name_tags.h"

namespace gallery {

using namespace ui;

namespace {

constexpr const char* STATUSES[] = {"online", "idle", "dnd", "offline", "mobile"};
constexpr const char* NAMES[] = {"Anna", "Béla", "Çınar", "Дарья", "ßeta", "映画", ""};

void draw_avatars(Ui& ui) {
  const Colour behind = palette::current().bg_primary;
  page_title(ui, "People");
  for (const float size : {80.f, 40.f, 32.f, 20.f}) {
    ui.row([&](Ui& ui) {
      for (int i = 0; i < 5; ++i) {
        const Rect rect = ui.allocate({size, size}).rect;
        paint_avatar(ui, rect, "gallery://" + std::to_string(i), "");
        const float inset = size / 8;
        paint_presence_dot(ui.painter(), rect.max - Vec2{inset, inset}, size < 24 ? 4 : size / 8, STATUSES[i], behind);
      }
      for (const char* name : NAMES) paint_avatar(ui, ui.allocate({size, size}).rect, "", name);
    });
  }
}

void draw_servers(Ui& ui) {
  page_title(ui, "Servers");
  for (const IconShape shape : {IconShape::Squircle, IconShape::Round, IconShape::Rounded})
    ui.row([&](Ui& ui) {
      for (int i = 5; i < 9; ++i) {
        const Rect rect = ui.allocate({48, 48}).rect;
        paint_server_icon(ui, rect, "gallery://" + std::to_string(i), "", shape);
        constexpr uint32_t COUNTS[] = {0, 3, 42, 5000};
        paint_count_badge(ui.painter(), rect.max + Vec2{4, 4}, COUNTS[i - 5]);
      }
      for (const char* name : {"Night Owl Club", "x", "The very long name of this"})
        paint_server_icon(ui, ui.allocate({48, 48}).rect, "", name, shape);
    });
}

void draw_tags(Ui& ui) {
  page_title(ui, "Names and tags");
  const auto draw_name = [&](std::string_view name, const User& user, const WornTag& tag) {
    const Rect row = ui.allocate({400, 28}).rect;
    const float y = row.center().y;
    const Rect painted =
        paint_person_name(ui, {row.min.x, y}, name, fonts::medium(16), user, palette::current().header_primary);
    const float x = paint_bot_tag(ui, {painted.max.x + 6, y}, user);
    paint_server_tag(ui, {x + 6, y}, tag);
  };
  draw_name("Anna 🦉", {}, {.text = "OWLS", .badge_url = "gallery://3"});
  draw_name("Helper", {.bot = true}, {.text = "TEA"});
  draw_name("Verified helper", {.bot = true, .public_flags = 1 << 16}, {});
  draw_name("The service", {.system = true}, {});
  for (uint32_t effect = 1; effect <= 8; ++effect) {
    User styled;
    styled.display_name_styles = discord::model::DisplayNameStyle{
        .font_id = 2 + effect, .effect_id = effect, .colors = {0xC979F2, 0xF590BE, 0x5BC9E1}};
    draw_name("A styled name " + std::to_string(effect), styled, {});
  }
}

}

void draw_people(Ui& ui) {
  ui.spacing() = {12, 12};
  draw_avatars(ui);
  ui.space(12);
  draw_servers(ui);
  ui.space(12);
  draw_tags(ui);
}

}
