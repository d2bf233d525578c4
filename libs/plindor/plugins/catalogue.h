#pragma once

#include <chrono>
#include <span>
#include <string>
#include <string_view>

#include "plindor/plugin.h"

namespace plindor {

std::span<const Plugin* const> registry();  // in the order in which their hooks run and the page lists them

namespace plugins {

// These do their work in hooks (plindor/plugin.h).
extern const Plugin MESSAGE_LOGGER, CLEAR_URLS, SILENT_TYPING, NO_REPLY_MENTION, TEXT_REPLACE, SEND_TIMESTAMPS,
    ANONYMISE_FILE_NAMES, UNINDENT, REVERSE_IMAGE_SEARCH, TRANSLATE, SILENT_MESSAGE_TOGGLE;

// The rooms that these concern draw their effects.
extern const Plugin MESSAGE_SELECT, MEMBER_COUNT, PLATFORM_INDICATORS, READ_ALL_NOTIFICATIONS_BUTTON, SHOW_ME_YOUR_NAME,
    TYPING_INDICATOR, CALL_TIMER, ALWAYS_TRUST, NO_BLOCKED_MESSAGES, BETTER_NSFW_TAG, GAME_ACTIVITY_TOGGLE;

// The names that ShowMeYourName shows; `mode` is its setting.
struct AuthorNames {
  std::string_view primary;
  std::string_view secondary{};  // may be empty
  bool operator==(const AuthorNames&) const = default;
};
AuthorNames author_names(std::string_view mode, std::string_view shown_name, std::string_view username);

// CallTimer: "1:02:03", or "1h 2m 3s" if `in_words`.
std::string format_elapsed(std::chrono::seconds, bool in_words);

}

}
