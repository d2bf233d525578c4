#include "ui/interactions/interactions.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <set>
#include <vector>

#include "app/account/session.h"
#include "app/keyboard.h"
#include "app/messages/send_message.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "backend/commands/requests.h"
#include "backend/link.h"
#include "base/json/reader.h"
#include "base/log.h"
#include "store/channels.h"
#include "store/messages.h"
#include "store/store.h"
#include "ui/interactions/form_dialog.h"

namespace ui::interactions {
namespace {

using std::chrono::steady_clock;

struct Pending {
  Snowflake message;
  std::string custom_id, nonce;
  steady_clock::time_point since;
  std::function<void(App&)> on_success;
};

struct Interactions {
  std::vector<Pending> pending;    // one of each message
  std::set<Snowflake> failed;      // messages whose latest one failed
  app::Moment asked;               // the last one
  std::set<std::string> accepted;  // the nonces of those that have reached the service
  // For commands, by their nonces.
  std::map<std::string, std::function<void(App&)>, std::less<>> on_failure;
};

const Pending* pending_of(App& app, Snowflake message) {
  const auto& pending = app.state<Interactions>().pending;
  const auto found = std::ranges::find(pending, message, &Pending::message);
  return found == pending.end() ? nullptr : &*found;
}

// The nonce of the interaction that is answered; empty: not every answer carries one.
std::string nonce_in(json::Reader& dispatch) {
  return std::string(dispatch.get<json::Value>("nonce").text());
}

}

Result<routes::Interaction> begin_interaction(App& app, Snowflake channel, Snowflake application) {
  const std::string& session = app.store()->gateway_session_id;
  if (session.empty())
    return std::unexpected(base::Error{std::string(i18n::translate("Not connected yet, try again in a moment."))});
  app.state<Interactions>().asked = app::now(app);
  return routes::Interaction{store::guild_of(app.store(), channel), channel, application, session,
                             to_string(app::make_nonce())};
}

void send(App& app, const routes::Route<>& route, std::string nonce, const char* failure) {
  const bool is_connected = app.state<app::Session>().connection == app::Connection::Connected;
  app::request(app, route, [=](App& app, const ApiResult<void>& answer) {
    if (answer) return;  // the gateway reports how it ended
    const auto fail = [=, error = answer.error()](App& app, auto&&...) {
      if (app.state<Interactions>().accepted.contains(nonce)) return;
      if (failure)
        app::toast_failure(app, failure, error);
      else
        log::warn("talverno::ui", "interaction: {}", error.text);
      finish(app, nonce, false);
    };
    if (!is_connected || !answer.error().leaves_open()) return fail(app);
    send_command(app.link(), commands::CatchUp{app::answer_key(app, fail), PATIENCE});
  });
}

void on_failure(App& app, std::string nonce, std::function<void(App&)> action) {
  app.state<Interactions>().on_failure.emplace(std::move(nonce), std::move(action));
}

void use_component(App& app, Use use) {
  const Message* message = store::message(app.store(), use.channel, use.message);
  if (pending_of(app, use.message) || !message) return;
  const auto interaction = begin_interaction(app, use.channel, message->application_id.value_or(message->author.id));
  if (!interaction) return app::toast_error(app, interaction.error().text);
  auto& state = app.state<Interactions>();
  state.failed.erase(use.message);
  state.pending.push_back({use.message, use.custom_id, interaction->nonce, steady_clock::now(), use.on_success});
  send(app,
       routes::use_component(*interaction, {use.message, message->flags, use.component, use.custom_id, use.values}),
       interaction->nonce);
}

Waiting waiting(App& app, Snowflake message, std::string_view custom_id) {
  const Pending* pending = pending_of(app, message);
  if (!pending) return Waiting::No;
  return pending->custom_id == custom_id ? Waiting::ForThis : Waiting::ForAnother;
}

bool has_failed(App& app, Snowflake message) {
  return app.state<Interactions>().failed.contains(message);
}

bool finish(App& app, std::string_view nonce, bool succeeded) {
  auto& state = app.state<Interactions>();
  if (const auto command = state.on_failure.find(nonce); command != state.on_failure.end()) {
    const auto action = std::move(command->second);
    state.on_failure.erase(command);
    if (!succeeded) action(app);
    return false;
  }
  const auto pending = std::ranges::find(state.pending, nonce, &Pending::nonce);
  if (pending == state.pending.end()) return finish_submission(app, nonce, succeeded);
  if (!succeeded) state.failed.insert(pending->message);
  if (succeeded && pending->on_success) pending->on_success(app);
  state.pending.erase(pending);
  return true;
}

void interaction_accepted(App& app, json::Reader& dispatch) {
  app.state<Interactions>().accepted.insert(nonce_in(dispatch));
}

void form_arrived(App& app, json::Reader& dispatch) {
  const json::Value record = dispatch.value();
  if (!id_from(record["channel_id"])) return;
  finish(app, record["nonce"].text(), true);  // a form is the answer, even if it can't be read
  auto form = modal_form_from(record);
  if (!form) return;
  if (is_form_open(app))
    return log::info("talverno::ui", "a second form was left out");  // the open one may have text in it
  open_form(app, std::move(*form), app.state<Interactions>().asked);
}

void interaction_succeeded(App& app, json::Reader& dispatch) {
  finish(app, nonce_in(dispatch), true);
}

void interaction_failed(App& app, json::Reader& dispatch) {
  if (!finish(app, nonce_in(dispatch), false)) app::toast_error(app, "The application did not respond.");
}

void give_up_waiting(App& app, Context& ctx) {
  const auto& pending = app.state<Interactions>().pending;  // the first one is the oldest
  if (pending.empty()) return;
  const std::chrono::duration<double> left = pending[0].since + PATIENCE - steady_clock::now();
  if (left.count() > 0)
    ctx.request_redraw_after(left.count());
  else
    finish(app, std::string(pending[0].nonce), false);
}

}
