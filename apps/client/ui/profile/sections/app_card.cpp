#include "ui/profile/sections/app_card.h"

#include <algorithm>

#include "app/messages/outgoing_mentions.h"
#include "store/presences.h"
#include "style/fonts.h"
#include "ui/profile/full_profile_tabs.h"
#include "ui/profile/header/profile_banner.h"
#include "ui/profile/sections/body_sections.h"
#include "ui/profile/sections/dates_and_roles.h"
#include "ui/profile/sections/mutual_lists.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/tooltips.h"

namespace ui::profile {
namespace {

constexpr float BANNER = 212, RADIUS = 12, SIDE = 24;

void draw_picture(App& app, Ui& ui, const ShownPerson& shown, Vec2 center) {
  constexpr float SIZE = 120, DOT = 12;
  const Rect avatar = Rect::around(center, {SIZE, SIZE});
  ui.painter().circle(center, SIZE / 2 + 6, shown.behind);
  paint_avatar(ui, avatar, shown.user);
  paint_presence_dot(ui.painter(), avatar.max - Vec2{18, 18}, DOT, store::status_with_mobile(app.store(), shown.id()),
                     shown.behind);
  const Response picture = ui.interact(avatar, Id::of("bot_avatar", shown.id()), Sense::clicks());
  if (picture.hand().describe(WidgetNode::Button, i18n::translate("View Avatar")).clicked())
    app.later([user = shown.user](App& app) { view_avatar(app, user); });
}

void draw_buttons(App& app, Ui& ui, const ShownPerson& shown, Vec2 right_top) {
  constexpr float HEIGHT = 34;
  const std::string_view add = i18n::translate("Add App");
  const float width = caption_size(ui.painter(), add, fonts::medium(14)).x + 50;
  const Shades fill{palette::faint(41), palette::faint(61)};
  const Colour ink = shown.colours.header_primary;
  const Rect adding = Rect::from_size(right_top - Vec2{width, 0}, {width, HEIGHT});
  if (button_at(ui, adding, Id::of("add_app", shown.id()), "Add App",
                {.icon = icons::ADD, .icon_room = 22, .bold = false, .fill = fill, .ink = ink})
          .clicked())
    ui.ctx().open_url(add_app_url(shown.id()));
  const Rect writing = Rect::from_size(adding.min - Vec2{HEIGHT + 8, 0}, {HEIGHT, HEIGHT});
  const IconLook look{.glyph = 15, .tooltip = "Message", .fill = fill, .ink = Shades{ink, ink}, .radius = 8};
  if (icon_button_at(ui, writing, Id::of("message_app", shown.id()), icons::BUBBLE, look).clicked())
    app.later([user = shown.id()](App& app) { leave_for_conversation(app, user); });
}

void draw_names(Ui& ui, const ShownPerson& shown) {
  const auto& colours = shown.colours;
  const Rect row = ui.allocate({ui.available_width(), 30}).rect;
  const Vec2 left{row.min.x, row.center().y};
  const Rect name =
      paint_person_name(ui, left, shown.name(), fonts::bold(24), shown.user, colours.header_primary, row.width() - 60);
  paint_bot_tag(ui, {name.max.x + 8, left.y}, shown.user);
  ui.label(Text(app::user_handle(shown.user)).font(fonts::plain(14)).colour(colours.header_primary));
}

}

void draw_app_card(App& app, Ui& ui, const ShownPerson& shown, std::optional<Section>& section) {
  const Vec2 screen = ui.ctx().screen_rect().size();
  const Rect card = ui.allocate({std::min(screen.x - 40, 600.f), std::min(screen.y - 80, 620.f)}).rect;
  const float border = shown.theme ? 2 : 1, band = card.min.y + BANNER;
  ui.painter().add(framed_card_shape(
      card, shown.theme, {.corners = CornerRadii::same(RADIUS), .border = shown.theme ? border : 0, .band = BANNER}));
  paint_banner(ui, shown, {card.min + Vec2{border, border}, {card.max.x - border, band}}, RADIUS - border);
  draw_picture(app, ui, shown, {card.min.x + border + 84, band});
  draw_buttons(app, ui, shown, {card.max.x - SIDE, band + 14});

  // "Bio" takes the place of the activities, which applications don't have.
  if (section != Section::MutualServers || shown.error) section = Section::Activity;
  std::vector<ProfileTab> tabs{{Section::Activity, std::string(i18n::translate("Bio"))}};
  if (shown.profile)
    tabs.push_back({Section::MutualServers, count_label(shown.profile->mutual_guilds.size(), "{n} Mutual Servers",
                                                        "1 Mutual Server", "{n} Mutual Servers")});
  const Rect body{{card.min.x + SIDE, card.min.y + 282}, card.max - Vec2{SIDE, 20}};
  ui.child({.rect = body}, [&](Ui& ui) {
    ui.spacing().y = 4;
    draw_names(ui, shown);
    ui.space(14);
    ui.row([&](Ui& ui) { draw_tabs(ui, shown.colours, tabs, section); });
    const float line = ui.cursor().y - 4;
    ui.painter().segment({body.min.x, line}, {body.max.x, line}, {1, palette::current().border});
    const ScrollArea area{.id = Id::of("app_card_tab", shown.id(), *section),
                          .max_size = {body.width(), body.max.y - ui.cursor().y}};
    area.show(ui, [&](Ui& ui) {
      ui.spacing().y = 0;
      if (shown.is_loading()) return draw_loading(ui, 20);
      if (section == Section::MutualServers) return draw_mutual_servers(app, ui, shown);
      draw_bio(app, ui, shown);
      draw_app_membership(app, ui, shown);
    });
  });
  const Vec2 corner{card.max.x - border - 24, card.min.y + border + 24};
  const BannerButton close{.icon = icons::CLOSE, .tooltip = "Close"};
  if (banner_button(ui, Rect::around(corner, {32, 32}), Id::of("app_card_close"), close).clicked()) popout::close(ui);
}

}
