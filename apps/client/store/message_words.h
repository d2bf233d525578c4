#pragma once

#include <string_view>
#include <vector>

#include "discord/model/message.h"

namespace store {

// The words to show for a message where nothing else of it shows: its text, the question of its poll, the first text
// that an application built into it, or the words of the message that it forwards. Empty: it has only files or
// stickers.
std::string_view words_of(const discord::model::Message&);

// words_of, or else the first words of an embed: applications often write nothing but embeds. For places where those
// don't show.
std::string_view words_or_card(const discord::model::Message&);

// All texts in the cards that an application has built into its message, also those in spoilers.
std::vector<std::string_view> card_texts(const discord::model::Message&);

}
