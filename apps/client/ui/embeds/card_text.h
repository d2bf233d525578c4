#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

// Draws the card's text, from the provider down to the fields. The region is as wide as the card may become;
// `least_width` is the width that the card has even without text.
void draw_card_text(App&, Ui&, const Message&, const Embed&, float least_width);

}
