#include "ui/settings/connections/authorise.h"

#include <map>

#include "app/forms.h"
#include "app/toasts.h"
#include "base/json/reader.h"
#include "base/log.h"
#include "base/text/characters.h"
#include "base/text/url.h"
#include "discord/addresses.h"
#include "discord/routes/connections.h"
#include "text/format/service_labels.h"
#include "ui/connections/platforms.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/text_fields.h"

namespace ui::settings::connections {
namespace {

// The sign-in pages that this client has opened, by their OAuth states. A callback with another state belongs to
// another client.
struct Opened {
  struct Page {
    std::string platform;
    double time = 0;
  };
  std::map<std::string, Page> by_state;
};

struct HandleDialog {
  bool is_open = false;
  std::string handle;
  Caption error;
  Opening opening{};
};

Id field_id() {
  return Id::of("conn_handle");
}

// False: the answer names no page that can be opened.
bool open_sign_in(App& app, std::string_view type, const json::Value& answer) {
  const auto url = text::parse_url(answer["url"].text());
  if (!url || url->scheme != "https") {
    app::toast_error(app, i18n::translate_format("Discord didn't say where to sign in to {name}.",
                                                 {{"name", ui::connections::platform_name(type)}}));
    return false;
  }
  if (auto state = format::url_query_value(answer["url"].text(), "state"))
    app.state<Opened>().by_state[*state] = {std::string(type), app.ctx().input().time};
  app.ctx().open_url(std::string(answer["url"].text()));
  return true;
}

void submit_handle(App& app, HandleDialog& dialog) {
  dialog.error = {};
  const auto route = routes::authorise_connection("bluesky", std::string(text::trim(dialog.handle)));
  app::send<HandleDialog>(app, route, [](App& app, HandleDialog* dialog, const ApiResult<json::Value>& answer) {
    if (!dialog) return;
    if (!answer) {
      log::info("talverno::ui::connections", "connections: bluesky authorize failed: {}", answer.error().text);
      dialog->error = "An unknown error occurred. Maybe check your handle?";
      app.ctx().request_focus(field_id());
    } else if (open_sign_in(app, "bluesky", *answer)) {
      *dialog = {};
    }
  });
}

}

void start_authorize(App& app, std::string type) {
  app::request(app, routes::authorise_connection(type, {}), [type](App& app, const ApiResult<json::Value>& answer) {
    if (answer) return void(open_sign_in(app, type, *answer));
    app::toast_error(
        app, i18n::translate_format("Couldn't connect {name}: {e}", {{"name", ui::connections::platform_name(type)},
                                                                     {"e", format::cause(answer.error().text)}}));
  });
}

void open_handle_dialog(App& app) {
  app.state<HandleDialog>() = {.is_open = true};
}

void draw_handle_dialog(App& app, Context& ctx) {
  auto& dialog = app.state<HandleDialog>();
  if (!dialog.is_open) return;
  const modal::Dialog frame{.id = "conn_handle_modal",
                            .title = "Connect your Bluesky Account",
                            .confirm = "Next",
                            .enabled = format::looks_like_domain(dialog.handle),
                            .opening = &dialog.opening,
                            .subtitle = "Verify your Bluesky account and show it off on your profile!",
                            .dim = 140};
  const auto answer = modal::show(ctx, frame, [&](Ui& ui) {
    const TextField field{.text = dialog.handle,
                          .id = field_id(),
                          .label = "Handle",
                          .hint = std::string_view("name.bsky.social"),
                          .error = dialog.error,
                          .enabled = !dialog.opening.is_sending(),
                          .takes_focus = true};
    if (text_field(ui, field).submitted) modal::confirm(ui);
  });
  if (answer == modal::Confirmed) submit_handle(app, dialog);
  if (answer == modal::Dismissed) dialog = {};
}

void draw_unfinished(App& app, Ui& ui, const json::Value& linked) {
  constexpr double LONG = 60;
  for (const auto& [state, page] : app.state<Opened>().by_state) {
    const auto is_it = [&](const json::Value& connection) { return connection["type"].text() == page.platform; };
    if (ui.input().time - page.time < LONG || std::ranges::any_of(linked.items(), is_it)) continue;
    description(ui,
                i18n::translate_format(
                    "If {name} doesn't show up here after you have signed in there, connect it on {site}.",
                    {{"name", ui::connections::platform_name(page.platform)}, {"site", discord::addresses::WEB_HOST}}));
  }
}

void handle_connection_callback(App& app, json::Reader& data) {
  json::Value callback;
  if (!read(data, callback) || !app.state<Opened>().by_state.erase(std::string(callback["state"].text()))) return;
  const std::string_view provider = callback["provider"].text();
  const auto is_plain = [](char letter) { return std::isalnum(uint8_t(letter)) || letter == '-'; };
  if (provider.empty() || !std::ranges::all_of(provider, is_plain)) return;
  app::request(app, routes::finish_connection(callback), "Couldn't finish linking that account: {e}");
}

}
