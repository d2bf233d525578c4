#include "ui/friends/friend_row.h"

#include "app/messages/send_message.h"
#include "app/people/friend_changes.h"
#include "store/presences.h"
#include "store/relationships.h"
#include "store/users.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/friends/activity_line.h"
#include "ui/friends/friend_menu.h"
#include "ui/friends/names.h"
#include "ui/profile/popout_host.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::friends {
namespace {

constexpr float SIDE = 10, AVATAR = 32, BUTTON_RADIUS = 18, BUTTON_STEP = 46, BUTTONS_ROOM = 120;

struct Button {
  const char* icon;  // none: three dots
  const char* tooltip;
  std::optional<Colour> hovered{};
};

Response draw_round_button(Ui& ui, Vec2 center, Id id, const Button& button) {
  const auto& colours = palette::current();
  const Shades ink{colours.interactive_normal, button.hovered.value_or(colours.interactive_hover)};
  const IconLook look{.glyph = 17,
                      .tooltip = button.tooltip,
                      .fill = Shades{colours.bg_secondary, colours.bg_secondary},
                      .ink = ink,
                      .radius = BUTTON_RADIUS};
  const Rect rect = Rect::around(center, {2 * BUTTON_RADIUS, 2 * BUTTON_RADIUS});
  const Response response = icon_button_at(ui, rect, id, button.icon ? button.icon : "", look);
  if (!button.icon)
    for (const float y : {-5.f, 0.f, 5.f}) ui.painter().circle(center + Vec2{0, y}, 1.8f, ink.when(is_lit(response)));
  return response;
}

class Row {
 public:
  Row(App& app, Ui& ui, const Person& person)
      : app_(app),
        ui_(ui),
        relation_(person.relation),
        id_(person.id),
        user_(user_of(app.store(), id_)),
        row_(ui.interact(ui.allocate({ui.available_width(), PERSON_ROW}).rect, Id::of("friend_row", id_),
                         Sense::clicks())) {}

  bool draw(bool with_line) {
    const auto& colours = palette::current();
    const Rect& rect = row_.rect;
    const bool lit = row_.contains_pointer() || row_.has_focus();
    if (!ui_.is_visible(rect)) return lit;
    if (lit)
      ui_.painter().rect(rect, CornerRadii::same(8), colours.bg_hover);
    else if (with_line)
      ui_.painter().segment({rect.min.x + SIDE, rect.min.y + 0.5f}, {rect.max.x - SIDE, rect.min.y + 0.5f},
                            {1, palette::faint(31)});
    const std::string name = display_name(app_.store(), id_);
    row_.hand().describe(WidgetNode::Button, name);
    draw_person(name, lit);
    if (!draw_buttons()) use();
    return lit;
  }

 private:
  void draw_person(std::string_view name, bool lit) {
    const auto& colours = palette::current();
    const Rect avatar = paint_person(ui_, row_.rect, user_, lit);
    if (relation_ == RelationshipType::Friend) {
      const Vec2 dot = avatar.max - Vec2{4, 4};
      Colour ground = theme_surface_colour(ui_.ctx(), dot, Pane::Base, colours.bg_primary);
      if (lit) ground = colour_math::over(colours.bg_hover, ground);
      paint_presence_dot(ui_.painter(), dot, 5, store::status_with_mobile(app_.store(), id_), ground);
    }
    const float left = avatar.max.x + 12, middle = row_.rect.center().y;
    const float width = row_.rect.max.x - BUTTONS_ROOM - left;
    const Rect shown = paint_line(ui_, {left, middle - 9}, name, fonts::bold(16), colours.header_primary, width);
    const float x = paint_bot_tag(ui_, {shown.max.x + 4, middle - 9}, user_);
    paint_worn_tag(ui_, {x + 4, middle - 9}, user_, left + width);
    if (relation_ == RelationshipType::Friend)
      paint_activity_line(ui_, app_.store(), id_, {left, middle + 10}, width);
    else
      paint_line(ui_, {left, middle + 10}, user_.username, fonts::plain(14), colours.text_muted, width);
  }

