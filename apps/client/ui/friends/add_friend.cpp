/*
 * Draws the page for adding friends: a field for a username with its send button, then a card that
 * opens the list of public servers. The typed name lives in the app's state, so it lasts from one
 * draw to the next. draw_name_row sends the request and leaves the name in place;
 * request_by_name_sent clears it when the matching event comes in. Until then it can still be
 * corrected and sent again.
 */
#include "ui/friends/add_friend.h"

#include <string>

#include "app/people/friend_changes.h"
#include "base/text/characters.h"
#include "discord/addresses.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/keyboard.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/focus_at_end.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/tooltips.h"

namespace ui::friends {
namespace {

struct NewFriend {
  std::string name;
};

void draw_name_row(App& app, Ui& ui, std::string& name) {
  constexpr Id FIELD = Id::of("add_friend_name");
  // A trimmed copy, taken before the field below edits `name`. A name of nothing but spaces ends
  // up empty, which disables the button.
  const std::string wanted(text::trim(name));
  // Has to be asked before the field is shown: no earlier response means that the field is new on
  // screen.
  const bool has_appeared = !ui.ctx().last_response(FIELD);
  take_words(app.ctx(), FIELD);
  const Caption send_request = "Send Friend Request";
  // Measured ahead of the button because the field comes first in the row and must leave this much
  // free.
  const float button_room = caption_size(ui.painter(), send_request.shown(), fonts::bold(14)).x + 48;
  frames::sunken({12, 8, 8, 8}).show(ui, [&](Ui& ui) {
    ui.row([&](Ui& ui) {
      const std::string_view hint = i18n::translate("Enter a username");
      const Response field = TextEdit{.text = name,
                                      .name = hint,
                                      .id = FIELD,
                                      .width = ui.available_width() - button_room,
                                      .font = fonts::plain(16),
                                      .hint = std::string(hint)}
                                 .show(ui);
      // Takes the focus just when the field appears, and not if something else holds it, so it
      // doesn't pull the user away from another input.
      if (has_appeared && !ui.ctx().focused()) field.request_focus();
      // Enter makes the field give up its focus. Checking for both tells this apart from a click
      // elsewhere, which also ends the focus but must not send anything.
      const bool entered = field.lost_focus() && ui.input().key_pressed(Key::Enter);
      ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
        const ButtonLook look{.enabled = !wanted.empty(),
                              .busy = app::is_requesting_friend(app, wanted),
                              .min_size = {button_width(ui, send_request), 32}};
        if (!button(ui, send_request, look).clicked() && !entered) return;
        focus_to_replace(ui.ctx(), FIELD, name);  // the name stays until the service has accepted it
        // Enter gets here with an empty name too, as it goes round the disabled button. The field
        // then gets its focus back, but nothing is sent.
        if (!wanted.empty()) app::request_friend(app, wanted);
      });
    });
  });
}

// The service's own list of public servers.
void draw_discovery_card(Ui& ui) {
  const auto& colours = palette::current();
  ui.set_max_width(310);
  const Response card = list_row(ui, {.name = i18n::translate("Explore Discoverable Servers"),
                                      .height = 56,
                                      .kind = WidgetNode::Link,
                                      .radius = 8,
                                      .inset = {1, 1},
                                      .fill = Shades{colours.bg_secondary, colours.bg_hover},
                                      .line = {1, colours.border}});
  const Rect& rect = card.rect;
  const float middle = rect.center().y;
  const Rect picture = Rect::around({rect.min.x + 28, middle}, {32, 32});
  ui.painter().rect(picture, CornerRadii::same(8), palette::GREEN);
  paint_icon(ui.painter(), picture.center(), icons::SEARCH, 16, palette::WHITE);
  // The 40 are the gap of 12 after the picture and 28 at the right end, where the arrow begins 22
  // from the edge. A long translation therefore stops 6 before it.
  paint_fitted_caption(ui, {picture.max.x + 12, middle}, LEFT_CENTER, i18n::translate("Explore Discoverable Servers"),
                       fonts::bold(15), colours.header_primary, rect.max.x - picture.max.x - 40);
  paint_icon(ui.painter(), {rect.max.x - 16, middle}, icons::CHEVRON_RIGHT, 12, colours.interactive_normal);

  tooltip(card, i18n::translate_format("Opens on {host}", {{"host", discord::addresses::WEB_HOST}}));
  if (card.clicked()) ui.ctx().open_url(std::string(discord::addresses::WEB) + "/discovery/servers");
}

}

void draw_add_friend(App& app, Ui& ui) {
  const auto& colours = palette::current();
  ui.spacing() = {};
  label(ui, "Add Friend", fonts::bold(20), colours.header_primary);
  ui.space(8);
  label(ui, "You can add friends with their Discord usernames.", fonts::plain(14), colours.text_muted);
  ui.space(16);
  draw_name_row(app, ui, app.state<NewFriend>().name);
  separator(ui, 24);
  label(ui, "Other Places to Make Friends", fonts::bold(20), colours.header_primary);
  ui.space(8);
  label(ui,
        "Don’t have a username on hand? Check out our list of public servers that includes everything from gaming to "
        "cooking, music, anime and more.",
        fonts::plain(16), colours.text_normal);
  ui.space(16);
  draw_discovery_card(ui);
}

void request_by_name_sent(App& app, const events::FriendRequestSent& event) {
  std::string& name = app.state<NewFriend>().name;
  // The name was trimmed when it was sent, so it is trimmed again to compare: " anna " in the
  // field matches a request for "anna". A different name is left alone.
  if (text::trim(name) == event.name && app::has_arrived(app, event)) name.clear();  // or the next one is being typed
}

}
