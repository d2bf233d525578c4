#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/emoji.h"
#include "discord/routes/channel_settings.h"
#include "ui/widgets/names.h"

// The emoji picker for the fields of a forum. A pick waits until its field is drawn and takes it.
namespace ui::channel_settings {

using discord::routes::EmojiChoice;

enum class EmojiFor : uint8_t { Guidelines, DefaultReaction, Tag };

void pick_emoji(App&, EmojiFor, Vec2 at);
std::optional<ReactionEmoji> take_picked_emoji(App&, EmojiFor);

EmojiChoice choice_of(const ReactionEmoji&);
bool paint_emoji_choice(Ui&, const Rect&, const EmojiChoice&);  // false: there is none

}
