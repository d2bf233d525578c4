/*
 * Maps a channel's type to its icon and to the word for it. Both functions go through a chain of
 * tests where the first match wins, so the order of the lines matters.
 */
#include "ui/widgets/channel_icon.h"

#include "text/i18n.h"
#include "ui/widgets/icons.h"

namespace ui {

const char* channel_icon(discord::model::ChannelType type, bool is_private) {
  using discord::model::ChannelType;
  // Comes first, so threads look the same whether private or not.
  if (is_thread(type)) return icons::THREAD;
  if (type == ChannelType::Category) return icons::FOLDER;
  if (is_forum(type)) return is_private ? icons::PRIVATE_FORUM : icons::FORUM;
  if (type == ChannelType::Stage) return icons::STAGE;
  if (type == ChannelType::Voice) return is_private ? icons::PRIVATE_VOICE : icons::VOICE_CHANNEL;
  if (type == ChannelType::Announcement) return is_private ? icons::PRIVATE_ANNOUNCEMENTS : icons::ANNOUNCEMENTS;
  // Every type not matched above is drawn as a text channel.
  return is_private ? icons::PRIVATE_TEXT : icons::TEXT_CHANNEL;
}

std::string_view channel_kind(discord::model::ChannelType type) {
  using discord::model::ChannelType;
  // Asked before is_voice, so that a stage keeps its own name.
  if (type == ChannelType::Stage) return i18n::translate("Stage Channel");
  if (is_voice(type)) return i18n::translate("Voice Channel");
  return is_forum(type) ? i18n::translate("Forum") : std::string_view();
}

}
