#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

// Clicks on what applications put into their messages. One at a time waits for its application.
namespace ui::interactions {

struct Use {
  Snowflake channel, message;
  uint8_t component = 0;  // its type
  std::string custom_id;
  std::optional<std::vector<std::string>> values{};  // of a list
};
void use_component(App&, Use);

enum class Waiting : uint8_t { No, ForThis, ForAnother };  // of the same message
Waiting waiting(App&, Snowflake message, std::string_view custom_id);
bool has_failed(App&, Snowflake message);

// True: that one was waiting.
bool finish(App&, std::string_view nonce, bool succeeded);

void interaction_succeeded(App&, json::Reader&);
void interaction_failed(App&, json::Reader&);
void give_up_waiting(App&, Context&);  // every frame: after 15 seconds

void paint_waiting_dots(Ui&, Vec2 center, Colour);

}
