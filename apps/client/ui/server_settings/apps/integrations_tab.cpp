/*
 * Draws the Integrations tab, which shows either an overview or one list of webhooks. View::list
 * decides which: the cards of the overview set it, and going back or leaving the tab resets it.
 * The webhooks and the apps are loaded separately, and each part shows its own placeholder until
 * its data is there. Since either of two permissions opens the tab, each part checks for the one
 * it needs when it is drawn.
 */
#include <algorithm>

#include "app/pages.h"
#include "discord/routes/integrations.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "toolkit/groups.h"
#include "ui/server_settings/apps/server_name.h"
#include "ui/server_settings/apps/webhook_editor.h"
#include "ui/server_settings/apps/webhook_list.h"
#include "ui/server_settings/loaded_lists.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/row_table.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings_frame/paged_list.h"
#include "ui/settings_frame/question.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/name_tags.h"

namespace ui::server_settings {
namespace {

using i18n::translate_format, settings_frame::state, settings_frame::target;

constexpr float APP_ROW = 64;

struct View {
  std::optional<uint8_t> list;  // the webhook_type that is listed; none: the overview
};

void show_list(App& app, uint8_t type) {
  state<View>(app).list = type;
  settings_frame::scroll_to_top(app);
}

// Closes the editor as well, since it belongs to the list that is being left.
void show_overview(App& app) {
  state<View>(app).list.reset();
  webhook_editor::close(app);
}

// Lays out a child area from the right, so the button sits at the row's end whatever its caption's
// width.
Response button_at_end(Ui& ui, const Rect& row, const Caption& caption, const ButtonLook& look) {
  Response response;
  ui.child({.rect = row, .layout = Layout::row_from_right()}, [&](Ui& ui) { response = button(ui, caption, look); });
  return response;
}

struct Card {
  const char *icon, *title;
  Caption count;
  Caption action;  // none: no button
  bool enabled = true;
};

// True: its button was clicked.
bool draw_card(Ui& ui, const Card& card) {
  constexpr float TEXT_LEFT = 56;
  const palette::Palette& colours = palette::current();
  const Rect rect = ui.allocate({ui.available_width(), 72}).rect;
  // Taking 16 off each side of the 72 high card leaves 40, just the diameter of the icon's circle.
  const TableRow inside{rect.grown(-16)};
  ui.painter().rect(rect, CornerRadii::same(8), palette::faint(15));
  ui.painter().circle(inside.at(20), 20, palette::faint(31));
  paint_icon(ui.painter(), inside.at(20), card.icon, 18, colours.header_primary);

  // The button is drawn before the texts because its left edge limits their width.
  std::optional<Response> action;
  if (!card.action.empty())
    action = button_at_end(ui, inside.rect, card.action, {.kind = ButtonKind::Neutral, .enabled = card.enabled});
  const Vec2 left = inside.at(TEXT_LEFT);
  // With the button's left edge at 300 and the text starting at 56, the texts get 300 - 8 - 56 =
  // 236. Without a button they reach to the card's inner right edge.
  const float room = (action ? action->rect.min.x - 8 : inside.rect.max.x) - left.x;
  paint_fitted_caption(ui, left - Vec2{0, 10}, LEFT_CENTER, i18n::translate(card.title), fonts::bold(16),
                       colours.header_primary, room);
  paint_line(ui, left + Vec2{0, 11}, card.count.shown(), fonts::plain(14), colours.text_muted, room);
  return action && action->clicked();
}

void draw_webhooks_card(App& app, Ui& ui, int64_t count) {
  const bool is_creating = is_creating_webhook(app);
  const char* const action = count ? "View Webhooks" : "Create Webhook";
  const Card card{.icon = icons::LINK,
                  .title = "Webhooks",
                  .count = translate_format(count == 1 ? "1 webhook" : "{n} webhooks", {{"n", count}}),
                  .action = is_creating ? "Creating…" : action,
                  .enabled = !is_creating};
  // With webhooks, a click just opens the list. With none, it first tries to create one, and the
  // list opens only if create_webhook returns true. The order of the conditions keeps
  // create_webhook from being called without a click or when there are webhooks already.
  if (draw_card(ui, card) && (count || create_webhook(app))) show_list(app, webhook_type::INCOMING);
}

void draw_followers_card(App& app, Ui& ui, int64_t count) {
  const Card card{.icon = icons::ANNOUNCEMENTS,
                  .title = "Channels Followed",
                  .count = translate_format(count == 1 ? "1 channel" : "{n} channels", {{"n", count}}),
                  .action = count ? "View Followed Channels" : ""};
  // With no followed channels the action is empty, so there is no button and this is never true.
  if (draw_card(ui, card)) show_list(app, webhook_type::FOLLOWER);
}

void draw_webhook_cards(App& app, Ui& ui) {
  // One loaded list serves both cards, which count their own type in it.
  const auto webhooks = settings_frame::load(app, routes::webhooks(target(app)));
  if (not_loaded(ui, webhooks)) return;
  draw_webhooks_card(app, ui, std::ranges::count(*webhooks, webhook_type::INCOMING, &Webhook::type));
  ui.space(12);
  draw_followers_card(app, ui, std::ranges::count(*webhooks, webhook_type::FOLLOWER, &Webhook::type));
}

// The integration must have an application, which draw_apps sees to by listing no others.
void ask_to_remove(App& app, const Integration& integration) {
  const std::string& name = integration.application->info.name;
  const settings_frame::Question question{
      translate_format("Remove {name}", {{"name", name}}),
      translate_format("Are you sure you want to remove {name} from {server}? It won't be able to use this server "
                       "until someone adds it again.",
                       {{"name", name}, {"server", server_name(app)}}),
      "Remove"};
  // Captures the id by value: the answer comes after this call, when the reference to the
  // integration may no longer hold.
  settings_frame::ask(app, question, [id = integration.id](App& app) {
    // The app is taken out of the loaded list in the callback, not when the request is sent, so
    // its row stays until then and can show the spinner.
    settings_frame::send(app, routes::remove_integration(target(app), id), "Couldn't remove the app: {e}",
                         [id](App& app) { remove_loaded(app, routes::integrations(target(app)), id); });
  });
}

// The date is read from the id, which carries its time of creation. Who added the app may be
// unknown, and the line then does without a name.
std::string added_line(const Integration& integration) {
  const std::string date = format::date(created_ms(integration.id));
  if (!integration.added_by) return translate_format("Added on {date}", {{"date", date}});
  return translate_format("Added on {date} by {name}", {{"date", date}, {"name", integration.added_by->username}});
}

void draw_app(App& app, Ui& ui, const Integration& integration) {
  constexpr float TEXT_LEFT = 52, BUTTON_ROOM = 96, TAG_ROOM = 44;
  const palette::Palette& colours = palette::current();
  const Integration::Application& application = *integration.application;
  const TableRow row{ui.allocate({ui.available_width(), APP_ROW}).rect};
  const Vec2 left = row.at(TEXT_LEFT);
  // A row 600 wide leaves 600 - 52 - 96 = 452 for the second line. The name gets 44 less, 408, so
  // that the bot tag fits behind it.
  const float room = row.rect.width() - TEXT_LEFT - BUTTON_ROOM;
  paint_avatar(ui, Rect::around(row.at(20), {40, 40}), avatar_url(application), application.info.name);
  const Rect name = paint_line(ui, left - Vec2{0, 10}, application.info.name, fonts::plain(15), colours.header_primary,
                               room - TAG_ROOM);
  if (application.bot) paint_bot_tag(ui, {name.max.x + 6, left.y - 10}, *application.bot);
  paint_line(ui, left + Vec2{0, 10}, added_line(integration), fonts::plain(13), colours.text_muted, room);
  paint_rule_below(ui, row.rect);

  name_next(ui, application.info.name);
  // The spinner takes the button's place while this app's removal is under way, so it can't be
  // asked for a second time.
  if (settings_frame::is_sending(app, routes::remove_integration(target(app), integration.id)))
    paint_spinner(ui, Rect::around(row.from_right(20), {16, 16}));
  else if (button_at_end(ui, row.rect, "Remove", {.kind = ButtonKind::Danger}).clicked())
    ask_to_remove(app, integration);
}

void draw_apps(App& app, Ui& ui) {
  label(ui, "Bots and Apps", fonts::bold(16), palette::current().header_primary);
  ui.space(12);
  const auto integrations = settings_frame::load(app, routes::integrations(target(app)));
  if (not_loaded(ui, integrations)) return;
  // Points into the loaded list and is built anew for each frame. Integrations without an
  // application are left out.
  std::vector<const Integration*> apps;
  for (const Integration& integration : *integrations)
    if (integration.application) apps.push_back(&integration);
  if (apps.empty()) description(ui, "No apps have been added to this server yet.");
  // Rows are placed by their fixed height, so draw_app must take up exactly APP_ROW.
  settings_frame::visible_rows(ui, apps.size(), APP_ROW, [&](Ui& ui, size_t row) { draw_app(app, ui, *apps[row]); });
}

void draw_overview(App& app, Ui& ui) {
  page_title(ui, "Integrations");
  description(ui, "Customise your server with integrations. Manage webhooks, followed channels and apps, as well as "
                  "Twitch and YouTube settings for creators.");
  ui.space(20);
  if (has_any<MANAGE_WEBHOOKS>(app.store(), target(app))) {
    draw_webhook_cards(app, ui);
    separator(ui);
  }
  if (has_any<MANAGE_GUILD>(app.store(), target(app))) draw_apps(app, ui);
}

void draw_integrations_tab(App& app, Ui& ui) {
  // A copy, so that the list can still be drawn below if the back button resets the state in this
  // frame.
  const std::optional<uint8_t> list = state<View>(app).list;
  if (!list) return draw_overview(app, ui);
  // show_overview is handed over instead of called, which leaves it to settings_frame::leave when
  // to run it.
  if (back_button(ui).clicked()) settings_frame::leave(app, show_overview);
  ui.space(12);
  // The overview is also open to those who may manage the server but not its webhooks. The user may just have lost that
  // permission.
  if (!has_any<MANAGE_WEBHOOKS>(app.store(), target(app))) return settings_frame::forbidden_notice(ui);
  draw_webhook_list(app, ui, *list);
}

// Besides going back to the overview, this forgets both loaded lists, so the next visit doesn't
// start from old data.
void leave(App& app) {
  show_overview(app);
  app::forget(app, routes::webhooks(target(app)));
  app::forget(app, routes::integrations(target(app)));
}

}

// Either permission is enough to open the tab; draw_overview and draw_integrations_tab then check
// for the single ones.
constexpr settings_frame::Page INTEGRATIONS_TAB{.key = "INTEGRATIONS",
                                                .title = "Integrations",
                                                .is_allowed = has_any<MANAGE_GUILD, MANAGE_WEBHOOKS>,
                                                .draw = draw_integrations_tab,
                                                .is_unsaved = webhook_editor::is_unsaved,
                                                .left = leave};

}
