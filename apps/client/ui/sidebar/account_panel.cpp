/*
 * Draws the panel with the user's own picture, name and status, and the buttons for microphone,
 * headphones, activity sharing and settings. draw_account_panel lays out the buttons from the
 * right edge and leaves the rest of the width to the account area. One Plate, built from the store
 * on each call, gives all the parts their colours. The account area has to be drawn first, because
 * its nameplate is painted on the whole panel and the buttons go on top of it. Clicks change
 * nothing while drawing: they are handed to app.later.
 */
#include "ui/sidebar/account_panel.h"

#include <string>

#include "app/account/own_status.h"
#include "app/account/session.h"
#include "app/settings/account_document.h"
#include "app/settings/plugins.h"
#include "app/wishes/settings.h"
#include "calls/voice_call.h"
#include "local/prefs/notifications.h"
#include "store/custom_status.h"
#include "store/store.h"
#include "store/voice_states.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/service_labels.h"
#include "ui/accounts/own_popout.h"
#include "ui/sidebar/voice_members.h"
#include "ui/voice_menu/voice_menu.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/nameplate.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/theme_gradient.h"
#include "ui/widgets/tooltips.h"

namespace ui::sidebar {
namespace {

// GROUP is the toggle of 32, a seam of 1 and a chevron of 16. draw_voice_group gives the chevron
// whatever the toggle and the seam leave, so changing BUTTON alone also changes the chevron's
// width.
constexpr float AVATAR = 32, BUTTON = 32, GROUP = 49, GAP = 8, TO_EDGE = 13;
constexpr Colour ALERT{218, 62, 68, 255}, RED_WASH{27, 8, 8, 31}, RED_WASH_HOVERED{48, 14, 15, 56};

// The colours of the account panel, which depend on the user's nameplate.
struct Plate {
  // Separate from `colour`, because a nameplate can come without a known colour. Then ink and wash
  // follow the nameplate, while the hover fill and the colour behind the dot fall back to the
  // palette.
  bool is_worn = false;
  std::optional<Colour> colour;

