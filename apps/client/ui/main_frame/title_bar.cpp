/*
 * Draws the bar at the top of the window: back and forward on the left, tools and window buttons
 * on the right, the name of the current place between them. Space is handed out from the right
 * edge inwards: each drawing step takes the right edge still free and returns the new one. What
 * remains becomes the handle for moving the window and the room for the title. Signing in adds the
 * navigation and tools, and the preference for the system's title bar removes window buttons and
 * handle. Actions that change the app are queued with later, while window commands are sent
 * directly.
 */
#include "ui/main_frame/title_bar.h"

#include <algorithm>
#include <string>

#include "app/account/session.h"
#include "app/navigation.h"
#include "discord/addresses.h"
#include "local/prefs/appearance.h"
#include "media/image_addresses.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/inbox/inbox.h"
#include "ui/settings/updates.h"
#include "ui/widgets/app_logo.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/painted_shapes.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/theme_gradient.h"
#include "ui/widgets/tooltips.h"

namespace ui::main_frame {
namespace {

constexpr float HEIGHT = 32;
constexpr Vec2 TOOL{28, 24};
constexpr float WINDOW_BUTTON = 46;

// The icon and name in the middle of the title bar.
struct Place {
  std::string title;
  enum Sign { None, Logo, Glyph, Server } sign = None;
  const char* glyph = "";
  // Borrowed from the store for the current frame. It must be set whenever sign is Server, because
  // paint_place dereferences it without a check.
  const Guild* guild = nullptr;
};

struct HomeTitle {
  app::HomePage page;
  const char* name;
  const char* glyph;
};
constexpr HomeTitle HOME_TITLES[] = {{app::HomePage::Friends, "Friends", icons::FRIENDS},
                                     {app::HomePage::MessageRequests, "Message Requests", icons::MARK_UNREAD},
                                     {app::HomePage::Nitro, "Nitro", icons::NITRO},
                                     {app::HomePage::Shop, "Shop", icons::SHOP},
                                     {app::HomePage::Quests, "Quests", icons::QUESTS}};

// Turns the app's place into a title and sign, the first match winning. An empty result means that
// no title is painted, as for a server the store doesn't know.
Place place_shown(App& app) {
  const app::Place& place = app::place(app);
  if (!app.state<app::Session>().wanted) return {.title = "Talvern"};
  // Has to precede the lookup below: the favourites occupy the guild field of a place, but get a
  // title of their own.
  if (place.guild == app::FAVOURITES) return {.title = std::string(i18n::translate("Favourites"))};
  if (place.guild) {
    const Guild* guild = store::guild(app.store(), *place.guild);
    return guild ? Place{guild->name, Place::Server, "", guild} : Place{};
  }
  // An open conversation goes by one common title. If home is set, the page decides instead, even
  // if the place also has a channel.
  if (!place.home && place.channel) return {std::string(i18n::translate("Direct Messages")), Place::Logo};
  for (const HomeTitle& home : HOME_TITLES) {
    if (home.page == place.page) return {std::string(i18n::translate(home.name)), Place::Glyph, home.glyph};
  }
  return {};
}

void paint_guild(Ui& ui, const Rect& box, const Guild& guild) {
  const auto corners = CornerRadii::same(4);
  if (const std::string icon = media::guild_icon_url(guild, 32); !icon.empty())
    return void(paint_image_fit(ui, box, icon, corners));
  // No icon address: the server's initials on a plain square stand in for the picture.
  const auto& colours = palette::current();
  ui.painter().rect(box, corners, colours.light ? colours.bg_selected : Colour{43, 40, 36, 255});
  paint_initials(ui, box.center(), initials(guild.name), fonts::medium(6), colours.text_normal);
}

// Centred in the window, if the buttons leave room for it there.
void paint_place(Ui& ui, const Place& place, float from, float to) {
  constexpr float SIGN = 16, TO_TEXT = 24, LEAST_TEXT = 24;
  const auto& colours = palette::current();
  const Vec2 center = ui.max_rect().center();
  const float before_text = place.sign == Place::None ? 0 : TO_TEXT;
  // With a sign at least 48 points are needed, without one 24. This also catches a negative range,
  // where the buttons have used up the bar.
  if (place.title.empty() || to - from < before_text + LEAST_TEXT) return;
  const float width = std::min(text_width(ui, place.title, fonts::medium(14)) + before_text, to - from);
  // With 68 to 790 free in a window 1000 wide, a text of 100 plus 24 for the sign starts at 438,
  // centred. With 68 to 190 free in one 400 wide, the width is cut to 122 and the start moves to
  // 68. Limiting the width first keeps the clamp's bounds in order.
  const float left = std::clamp(center.x - width / 2, from, to - width);
  paint_line(ui, {left + before_text, center.y}, place.title, fonts::medium(14), colours.text_normal,
             to - left - before_text);

  const Rect box = Rect::around({left + SIGN / 2, center.y}, {SIGN, SIGN});
  if (place.sign == Place::Logo) paint_app_logo(ui, box, colours.interactive_normal);
  if (place.sign == Place::Glyph) paint_icon(ui.painter(), box.center(), place.glyph, SIGN, colours.interactive_normal);
  if (place.sign == Place::Server) paint_guild(ui, box, *place.guild);
}

bool is_maximised(const Ui& ui) {
  // A state the platform doesn't report counts as not maximised.
  return ui.input().window.maximized.value_or(false);
}

// In full screen the button shows "restore", so its first click leaves full screen.
void toggle_maximised(Ui& ui) {
  if (ui.input().window.fullscreen.value_or(false))
    ui.ctx().send({.kind = WindowCommand::Fullscreen, .flag = false});
  else
    ui.ctx().send({.kind = WindowCommand::Maximized, .flag = !is_maximised(ui)});
}

// Draws one button leftwards from the given right edge, over the full height of the bar, and
// returns whether it was clicked in this frame. The action is left to the caller.
bool window_button(Ui& ui, float right, WindowGlyph glyph, const char* name) {

  constexpr Colour RED{218, 55, 60, 255};
  const auto& colours = palette::current();
  const Rect strip = ui.max_rect();
  const Rect rect{{right - WINDOW_BUTTON, strip.min.y}, {right, strip.max.y}};
  // Tab skips these buttons. Otherwise "Close" would be the first, and an accidental Space would end the program.
  const Response button = ui.interact(rect, Id::of("window_btn", glyph), {.click = true});
  button.describe(WidgetNode::Button, i18n::translate(name));
  const bool closes = glyph == WindowGlyph::Close;
  if (button.hovered()) ui.painter().rect(rect, {}, closes ? RED : colours.bg_hover);
  // On the red hover fill of "Close" the glyph turns white. The other buttons keep their colour.
  const bool lit = closes && button.hovered();
  paint_window_glyph(ui.painter(), rect.center(), glyph, lit ? palette::WHITE : colours.interactive_normal);
  return tooltip(button.hand(), name).clicked();
}

// Returns the x of their left edge.
float draw_window_buttons(Ui& ui) {

  const float right = ui.max_rect().max.x;
  // Full screen counts as large too, matching toggle_maximised, which leaves full screen before it
  // touches the maximised state.
  const bool large = is_maximised(ui) || ui.input().window.fullscreen.value_or(false);
  if (window_button(ui, right, WindowGlyph::Close, "Close")) ui.ctx().send({.kind = WindowCommand::Close});
  if (window_button(ui, right - WINDOW_BUTTON, large ? WindowGlyph::Restore : WindowGlyph::Maximise,
                    large ? "Restore" : "Maximize"))
    toggle_maximised(ui);
  if (window_button(ui, right - 2 * WINDOW_BUTTON, WindowGlyph::Minimise, "Minimize"))
    ui.ctx().send({.kind = WindowCommand::Minimized, .flag = true});
  // Three buttons of 46 take 138 points: in a window 1000 wide the next element ends at 862.
  return right - 3 * WINDOW_BUTTON;
}

struct TitleTool {
  const char* icon;
  const char* name;
  float glyph = 15;
  bool enabled = true;
  bool open = false;  // what it opened is still open
};
// The id comes from the tool's name, so two tools in the bar must not share one. The tooltip is
// dropped while the tool is disabled or its popout is open, but the name is still passed on its
// own.
Response tool_button(Ui& ui, float left, const TitleTool& tool) {
  const auto& colours = palette::current();
  const Rect rect = Rect::from_size({left, ui.max_rect().center().y - TOOL.y / 2}, TOOL);
  const Colour idle = colours.interactive_normal.scaled(tool.enabled ? 1 : 0.35f);
  return icon_button_at(ui, rect, Id::of("title_tool", tool.name), tool.icon,
                        {.glyph = tool.glyph,
                         .tooltip = tool.enabled && !tool.open ? tool.name : "",
                         .name = tool.name,
                         .enabled = tool.enabled,
                         .active = tool.open,
                         .ink = Shades{idle, colours.header_primary},
                         .radius = 4});
}

// Returns the x of their left edge.
float draw_tools(App& app, Ui& ui, float right) {
  constexpr float GAP = 8, STEP = 32;
  // From 862, "Help" covers 826 to 854 and "Inbox" 794 to 822, and 790 is returned. A step is the
  // button's 28 points plus a gap of 4.
  right -= GAP;
  if (tool_button(ui, right - TOOL.x, {.icon = icons::HELP, .name = "Help"}).clicked())
    ui.ctx().open_url(std::string(discord::addresses::SUPPORT));
  right -= STEP;
  const TitleTool inbox{.icon = icons::INBOX, .name = "Inbox", .open = inbox::is_open(app)};
  if (const Response button = tool_button(ui, right - TOOL.x, inbox); button.clicked())
    app.later([rect = button.rect](App& app) { inbox::toggle(app, rect); });
  return right - STEP;
}

// Returns the x of its left edge.
float draw_update_indicator(App& app, Ui& ui, float right) {
  using enum updater::UpdateState::Phase;
  const auto& updates = app.state<settings::Updates>();
  // Without an updater the phase counts as Idle, and nothing is shown.
  const auto phase = updates.updater ? updates.updater->snapshot().phase : Idle;
  // In other phases the edge comes back unchanged, so the title gets the space.
  if (phase != Downloading && phase != Installing && phase != Ready) return right;
  const Colour green = Colour{61, 158, 96, 255}.scaled(phase == Ready ? 1 : 0.5f);
  const IconLook look{.glyph = 15,
                      .tooltip = phase == Ready ? "Update Ready!" : "Downloading Update",
                      .fill = phase == Ready ? std::nullopt : std::optional(NO_FILL),
                      .ink = Shades{green, green},
                      .radius = 4};
  const Rect rect = Rect::anchored({right, ui.max_rect().center().y}, TOOL, RIGHT_CENTER);
  // While downloading or installing the button is a mere sign in half-strength green. A click
  // counts once the update is ready.
  if (icon_button_at(ui, rect, Id::of("title_update"), icons::DOWNLOAD, look).clicked() && phase == Ready)
    app.later(settings::restart_into_update);
  return right - 32;
}

void draw_back_and_forward(App& app, Ui& ui) {
  // The buttons cover 8 to 36 and 38 to 66. draw_strip moves its left edge to 68 to clear them, so
  // the two places must change together.
  const float left = ui.max_rect().min.x + 8;
  const TitleTool back{.icon = icons::BACK, .name = "Back", .glyph = 12, .enabled = app::can_go_back(app)};
  // Not "Forward": that text is for forwarding a message, for which other languages have a different word.
  const TitleTool forward{
      .icon = icons::FORWARD, .name = "Go Forward", .glyph = 12, .enabled = app::can_go_forward(app)};
  if (tool_button(ui, left, back).clicked()) app.later(app::go_back);
  if (tool_button(ui, left + 30, forward).clicked()) app.later(app::go_forward);
}

// Dragging the empty part of the title bar moves the window.
void draw_handle(Ui& ui, float left, float right) {
  const Rect strip = ui.max_rect();
  const Rect rect{{left, strip.min.y}, {right, strip.max.y}};
  // Takes clicks as well as drags, since a double click on the handle toggles the maximised state.
  const Response handle = ui.interact(rect, Id::of("title_handle"), {.click = true, .drag = true});
  if (handle.drag_started()) ui.ctx().send({.kind = WindowCommand::StartDrag});
  if (handle.double_clicked()) toggle_maximised(ui);
}

void draw_strip(App& app, Ui& ui) {
  const bool signed_in = app.state<app::Session>().wanted;
  const bool own_frame = !app.state<prefs::Appearance>().windows_title_bar.value_or(false);
  const Rect strip = ui.max_rect();
  paint_theme_gradient(ui.ctx(), ui.painter(), strip, 0, Pane::Overlay);
  float left = strip.min.x + 8, right = strip.max.x;
  // With the system's title bar the right edge stays at the window's border, and the tools move
  // out to it.
  if (own_frame) right = draw_window_buttons(ui);
  if (signed_in) {
    draw_back_and_forward(app, ui);
    left += 60;
    right = draw_tools(app, ui, right);
  }
  // Drawn whether or not the user is signed in, so an update can be installed from the login
  // screen too.
  right = draw_update_indicator(app, ui, right);
  if (own_frame) draw_handle(ui, left, right);
  // Comes last, when both edges are final.
  paint_place(ui, place_shown(app), left, right);
}

}

// Shows the bar as a top panel of fixed height and leaves its content to draw_strip.
void draw_title_bar(App& app, Context& ctx) {
  const Panel bar{.side = Panel::Top,
                  .id = Id::of("title_bar"),
                  .size = HEIGHT,
                  .line = false,
                  .frame = Frame{.fill = panel_fill(palette::current(), palette::current().bg_tertiary)}};
  bar.show(ctx, [&](Ui& ui) { draw_strip(app, ui); });
}

}
