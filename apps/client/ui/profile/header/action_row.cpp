/*
 * Draws the button row of a profile, whose shape depends on the relationship to the shown person.
 * With no relationship, the labelled button asks for friendship and a square one opens the
 * conversation. Otherwise the labelled button is the message button, followed by the friend button
 * unless the person is blocked. A menu button ends the row in both cases. Clicks are handed to
 * app.later with copies of the ids and records they need, so they hold no reference to the shown
 * person.
 */
#include "ui/profile/header/action_row.h"

#include "app/people/friend_changes.h"
#include "store/relationships.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/header/friend_button.h"
#include "ui/profile/header/profile_banner.h"
#include "ui/profile/user_menu.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/shades.h"

namespace ui::profile {
namespace {

constexpr Vec2 SQUARE{32, 32};

Response primary_button(Ui& ui, const ShownPerson& shown, const char* icon, const Caption& caption,
                        bool is_busy = false) {
  // A profile theme colours the button, after an adjustment that keeps the white caption readable.
  // Without a theme the accent of the current palette is used.
  const Colour fill =
      shown.theme ? colour_math::contrast_for_white_text(shown.theme->primary) : palette::current().accent;
  Colour darker = fill.scaled(0.81f);
  // Scaling may touch alpha too, so it is put back and both shades stay equally opaque.
  darker.a = fill.a;
  ButtonLook look{.min_size = SQUARE,
                  .icon = icon,
                  .icon_room = 22,
                  .bold = false,
                  .fill = Shades{fill, darker},
                  .line = {1, {20, 20, 20, 20}}};
  // The width is measured from the look itself, so icon and icon room must be set before this. The
  // height stays 32.
  look.min_size.x = button_width(ui, caption, look);
  look.busy = is_busy;
  return button(ui, caption, look);
}

void message(App& app, Snowflake user) {
  app.later([user](App& app) { leave_for_conversation(app, user); });
}

}

void draw_action_row(App& app, Ui& ui, const ShownPerson& shown) {
  const bool is_stranger = store::relationship_type(app.store(), shown.id()) == RelationshipType::None;
  ui.row([&](Ui& ui) {
    ui.spacing().x = 8;
    if (is_stranger) {
      const bool is_asking = app::is_changing_friendship(app, shown.id());
      if (primary_button(ui, shown, icons::ADD_FRIEND, "Add Friend", is_asking).clicked())
        app.later([user = shown.id()](App& app) { ask_friend(app, user); });
      const BannerButton look{
          .icon = icons::BUBBLE, .tooltip = "Message", .round = false, .ink = shown.colours.header_primary};
      if (banner_button(ui, ui.allocate(SQUARE).rect, Id::of("profile_message_full", shown.id()), look).clicked())
        message(app, shown.id());
    } else {
      if (primary_button(ui, shown, icons::BUBBLE, "Message").clicked()) message(app, shown.id());
      // The friend button draws nothing for blocked people, but allocating its square would still
      // leave a gap of 32 in the row, so the type is checked first.
      if (store::relationship_type(app.store(), shown.id()) != RelationshipType::Blocked)
        draw_friend_button(app, ui, ui.allocate(SQUARE).rect, shown);
    }
    // The place is kept in a variable because the menu needs it again as its anchor after a click.
    const Rect more = ui.allocate(SQUARE).rect;
    const BannerButton look{
        .icon = icons::MORE, .tooltip = "More", .round = false, .ink = shown.colours.header_primary};
    if (banner_button(ui, more, Id::of("profile_more_full", shown.id()), look).clicked())
      app.later(
          [user = shown.user, guild = shown.guild, more](App& app) { user_menu::toggle(app, user, guild, more); });
  });
}

}
