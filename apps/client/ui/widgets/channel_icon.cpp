#include "ui/widgets/channel_icon.h"

#include "ui/widgets/icons.h"

namespace ui {

const char* channel_icon(discord::model::ChannelType type, bool is_private) {
  using discord::model::ChannelType;
  if (is_thread(type)) return icons::THREAD;
  if (is_forum(type)) return is_private ? icons::PRIVATE_FORUM : icons::FORUM;
  if (type == ChannelType::Stage) return icons::STAGE;
  if (type == ChannelType::Voice) return is_private ? icons::PRIVATE_VOICE : icons::VOICE_CHANNEL;
  if (type == ChannelType::Announcement) return is_private ? icons::PRIVATE_ANNOUNCEMENTS : icons::ANNOUNCEMENTS;
  return is_private ? icons::PRIVATE_TEXT : icons::TEXT_CHANNEL;
}

}
