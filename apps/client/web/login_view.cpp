#include "web/login_view.h"

#include <algorithm>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "base/carried.h"
#include "base/json/value.h"
#include "base/log.h"
#include "discord/addresses.h"
#include "discord/api/fingerprint.h"
#include "local/accounts.h"
#include "local/browser_locale.h"
#include "style/palette.h"
#include "text/i18n.h"
#include "toolkit/context.h"
#include "web/addresses.h"

extern "C" const base::CarriedFile carried_login_bridge_js;

namespace web {
namespace {

constexpr char LOG[] = "talverno::login_view";
constexpr size_t LONGEST_MESSAGE = 2200;

struct LoginPage {
  std::optional<View> view;
  std::string server, capability, note;
  std::optional<Slot> slot{};  // set in each pass
  static constexpr auto lives = app::Lives::Program;
};

std::string bridge_script(const Sites& sites, std::string_view capability) {
  const json::Value texts = json::object(
      {{"suspended",
        i18n::translate("Discord has suspended this account. Log in on discord.com to see why and to appeal.")},
       {"passkeyFailed", i18n::translate("Passkey sign-in failed: {e}")},
       {"noPasskeys",
        i18n::translate("Passkeys aren't available here. Log in with the QR code or your email and password.")}});
  const json::Value given = json::object({{"capability", capability},
                                          {"origin", sites.service},
                                          {"gatewayDomain", discord::addresses::GATEWAY_DOMAIN},
                                          {"qrGateway", discord::addresses::QR_LOGIN_GATEWAY},
                                          {"texts", texts}});
  return fmt::format("({})({});", carried_login_bridge_js.text(), to_text(given));
}

void fail(App& app, std::string_view why) {
  log::warn(LOG, "login: Couldn't open Discord's login page: {}", why);
  app.state<app::LoginScreen>().error = i18n::translate_format("Couldn't open Discord's login page: {e}", {{"e", why}});
  close_login_page(app);
  app.ctx().request_redraw();
}

// Checks the token, since it goes into a request's header.
bool is_token(std::string_view text) {
  constexpr size_t SHORTEST = 16;
  return text.size() >= SHORTEST && std::ranges::all_of(text, [](char c) { return c > ' ' && c <= '~'; });
}

void sign_in(App& app, std::string token) {
  log::info(LOG, "login: got login {} from the login page", accounts::fingerprint(token));
  app.later([token, server = app.state<LoginPage>().server](App& app) { app::login_with_token(app, token, server); });
  close_login_page(app);
}

void handle_message(App& app, const WebEvent& message) {
  auto& page = app.state<LoginPage>();
  if (!platform::has_origin(message.address, {&app.state<Sites>().service, 1})) return;
  if (message.text.size() > LONGEST_MESSAGE) return;
  const auto after = [&](const char* kind) {
    const std::string prefix = kind + page.capability;
    return message.text.starts_with(prefix) ? std::optional(message.text.substr(prefix.size())) : std::nullopt;
  };
  if (const auto line = after("diag:")) return log::info(LOG, "login page: {}", *line);
  if (const auto report = after("env:")) return browser_locale::apply_page_report(*report);
  if (const auto note = after("note:")) {
    log::warn(LOG, "login page: {}", *note);
    page.note = *note;
    return app.ctx().request_redraw();
  }
  if (const auto token = after(""); token && is_token(*token)) sign_in(app, *token);
}

void hand_to_browser(App& app, const WebEvent& event, std::string_view what) {
  if (!event.by_click || !is_web_address(event.address))
    return log::warn(LOG, "login page: blocked {} {}", what, address_for_log(event.address));
  log::info(LOG, "login page: opening {} in the browser", address_for_log(event.address));
  app.ctx().open_url(event.address);
}

void handle(App& app, const WebEvent& event) {
  switch (event.kind) {
  case WebEvent::Message:
    return handle_message(app, event);
  case WebEvent::Refused:
    return hand_to_browser(app, event, "navigation to");
  case WebEvent::NewWindow:
    return hand_to_browser(app, event, "popup");
  case WebEvent::NotLoaded:
  case WebEvent::Ended:
    return fail(app, event.text);
  }
}

}

void open_login_page(App& app, std::string server) {
  const Sites& sites = app.state<Sites>();
  const std::string capability = new_capability();
  const auto [red, green, blue, alpha] = palette::current().bg_tertiary;
  const uint32_t background = red << 16 | green << 8 | blue;
  auto view = View::open(app, {.page = {.address = sites.service + "/login", .background = background},
                               .origins = {sites.service, HCAPTCHA, BELOW_HCAPTCHA},
                               .script = bridge_script(sites, capability),
                               .user_agent = discord::fingerprint::user_agent(),
                               .takes_keyboard = true});
  if (!view) return fail(app, view.error().text);
  log::info(LOG, "login: login page opened");
  app.state<app::LoginScreen>().error.clear();
  app.state<LoginPage>() = {std::move(*view), std::move(server), capability, {}};
}

void close_login_page(App& app) {
  if (is_login_page_open(app)) log::info(LOG, "login: login page destroyed");
  app.state<LoginPage>() = {};
}

bool is_login_page_open(App& app) {
  return app.state<LoginPage>().view.has_value();
}

const std::string& login_page_note(App& app) {
  return app.state<LoginPage>().note;
}

void place_login_page(App& app, const Slot& slot) {
  app.state<LoginPage>().slot = slot;
}

void run_login_page(App& app, toolkit::Context& ctx) {
  auto& view = app.state<LoginPage>().view;
  if (!view) return;
  if (app.state<app::Session>().wanted) return close_login_page(app);
  for (const WebEvent& event : view->take_events())
    if (view) handle(app, event);
  if (view) view->place(ctx, std::exchange(app.state<LoginPage>().slot, {}));
}

}
