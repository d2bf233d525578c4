#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/author_look.h"
#include "ui/widgets/names.h"

// A message's author as something to point at and click.
namespace ui::chat {

void role_dot(const store::Store&, Ui&, const Message&);  // when colours stand beside the names

// The author's name within a sentence, underlined while hovered. Without a size it has that of the chat.
void draw_author_link(App&, Ui&, const Message&, std::optional<float> size = {});

void draw_author_tag(App&, Ui&, const User&, Id);  // of the server they wear; a click shows its card

// What the pointer does on an author's name or picture.
void react_to_author(App&, const Message&, const Response&);

}
