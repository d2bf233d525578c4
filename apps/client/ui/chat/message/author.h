#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/author_look.h"
#include "ui/widgets/names.h"

// The author of a message, as something to point at and click.
namespace ui::chat {

void role_dot(const store::Store&, Ui&, const Message&);  // if role colours are shown beside the names

// The author's name within a sentence, underlined while hovered. Without `size` it is as large as the chat's text.
void draw_author_link(App&, Ui&, const Message&, std::optional<float> size = {});

void draw_author_tag(App&, Ui&, const User&, Id);  // the tag of the server they show; a click opens the server's card

// Reacts to clicks on an author's name or picture.
void react_to_author(App&, const Message&, const Response&);

}
