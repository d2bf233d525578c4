#pragma once

#include "app/app.h"
#include "discord/model/sticker.h"
#include "toolkit/types.h"

namespace toolkit {
class Context;
}

// Shows where a message's sticker comes from, and other stickers from there.
namespace ui::expression {

void toggle_sticker_popout(App&, const discord::model::StickerItem&, const toolkit::Rect& picture,
                           discord::model::Snowflake message = {});

// Called by every sticker that is drawn. True: the popout is open for this one, and follows its picture.
bool anchor_sticker_popout(App&, discord::model::Snowflake sticker, discord::model::Snowflake message,
                           const toolkit::Rect& picture);

void draw_sticker_popout(App&, toolkit::Context&);  // a frame piece

}
