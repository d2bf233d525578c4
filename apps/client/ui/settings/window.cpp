/*
 * Opens, closes and fills the settings window, a card whose entries come from pages and whose foot
 * shows the version. The settings frame does the drawing and knows whether the window is open, so
 * no state is kept here. toggle decides whether to close or open, and open either turns to a page
 * or opens the window anew.
 */
#include "ui/settings/window.h"

#include <fmt/format.h>

#include "app/account/account_switch.h"
#include "app/settings/account_document.h"
#include "app/settings/user_settings.h"
#include "platform/product.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/quick_switcher/quick_switcher.h"
#include "ui/settings/pages.h"
#include "ui/settings_frame/question.h"
#include "ui/settings_frame/window.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/open_layers.h"

namespace ui::settings {
namespace {

void ask_to_log_out(App& app) {
  settings_frame::ask(
      app,
      {.title = "Log Out", .text = "Are you sure you want to log out?", .confirm = "Log Out", .foot = modal::Foot::Row},
      app::log_out);
}

void draw_version(App&, Ui& ui) {
  ui.space(12);
  ui.indent(18, [](Ui& ui) {
    label(ui, fmt::format("TalVerno {}", product::VERSION), fonts::plain(12), palette::current().text_muted);
  });
}

constexpr settings_frame::Window WINDOW{
    .shape = settings_frame::Shape::Card, .entries = pages, .draw_foot = draw_version};

}

// Has an action in place of sections: choosing it asks the question, and only a yes logs out.
constexpr settings_frame::Page LOG_OUT{
    .key = "LOG_OUT", .title = "Log Out", .icon = icons::LEAVE, .run = ask_to_log_out};

void open(App& app, std::string_view page_key) {
  // An open window only turns to the page; the account's settings are fetched just when it opens
  // anew.
  if (settings_frame::is_open(app, WINDOW)) return settings_frame::go_to(app, page_key);
  settings_frame::open(app, WINDOW, {}, page_key);
  app::reload_user_settings(app);
  app::renew_account_document(app);
}

bool is_open(App& app) {
  return settings_frame::is_open(app, WINDOW);
}

void toggle(App& app) {
  if (is_open(app)) return settings_frame::ask_to_close(app);
  // The quick switcher is closed to make way for the settings, while another layer that stays
  // keeps them from opening.
  if (quick_switcher::is_open(app))
    quick_switcher::toggle(app);
  else if (open_layers::any_stays(app.ctx()))
    return;
  open(app);
}

}
