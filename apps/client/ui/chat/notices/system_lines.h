#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "app/app.h"
#include "discord/model/message.h"
#include "text/format/system_messages.h"
#include "ui/widgets/names.h"

// Messages that report an event. They show an icon and a sentence in place of author and text.
namespace ui::chat {

bool is_system_message(const Message&);

using format::system_message_text;

// The whole line as it is shown in the chat, with the author's name; none: the message has no such line.
std::optional<std::string> system_sentence(App&, const Message&);

struct CallText {
  std::string sentence;
  bool missed = false;
};
CallText call_message_text(const Message&, std::string_view who, std::optional<Snowflake> me);

void paint_system_icon(Ui&, const Rect&, const Message&, std::optional<Snowflake> me);

}
