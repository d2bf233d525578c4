#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

// How a message's author is called and coloured.
namespace ui::chat {

std::string_view author_name(const store::Store&, const Message&);
std::span<const Snowflake> author_roles(const store::Store&, const Message&);
std::optional<Colour> author_role_colour(const store::Store&, const Message&);
Colour author_colour(const store::Store&, const Message&);  // by role when the user wants that

// In the face of the author's styled name, at that font's size.
FontSpec author_font(const store::Store&, const Message&, FontSpec);

void role_dot(const store::Store&, Ui&, const Message&);  // when colours stand beside the names

// Within a sentence, underlined while hovered. No size: that of the chat.
void draw_author_link(App&, Ui&, const Message&, std::optional<float> size = {});

void draw_author_tag(App&, Ui&, const User&, Id);  // of the server they wear; a click shows its card

// What the pointer does on an author's name or picture.
void react_to_author(App&, const Message&, const Response&);

}
