#include "ui/sidebar/sidebar_header.h"

#include <algorithm>

#include "local/prefs/applied.h"
#include "store/permissions.h"
#include "style/palette.h"
#include "text/format/service_labels.h"
#include "ui/invite/invite_dialog.h"
#include "ui/quick_switcher/quick_switcher.h"
#include "ui/sidebar/server_header_menu.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/painted_shapes.h"
#include "ui/widgets/shades.h"

namespace ui::sidebar {
namespace {

constexpr float SIDE = 8;

FontSpec display(float size) {
  return {size, FontFamily::named("display")};
}

// Over a banner the title is white on its own shadow.
struct Ink {
  Colour text, shadow;

  explicit Ink(float banner)
      : text(banner > 0 ? palette::WHITE : palette::current().header_primary),
        shadow(palette::black(uint8_t(std::clamp(banner * 150, 0.f, 255.f)))) {}
};

std::optional<Seal> seal_of(const Guild& guild) {
  switch (format::guild_badge(guild)) {
  case format::GuildBadge::Community:
    return Seal::Plain;
  case format::GuildBadge::BoostedCommunity:
    return Seal::Boosted;
  case format::GuildBadge::Verified:
    return Seal::Verified;
  case format::GuildBadge::None:
    break;
  }
  return {};
}

}

void draw_server_header(App& app, Ui& ui, const Rect& bar, const Guild& guild, float banner) {
  constexpr float HEIGHTS[] = {28, 34, 40}, BADGE_ROOM = 28, CHEVRON_ROOM = 22, INVITE_BUTTON = 32;
  const std::optional<Seal> seal = seal_of(guild);
  const float badge_room = seal ? BADGE_ROOM : 0;
  const float wanted = text_width(ui, guild.name, display(16)) + badge_room + SIDE + CHEVRON_ROOM + 6;
  const bool may_invite = store::guild_permissions(app.store(), guild.id).has(CREATE_INSTANT_INVITE);
  const float widest = bar.width() - 2 * SIDE - (may_invite ? INVITE_BUTTON + 4 : 0);
  const Vec2 size{std::min(widest, wanted), HEIGHTS[size_t(prefs::applied().appearance.ui_density)]};
  const Rect rect = Rect::anchored({bar.min.x + SIDE, bar.center().y}, size, LEFT_CENTER);

  const Response header = ui.interact(rect, Id::of("server_header"), Sense::clicks());
  header.hand().describe(WidgetNode::Button, guild.name);
  const bool open = server_header_menu::is_open(app);
  if (is_lit(header) || open) ui.painter().rect(rect, CornerRadii::same(6), palette::faint(31));

  const Ink ink(banner);
  const float middle = rect.center().y, left = rect.min.x + SIDE + badge_room;
  const float room = rect.max.x - CHEVRON_ROOM - left;
  if (seal) paint_seal_badge(ui, {rect.min.x + 18, middle}, *seal);
  if (banner > 0) paint_line(ui, {left, middle + 1}, guild.name, display(16), ink.shadow, room);
  const Rect title = paint_line(ui, {left, middle}, guild.name, display(16), ink.text, room);

  const Vec2 chevron{std::min(rect.max.x - 12, title.max.x + 12), middle};
  const char* icon = open ? icons::CLOSE : icons::CHEVRON_DOWN;
  if (banner > 0) paint_icon(ui.painter(), chevron + Vec2{0, 1}, icon, 12, ink.shadow);
  paint_icon(ui.painter(), chevron, icon, 12, ink.text);
  if (header.clicked()) server_header_menu::toggle(app, guild.id, rect, bar);

  if (!may_invite) return;
  const Rect corner = Rect::around({bar.max.x - SIDE - INVITE_BUTTON / 2, middle}, {INVITE_BUTTON, INVITE_BUTTON});
  const IconLook look{.glyph = 18, .tooltip = "Invite People", .ink = Shades{ink.text.scaled(0.85f), ink.text}};
  if (icon_button_at(ui, corner, Id::of("invite_people"), icons::INVITE, look).clicked())
    app.later([id = guild.id](App& app) { invite::open_for_server(app, id); });
}

void draw_finder(App& app, Ui& ui, const Rect& bar) {
  constexpr float HEIGHTS[] = {26, 32, 38};
  constexpr Colour FILL{18, 18, 19, 31}, HOVERED{30, 30, 31, 51}, LINE{6, 6, 6, 10};
  const char* text = "Find or start a conversation";
  const Rect rect =
      Rect::around(bar.center(), {bar.width() - 2 * SIDE, HEIGHTS[size_t(prefs::applied().appearance.ui_density)]});
  const ButtonLook look{.kind = ButtonKind::Neutral, .bold = false, .fill = Shades{FILL, HOVERED}, .line = {1, LINE}};
  if (button_at(ui, rect, Id::of("find_conversation"), text, look).clicked()) app.later(quick_switcher::open);
}

void draw_list_title(Ui& ui, const Rect& bar, const Caption& title) {
  ui.painter().text({bar.min.x + 2 * SIDE, bar.center().y}, LEFT_CENTER, title.shown(), display(16),
                    palette::current().header_primary);
}

}