  Vec2 button_center(int number) const {
    return {row_.rect.max.x - SIDE - BUTTON_RADIUS - BUTTON_STEP * float(number), row_.rect.center().y};
  }

  Response draw_button(int number, const Button& button) {
    name_next(ui_, display_name(user_));
    return draw_round_button(ui_, button_center(number), Id::of("friend_btn", id_, number), button);
  }

  // A spinner in place of the buttons, while the answer to one of them is awaited.
  void draw_waiting() {
    const bool has_two = relation_ == RelationshipType::Incoming || relation_ == RelationshipType::Friend;
    const float shift = has_two ? BUTTON_STEP / 2 : 0;
    const Vec2 center = button_center(0) - Vec2{shift, 0};
    ui_.painter().circle(center, BUTTON_RADIUS, palette::current().bg_secondary);
    paint_spinner(ui_, Rect::around(center, {18, 18}), palette::current().interactive_normal);
  }

  // From the left, as Tab goes. True: one was pressed.
  bool draw_buttons() {
    const bool is_friend = relation_ == RelationshipType::Friend;
    if (is_friend ? app::is_ending_friendship(app_, id_) : app::is_changing_friendship(app_, id_)) {
      draw_waiting();
      return false;
    }
    const auto change = [&](bool add) {
      app_.later([id = id_, add](App& app) { app::change_friendship(app, id, add, "Friends"); });
      return true;
    };
    if (is_friend) {
      if (draw_button(1, {icons::BUBBLE, "Message"}).clicked()) return message();
      if (!draw_button(0, {nullptr, "More"}).clicked()) return false;
      friend_menu::open(app_, id_, button_center(0) + Vec2{-BUTTON_RADIUS, BUTTON_RADIUS + 4});
      return true;
    }
    const Colour danger = palette::current().danger;
    const char* refuse = relation_ == RelationshipType::Incoming   ? "Ignore Request"
                         : relation_ == RelationshipType::Outgoing ? "Cancel"
                                                                   : "Unblock";
    const bool may_accept = relation_ == RelationshipType::Incoming;
    if (may_accept && draw_button(1, {icons::CHECK, "Accept", palette::GREEN}).keeps_place().clicked())
      return change(true);
    return draw_button(0, {icons::CLOSE, refuse, danger}).keeps_place().clicked() && change(false);
  }

  bool message() {
    app_.later([id = id_](App& app) { app::message_user(app, id); });
    return true;
  }

  void use() {
    const Vec2 at = row_.pointer_pos().value_or(row_.rect.center());
    if (row_.secondary_clicked()) friend_menu::open(app_, id_, at);
    if (!row_.clicked()) return;
    if (relation_ == RelationshipType::Friend)
      message();
    else if (user_.id == id_)
      app_.later([user = user_, at](App& app) { profile::toggle_user_popout(app, user, {}, at + Vec2{12, -40}); });
  }

  App& app_;
  Ui& ui_;
  const RelationshipType relation_;
  const Snowflake id_;
  const User& user_;
  const Response row_;
};

}

const User& user_of(const store::Store& store, Snowflake id) {
  static const User UNKNOWN;
  const User* user = store::user(store, id);
  const auto* relationship = store::relationship(store, id);
  if (!user && relationship && relationship->user) user = &*relationship->user;
  return user ? *user : UNKNOWN;
}

Rect paint_person(Ui& ui, const Rect& row, const User& user, bool moving) {
  const Rect avatar = Rect::from_size({row.min.x + SIDE, row.center().y - AVATAR / 2}, {AVATAR, AVATAR});
  paint_avatar(ui, avatar, user, {.moving = moving});
  paint_avatar_decoration(ui, avatar, user, moving);
  return avatar;
}

bool draw_friend_row(App& app, Ui& ui, const Person& person, bool with_line) {
  return Row(app, ui, person).draw(with_line);
}

}
