/*
 * Draws one icon button that shows how the user stands with a person and changes it on a click. A
 * friend gets a small menu with the removal entry, and others are sent a request through
 * ask_friend. Both ways pass on the same place name, WHERE.
 */
#include "ui/profile/header/friend_button.h"

#include "app/people/friend_changes.h"
#include "app/wishes/people.h"
#include "store/relationships.h"
#include "ui/context_menu/context_menu.h"
#include "ui/profile/header/profile_banner.h"
#include "ui/widgets/icons.h"

namespace ui::profile {
namespace {

constexpr const char* WHERE = "User Profile";  // as the service names this place

void toggle_menu(App& app, Snowflake user, const Rect& button) {
  const popout::Popout place{.id = "profile_friend_menu", .side = popout::Side::Right, .opener = button, .width = 144};
  // The entries are built in a callback, which therefore captures the user id by value.
  context_menu::toggle(app, place, [=](App&) {
    return context_menu::MenuItems{{.label = "Remove Friend", .action = wishes::AskToRemoveFriend{user, WHERE}}};
  });
}

}

void draw_friend_button(App& app, Ui& ui, const Rect& rect, const ShownPerson& shown) {
  const RelationshipType type = store::relationship_type(app.store(), shown.id());
  // Leaves before anything is painted. Space that the caller has already allocated for the button
  // stays empty.
  if (type == RelationshipType::Blocked) return;
  // Any type that is neither friend, outgoing nor blocked falls through to the look and action of
  // "Add Friend".
  const bool is_friend = type == RelationshipType::Friend, is_asked = type == RelationshipType::Outgoing;
  const BannerButton look{.icon = is_friend ? icons::IS_FRIEND : icons::ADD_FRIEND,
                          .tooltip = is_friend  ? "Friend"
                                     : is_asked ? "Friend Request Sent"
                                                : "Add Friend",
                          .round = shown.surface != Surface::Full,
                          .enabled = !is_asked && !app::is_changing_friendship(app, shown.id()),
                          .ink = shown.surface == Surface::Full ? shown.colours.header_primary : palette::WHITE};
  // The surface is part of the id, so the same person can be shown on two surfaces at once without
  // their buttons sharing an id.
  const Id id = Id::of("profile_friend", shown.id(), shown.surface);
  if (!banner_button(ui, rect, id, look).clicked()) return;
  // Copies the rectangle and the friendship as they were drawn, so the action matches the icon
  // that was clicked.
  app.later([=, user = shown.id()](App& app) { is_friend ? toggle_menu(app, user, rect) : ask_friend(app, user); });
}

void ask_friend(App& app, Snowflake user) {
  app::change_friendship(app, user, true, WHERE);
}

}
