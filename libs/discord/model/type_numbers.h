#pragma once

#include <cstdint>

// The numbers in the service's "type" and "style" fields, for records that keep a plain number. The types of messages
// are in message_type.h.
namespace discord::model {

namespace button_style {
inline constexpr uint8_t PRIMARY = 1, SECONDARY = 2, SUCCESS = 3, DANGER = 4, LINK = 5;
}

namespace component_type {
inline constexpr uint8_t ACTION_ROW = 1, BUTTON = 2, STRING_SELECT = 3, TEXT_INPUT = 4, USER_SELECT = 5,
                         ROLE_SELECT = 6, MENTIONABLE_SELECT = 7, CHANNEL_SELECT = 8, SECTION = 9, TEXT_DISPLAY = 10,
                         THUMBNAIL = 11, MEDIA_GALLERY = 12, FILE = 13, SEPARATOR = 14, CONTAINER = 17, LABEL = 18,
                         FILE_UPLOAD = 19;
}

namespace interaction_type {
inline constexpr uint8_t APPLICATION_COMMAND = 2, MESSAGE_COMPONENT = 3, MODAL_SUBMIT = 5;
}

inline constexpr uint32_t USUAL_ARCHIVE_MINUTES = 4320;  // a quiet thread is archived after three days

namespace notification_level {
inline constexpr uint8_t ALL_MESSAGES = 0, ONLY_MENTIONS = 1, NOTHING = 2;
inline constexpr uint8_t INHERITED = 3;  // a channel that follows its category or server
}

namespace reference_type {
inline constexpr uint8_t REPLY = 0, FORWARD = 1;
}

namespace sticker_format {
inline constexpr uint8_t PNG = 1, APNG = 2, LOTTIE = 3, GIF = 4;
}

namespace sticker_type {
inline constexpr uint8_t STANDARD = 1, FROM_SERVER = 2;
}

namespace text_input_style {
inline constexpr uint8_t ONE_LINE = 1, PARAGRAPH = 2;
}

}
