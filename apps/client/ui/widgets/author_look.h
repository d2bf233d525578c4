#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace store {
class Store;
}

// How a message's author is called and coloured.
namespace ui {

std::string_view author_name(const store::Store&, const Message&);
std::span<const Snowflake> author_roles(const store::Store&, const Message&);
std::optional<Colour> author_role_colour(const store::Store&, const Message&);
Colour author_colour(const store::Store&, const Message&);  // by role when the user wants that

// The font of the author's styled name, in the size of the given font.
FontSpec author_font(const store::Store&, const Message&, FontSpec);

}
