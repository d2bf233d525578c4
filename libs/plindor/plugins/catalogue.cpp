/*
 * Collects the addresses of the plug-ins in one table, for the host to load.
 */
#include "plindor/plugins/catalogue.h"

namespace plindor {

std::span<const Plugin* const> registry() {
  using namespace plugins;
  // Static, because the returned span merely points at it. Moving an entry changes the order of
  // the hooks, and host_test.cpp addresses ANONYMISE_FILE_NAMES as index 9.
  static constexpr const Plugin* ALL[] = {
      &MESSAGE_LOGGER,
      &CLEAR_URLS,
      &MESSAGE_SELECT,
      &SILENT_TYPING,
      &NO_REPLY_MENTION,
      &TEXT_REPLACE,
      &SEND_TIMESTAMPS,
      &MEMBER_COUNT,
      &PLATFORM_INDICATORS,
      &ANONYMISE_FILE_NAMES,
      &UNINDENT,
      &REVERSE_IMAGE_SEARCH,
      &TRANSLATE,
      &SILENT_MESSAGE_TOGGLE,
      &READ_ALL_NOTIFICATIONS_BUTTON,
      &SHOW_ME_YOUR_NAME,
      &TYPING_INDICATOR,
      &CALL_TIMER,
      &ALWAYS_TRUST,
      &NO_BLOCKED_MESSAGES,
      &BETTER_NSFW_TAG,
      &GAME_ACTIVITY_TOGGLE,
  };
  return ALL;
}

}
