#include "ui/warnings/link_gate.h"

#include <algorithm>
#include <utility>

#include "app/requests.h"
#include "app/settings/plugins.h"
#include "app/settings/preferences.h"
#include "base/log.h"
#include "base/text/url.h"
#include "discord/api/server.h"
#include "discord/own_domains.h"
#include "discord/routes/messages.h"
#include "local/prefs/privacy.h"
#include "media/media_addresses.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/i18n.h"
#include "ui/warnings/own_links.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "web/addresses.h"

namespace ui::warnings {
namespace {

struct PendingLink {
  std::string address, host;
  bool trust = false;
};

struct Links {
  std::optional<PendingLink> pending;
  std::string confirmed;  // the last address to which the user agreed: no question about it again
  std::string opened;     // the last address that was opened
  double opened_at = 0;
  bool is_refreshed = false;  // the next address is fresh, whatever this computer's clock says
};

// In lower case, as parse_url returns it, and without dots at its end.
std::optional<std::string> link_host(std::string_view address) {
  auto host = text::parse_url(address).and_then([](const text::Url& url) { return url.host; });
  while (host && host->ends_with('.')) host->pop_back();
  return host;
}

// A double click on a link should open one page only.
bool is_second_half(const Links& links, std::string_view address, double now) {
  constexpr double DOUBLE_CLICK_SECONDS = 0.5;
  return address == links.opened && now - links.opened_at < DOUBLE_CLICK_SECONDS;
}

bool is_trusted(App& app, std::string_view host) {
  const auto covers = [&](std::string_view domain) {
    return !domain.empty() && (host == domain || host.ends_with(fmt::format(".{}", domain)));
  };
  // Files in messages come from the user's server itself.
  return app::plugin_settings(app, app::plugins::ALWAYS_TRUST) || host == link_host(discord::server::base_url()) ||
         std::ranges::any_of(discord::addresses::OWN_DOMAINS, covers) ||
         std::ranges::any_of(app.state<prefs::Privacy>().trusted_domains, covers);
}

void visit(App& app, const PendingLink& link) {
  auto& trusted = app.state<prefs::Privacy>().trusted_domains;
  if (link.trust && std::ranges::find(trusted, link.host) == trusted.end()) {
    trusted.push_back(link.host);
    prefs::save(app);
  }
  app.state<Links>().confirmed = link.address;
  app.ctx().open_url(link.address);
}

void refresh(App& app, const std::string& address) {
  const auto answered = [address](App& app, const ApiResult<json::Value>& answer) {
    const auto told = answer ? (*answer)["refreshed_urls"].items() : std::span<const json::Value>();
    app.later([fresh = told.empty() ? address : std::string(told[0]["refreshed"].text())](App& app) {
      app.state<Links>().is_refreshed = true;
      app.ctx().open_url(fresh);
    });
  };
  app::request(app, routes::refresh_attachments({address}), answered);
}

void draw_body(Ui& ui, PendingLink& link) {
  constexpr size_t LONGEST_SHOWN = 400;  // a longer address would push the buttons out of the window
  const Colour ink = palette::current().text_normal;
  ui.spacing().y = 0;
  label(ui, "This link is taking you to the following website", fonts::plain(14), ink);
  ui.space(8);
  const std::string shown = link.address.substr(0, LONGEST_SHOWN) + (link.address.size() > LONGEST_SHOWN ? "…" : "");
  Frame{.inner = Margin::xy(10, 10), .corners = CornerRadii::same(6), .fill = palette::black(46)}.show(ui, [&](Ui& ui) {
    ui.set_width(372);
    label(ui, shown, fonts::medium(14), ink);
  });
  if (link.host.empty()) return;
  ui.space(12);
  check_box(ui, link.trust, i18n::translate_format("Trust {host} links from now on", {{"host", link.host}}));
}

}

void check_link(App& app, Context& ctx) {
  auto link = std::exchange(ctx.output().open_url, {});
  if (!link) return;
  if (!web::is_web_address(link->url))
    return log::warn("talverno::app", "refused to open a link that isn't a web address ({})",
                     web::address_for_log(link->url));

  // The desktop gets the address as it was parsed here, so that no browser can read it differently. The user name is
  // removed: in "https://discord.com@example.org", it hides the host.
  auto url = text::parse_url(link->url);
  url->username = url->password = "";
  link->url = text::to_string(*url);
  if (follow_own_link(app, *url)) return ctx.request_redraw();
  const std::string host = link_host(link->url).value_or("");
  auto& links = app.state<Links>();
  if (link->url == links.confirmed || is_trusted(app, host)) {
    if (!std::exchange(links.is_refreshed, false)) {
      const double now = ctx.input().time;
      if (is_second_half(links, link->url, now)) return;
      links.opened = link->url;
      links.opened_at = now;
      if (media::has_expired(link->url)) return refresh(app, link->url);
    }
    ctx.output().open_url = std::move(link);
    return;
  }
  links.pending = PendingLink{link->url, host};
  ctx.request_redraw();
}

void draw_link_warning(App& app, Context& ctx) {
  auto& pending = app.state<Links>().pending;
  if (!pending) return;
  const modal::Dialog look{.id = "link_warning",
                           .title = "Leaving TalVerno",
                           .confirm = "Visit Site",
                           .cancel = "Go Back",
                           .must_be_seen = true,
                           .button_height = 36};
  const auto answer = modal::show(ctx, look, [&](Ui& ui) { draw_body(ui, *pending); });
  if (answer == modal::Confirmed) app.later([link = *pending](App& app) { visit(app, link); });
  if (answer != modal::Open) pending.reset();
}

}
