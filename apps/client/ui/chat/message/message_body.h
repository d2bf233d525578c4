#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

struct BodyLook {
  Colour colour{};          // of the message's own text
  bool one_colour = false;  // bold text isn't brighter than the rest
  bool is_preview = false;  // a message that is being edited shows its text here; the editor is in the chat
};

// The ends of the line from the avatar to a thread's card.
struct ThreadAnchor {
  float top = 0;
  Rect card;
};

// Everything below the author's line, from top to bottom.
std::optional<ThreadAnchor> draw_message_body(App&, Ui&, const Message&, const BodyLook&);

}
