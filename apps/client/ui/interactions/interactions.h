#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "discord/model/message.h"
#include "discord/routes/interactions.h"
#include "ui/widgets/names.h"

// What the user asks of applications, and how that ends.
namespace ui::interactions {

inline constexpr std::chrono::seconds PATIENCE{15};  // with an application's answer

// Returns what every interaction contains, with a fresh nonce. The error tells the user that there is no session yet.
Result<discord::routes::Interaction> begin_interaction(App&, Snowflake channel, Snowflake application);
// A refusal finishes the interaction as failed, with `failure` as a toast; null: none. If the answer is lost, it only
// fails if the gateway doesn't report that the service has accepted it. If the connection was already lost, it fails at
// once.
void send(App&, const discord::routes::Route<>&, std::string nonce, const char* failure = nullptr);

// For a command: the action runs if the interaction with that nonce finishes as failed.
void on_failure(App&, std::string nonce, std::function<void(App&)> action);

// A click on a button or list in an application's message. In each message, one click at a time waits for its answer.
struct Use {
  Snowflake channel, message;
  uint8_t component = 0;  // its type
  std::string custom_id;
  std::optional<std::vector<std::string>> values{};  // of a list
  std::function<void(App&)> on_success{};
};
void use_component(App&, Use);

enum class Waiting : uint8_t { No, ForThis, ForAnother };  // of the same message
Waiting waiting(App&, Snowflake message, std::string_view custom_id);
bool has_failed(App&, Snowflake message);

// Ends the interaction with that nonce. False: neither a click nor a form is waiting for it.
bool finish(App&, std::string_view nonce, bool succeeded);

void interaction_accepted(App&, json::Reader&);
void form_arrived(App&, json::Reader&);
void interaction_succeeded(App&, json::Reader&);
void interaction_failed(App&, json::Reader&);
void give_up_waiting(App&, Context&);  // for a click; every frame

}
