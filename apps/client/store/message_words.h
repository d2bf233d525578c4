#pragma once

#include <string_view>
#include <vector>

#include "discord/model/message.h"

namespace store {

// What stands for a message where only its words show: its text, the question of its poll, the first text
// that an application built into it, or what it forwards. Empty: it has files or stickers alone.
std::string_view words_of(const discord::model::Message&);

// The same where embeds don't show. Applications often write nothing else: then the first one's words.
std::string_view words_or_card(const discord::model::Message&);

// All texts in the cards that an application has built into its message, also those in spoilers.
std::vector<std::string_view> card_texts(const discord::model::Message&);

}