  // With no user yet, or no nameplate, both fields keep their defaults and the panel uses its
  // ordinary colours.
  explicit Plate(const store::Store& store) {
    if (!store->me || nameplate_url(*store->me).empty()) return;
    is_worn = true;
    if (const auto rgb = nameplate_color(*store->me)) colour = colour_math::from_rgb(*rgb);
  }
  Colour hovered() const { return colour ? colour->scaled(0.2f) : palette::current().bg_hover; }
  // The fill behind a muted microphone or headphones.
  Colour wash(bool lit) const {
    // On a nameplate the wash is a translucent black rather than the red one, and hovering makes
    // it stronger: 84 instead of 56.
    if (is_worn) return palette::black(lit ? 84 : 56);
    return lit ? RED_WASH_HOVERED : RED_WASH;
  }
  Colour ink(bool lit) const {
    const auto& colours = palette::current();
    // On a nameplate the ink depends only on the light or dark theme, not on `lit`, so there
    // hovering shows in the fill alone.
    if (is_worn) return colours.light ? palette::black(230) : palette::WHITE.scaled(230.f / 255);
    return lit ? colours.header_primary : colours.interactive_normal;
  }
  // The colour behind the presence dot. The nameplate gets stronger to the right.
  Colour behind(const Ui& ui, const Rect& panel, Vec2 at) const {
    const Colour plain = theme_surface_colour(ui.ctx(), at, Pane::Tinted, palette::current().bg_secondary_alt);
    if (!colour) return plain;
    // The share of the nameplate's colour grows from 0.1 at the left edge to 0.4 at the right. The
    // dot sits 39 from the left, so in a panel 300 wide it gets 0.1 + 0.3 * 39 / 300, about 0.14.
    // The lower limit of 1 keeps a panel without width from dividing by zero.
    return colour_math::mix(plain, *colour, 0.1f + 0.3f * (at.x - panel.min.x) / std::max(panel.width(), 1.f));
  }
};

// Paints the custom status, or else the name of the presence. `at` is the left end of the line at
// its vertical middle. An emoji moves it 18 to the right and takes the same 18 from `width`, so
// the text still ends at the same edge.
void paint_own_status(Ui& ui, const store::Store& store, Vec2 at, float width) {
  const auto& colours = palette::current();
  const auto custom = store->me ? store::custom_status(store, store->me->id) : std::nullopt;
  if (custom)
    if (const auto emoji = emoji_image_url(custom->emoji.id, custom->emoji.name, custom->emoji.animated)) {
      constexpr float EMOJI = 14;
      Image{.uri = *emoji}.paint(ui, Rect::from_size({at.x, at.y - EMOJI / 2}, {EMOJI, EMOJI}));
      at.x += EMOJI + 4;
      width -= EMOJI + 4;
    }
  // An empty own status counts as "online". The label is also used when the custom status has an
  // emoji but no text, so the emoji then stands before the presence name.
  const std::string_view status = store->own_status.empty() ? "online" : std::string_view(store->own_status);
  const std::string text(custom && !custom->text.empty() ? custom->text : format::status_label(status));
  paint_line(ui, at, text, fonts::medium(12), colours.interactive_normal, width);
}

// Picks one of three texts in order of priority. Hovering shows the username even while the
// connection is down; otherwise the state of the connection replaces the status until it is
// Connected.
void paint_second_line(App& app, Ui& ui, Vec2 at, float width, bool hovered) {
  const store::Store& store = app.store();
  const Colour colour = palette::current().interactive_normal;
  const app::Connection connection = app.state<app::Session>().connection;
  if (hovered && store->me)
    paint_line(ui, at, store->me->username, fonts::medium(12), colour, width);
  else if (connection == app::Connection::Connected)
    paint_own_status(ui, store, at, width);
  else
    paint_line(ui, at, i18n::translate(app::name_of(connection)), fonts::medium(12), colour, width);
}

// `right` is where the account area must end, just before the microphone. Only this area reacts to
// the pointer, though the nameplate is painted on the whole panel.
void draw_account(App& app, Ui& ui, const Rect& panel, float right, const Plate& plate) {
  const store::Store& store = app.store();
  const auto& colours = palette::current();
  const float middle = panel.center().y;
  const Rect area{{panel.min.x + 8, middle - 23.5f}, {right, middle + 23.5f}};
  const Response account = ui.interact(area, Id::of("panel_account"), Sense::clicks());
  const bool hovered = is_lit(account);
  account.hand().describe(WidgetNode::Button, store->me ? display_name(*store->me) : i18n::translate("Account"),
                          format::status_label(app::own_status(app)));
  const Rect opener{panel.min, {area.max.x, panel.max.y}};  // not the buttons beside it, which open menus of their own
  // `opener` is captured by value because the function runs later, when this call's locals are
  // gone.
  if (account.clicked()) app.later([opener](App& app) { accounts::own_popout::toggle(app, opener); });
  if (const std::string& trouble = app.state<app::Session>().trouble; !trouble.empty())
    tooltip(account, std::string_view(trouble));
  // The order matters: the nameplate lies at the bottom, the hover fill tints it, and the picture
  // and the texts come on top.
  if (store->me) paint_nameplate(ui, panel, 8, *store->me, {.row = NameplateLook::Account, .hovered = hovered});
  if (hovered) ui.painter().rect(area, CornerRadii::same(4), plate.hovered());

  const Rect avatar = Rect::from_size({panel.min.x + 12, middle - AVATAR / 2}, {AVATAR, AVATAR});
  const Vec2 name{avatar.max.x + 8, middle - 8.5f}, second{name.x, middle + 11.5f};
  // The name starts 52 from the panel's left edge: 12 of margin, 32 of picture and 8 of gap. Both
  // lines of text share this width.
  const float width = area.max.x - name.x;
  if (store->me) {
    paint_avatar(ui, avatar, *store->me, {.moving = hovered});
    paint_avatar_decoration(ui, avatar, *store->me, hovered);
    if (voice_call::is_speaking(app, store->me->id)) paint_speaking_ring(ui.painter(), avatar);
    const Vec2 dot = avatar.max - Vec2{5, 5};
    // The dot's centre lies 5 inside the picture's lower right corner, and its radius is 5, so it
    // touches both edges. The colour behind it is worked out for that very point, because the
    // nameplate's share changes across the panel.
    paint_presence_dot(ui.painter(), dot, 5, app::shown_status(app, store->me->id), plate.behind(ui, panel, dot));
    paint_person_name(ui, name, display_name(*store->me), fonts::medium(16), *store->me, colours.header_primary, width);
  } else {
    const std::string_view connecting = i18n::translate("Connecting…");
    // Until the store knows the user, a placeholder takes the same places, so nothing shifts when
    // the user arrives.
    paint_avatar(ui, avatar, "", connecting);
    paint_line(ui, name, connecting, fonts::medium(16), colours.header_primary, width);
  }
  paint_second_line(app, ui, second, width, hovered);
}

// The texts and actions in which the two voice buttons differ. `turn_off` and `turn_on` name what
// a click does, `imposed` is for silence by the server alone, and `imposed_too` for silence by
// both. `menu` also goes into the widget ids, which keeps the two groups apart.
struct VoiceButton {
  const char *icon, *icon_off;
  const char *turn_off, *turn_on, *imposed, *imposed_too;
  void (*toggle)(App&);
  const char* options;
  voice_menu::Kind menu;
};
constexpr VoiceButton MICROPHONE{icons::MICROPHONE,       icons::MICROPHONE_OFF, "Mute My Microphone",
                                 "Unmute My Microphone",  "Server Muted",        "Server Muted, and Muted by You",
                                 voice_call::toggle_mute, "Input Options",       voice_menu::Kind::Input};
constexpr VoiceButton HEADPHONES{icons::HEADPHONES,
                                 icons::DEAFENED,
                                 "Deafen",
                                 "Undeafen",
                                 "Server Deafened",
                                 "Server Deafened, and Deafened by You",
                                 voice_call::toggle_deafen,
                                 "Output Options",
                                 voice_menu::Kind::Output};

// The two causes are independent and can both hold. Either one gives the red crossed-out icon, but
// only `by_self` gives the wash.
struct Silenced {
  bool by_self = false, by_server = false;
};

// A toggle button, and the chevron that opens its menu.
void draw_voice_group(App& app, Ui& ui, const Rect& group, const VoiceButton& button, Silenced silenced,
                      const Plate& plate) {
  const bool off = silenced.by_self || silenced.by_server;
  const auto fill = [&](bool lit) { return silenced.by_self ? plate.wash(lit) : lit ? plate.hovered() : Colour{}; };

  const Rect left = Rect::from_size(group.min, {BUTTON, BUTTON});
  const Response toggle = ui.interact(left, Id::of("panel_toggle", button.menu), Sense::clicks());
  const char* imposed = silenced.by_self ? button.imposed_too : button.imposed;
  // The server's silence is named first. For the microphone, server only gives "Server Muted",
  // both give "Server Muted, and Muted by You", the user alone gives "Unmute My Microphone", and
  // neither gives "Mute My Microphone".
  const char* what = silenced.by_server ? imposed : off ? button.turn_on : button.turn_off;
  const bool stands_alone = group.width() <= BUTTON;
  // The right corners stay square where the chevron follows, so the two halves read as one button.
  const float right_corners = stands_alone ? 8 : 0;
  ui.painter().rect(left, {.nw = 8, .ne = right_corners, .sw = 8, .se = right_corners}, fill(is_lit(toggle)));
  paint_icon(ui.painter(), left.center(), off ? button.icon_off : button.icon, 20,
             off ? ALERT : plate.ink(is_lit(toggle)));
  tooltip(toggle.hand(), what);
  // The described name differs from the tooltip: it stays "Mute My Microphone" when the user
  // mutes, and the state "on" tells the change. Switching both would say "Unmute, on".
  const char* heard = silenced.by_server ? imposed : button.turn_off;
  toggle.describe(WidgetNode::Toggle, i18n::translate(heard), silenced.by_self ? "on" : "off");
  if (toggle.clicked()) app.later(button.toggle);

  if (stands_alone) return;
  const Rect right{{left.max.x + 1, group.min.y}, group.max};
  const Response chevron = ui.interact(right, Id::of("panel_more", button.menu), Sense::clicks());
  const bool is_open = voice_menu::is_open(app, button.menu), lit = is_open || is_lit(chevron);
  ui.painter().rect(right, {.ne = 8, .se = 8}, fill(lit));
  paint_icon(ui.painter(), right.center(), is_open ? icons::CHEVRON_UP : icons::CHEVRON_DOWN, 12,
             off ? ALERT : plate.ink(lit));
  chevron.hand().describe(WidgetNode::Button, i18n::translate(button.options));
  if (!is_open) tooltip(chevron, button.options);
  // Runs on each draw of the chevron, clicked or not, so the menu code gets the group's current
  // rectangle.
  voice_menu::keep_beside(app, button.menu, group);
  // `button` is captured by reference and used after this call. That works because MICROPHONE and
  // HEADPHONES live as long as the program; a VoiceButton made on the stack would dangle.
  if (chevron.clicked()) app.later([&button, group](App& app) { voice_menu::toggle(app, button.menu, group); });
}

// The button of the plug-in GameActivityToggle.
void draw_activity_button(App& app, Ui& ui, Vec2 center, const Plate& plate) {
  const bool is_shared = app::read_bool_setting(app, "show_current_game", true);
  const IconLook look{.glyph = 20,
                      .tooltip = is_shared ? "Sharing your activity (click to stop)"
                                           : "Not sharing your activity (click to share)",
                      .fill = is_shared ? Shades{.lit = plate.hovered()} : Shades{plate.wash(false), plate.wash(true)},
                      .ink = is_shared ? Shades{plate.ink(false), plate.ink(true)} : Shades{ALERT, ALERT},
                      .radius = 8};
  if (icon_button_at(ui, Rect::around(center, {BUTTON, BUTTON}), Id::of("panel_game_activity"), icons::PLAYING, look)
          .clicked())
    app.later([is_shared](App& app) { app::write_setting(app, "show_current_game", !is_shared); });
  // The stroke is painted after the button, or the button's fill would cover it.
  if (!is_shared) ui.painter().segment(center - Vec2{8, 8}, center + Vec2{8, 8}, {2, ALERT});
}

void draw_settings_button(App& app, Ui& ui, Vec2 center, const Plate& plate) {
  const IconLook look{.glyph = 20,
                      .tooltip = "User Settings",
                      .fill = Shades{.lit = plate.hovered()},
                      .ink = Shades{plate.ink(false), plate.ink(true)},
                      .radius = 8};
  if (icon_button_at(ui, Rect::around(center, {BUTTON, BUTTON}), Id::of("panel_settings"), icons::SETTINGS, look)
          .clicked())
    app.later(wishes::OpenUserSettings{});
}

}

void draw_account_panel(App& app, Ui& ui, const Rect& panel) {
  const auto& voice = app.state<prefs::SelfVoice>();
  const Plate plate(app.store());
  // Everything is measured leftwards from `right`: settings, then activity if present, then
  // headphones, then microphone.
  const float middle = panel.center().y, right = panel.max.x - TO_EDGE;
  const bool has_activity_button = app::plugin_settings(app, app::plugins::GAME_ACTIVITY_TOGGLE);
  const Vec2 settings{right - BUTTON / 2, middle}, activity{settings.x - BUTTON - GAP, middle};
  // The top left corner of the leftmost round-off button, activity or settings. The voice groups
  // are placed from here, so leaving out the activity button moves them 40 to the right.
  const Vec2 corner = (has_activity_button ? activity : settings) - Vec2{BUTTON / 2, BUTTON / 2};
  // In a narrow sidebar, the name gets the room of the chevrons: what their menus offer is also in the settings.
  constexpr float ROOM_FOR_NAME = 80;
  // The left side is where the account area would end with both chevrons shown, the right side is
  // 132. Without the activity button that takes a panel at least 291 wide (291 - 45 - 114 = 132),
  // with it 331.
  const bool has_room = corner.x - 2 * (GROUP + GAP) - panel.min.x >= 12 + AVATAR + 8 + ROOM_FOR_NAME;
  const float group = has_room ? GROUP : BUTTON;
  const Rect headphones = Rect::from_size(corner - Vec2{group + GAP, 0}, {group, BUTTON});
  const Rect microphone = Rect::from_size(headphones.min - Vec2{group + GAP, 0}, {group, BUTTON});
  const store::VoiceFlags flags = voice_call::own_voice_flags(app);
  draw_account(app, ui, panel, microphone.min.x - GAP, plate);
  // Deafening also silences the microphone, so with self_mute false and self_deaf true both groups
  // are drawn as switched off by the user.
  draw_voice_group(app, ui, microphone, MICROPHONE, {voice.self_mute || voice.self_deaf, flags.server_imposed}, plate);
  draw_voice_group(app, ui, headphones, HEADPHONES, {voice.self_deaf, flags.server_deafened}, plate);
  if (has_activity_button) draw_activity_button(app, ui, activity, plate);
  draw_settings_button(app, ui, settings, plate);
}

}
