#pragma once

#include <string_view>

#include "app/app.h"
#include "discord/model/component.h"
#include "discord/model/embed.h"
#include "ui/widgets/names.h"

// Pictures within messages: a click opens them in the viewer, a right click offers them to the message's menu.
namespace ui::embeds {

Vec2 fitted(Vec2 size, Vec2 largest);                               // never enlarged
Vec2 natural_size(const EmbedMedia&, Vec2 otherwise = {400, 300});  // `otherwise` fills in what is unknown

std::string_view loaded_address(const EmbedMedia&);  // the service's copy, where it has one
EmbedMedia to_media(const UnfurledMedia&);

void draw_picture(App&, Ui&, const EmbedMedia&, Vec2 size, float radius);

// Lets a picture that was drawn in another way open by a click, too. `shown`: its address in that size.
void open_on_click(App&, Ui&, const Response&, const EmbedMedia&, const std::string& shown);

}
