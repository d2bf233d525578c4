#pragma once

#include <cstdint>

// The bits of the service's "flags" fields.
namespace discord::model {

namespace activity_flag {
inline constexpr uint32_t EMBEDDED = 1 << 8;  // it runs within the service itself
}

namespace attachment_flag {
inline constexpr uint64_t SPOILER = 1 << 3;
}

namespace channel_flag {
inline constexpr uint32_t PINNED_POST = 1 << 1;
inline constexpr uint32_t POST_NEEDS_TAG = 1 << 4;
inline constexpr uint32_t NO_MENTION_COUNT = 1 << 7;
inline constexpr uint32_t NOT_LISTED = 1 << 17;
}

namespace channel_settings_flag {
inline constexpr uint64_t UNREAD_BY_MENTIONS = 1 << 9;
inline constexpr uint64_t UNREAD_BY_ALL = 1 << 10;
inline constexpr uint64_t PINNED = 1 << 11;  // a conversation, at the top of the list
inline constexpr uint64_t OPTED_IN = 1 << 12;
}

namespace guild_settings_flag {
inline constexpr uint64_t UNREAD_BY_ALL = 1 << 11;
inline constexpr uint64_t UNREAD_BY_MENTIONS = 1 << 12;
inline constexpr uint64_t ONLY_OPTED_IN = 1 << 14;  // only the channels opted into are listed
}

namespace message_flag {
inline constexpr uint64_t EMBEDS_HIDDEN = 1 << 2;
inline constexpr uint64_t HAS_THREAD = 1 << 5;
inline constexpr uint64_t ONLY_FOR_ME = 1 << 6;  // ephemeral
inline constexpr uint64_t LOADING = 1 << 7;      // an application is still thinking
inline constexpr uint64_t SILENT = 1 << 12;
}

namespace user_flag {
inline constexpr uint64_t VERIFIED_APP = 1 << 16;
}

}
