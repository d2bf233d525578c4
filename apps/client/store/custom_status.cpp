#include "store/custom_status.h"

#include "store/guilds.h"
#include "store/presences.h"
#include "store/users.h"
#include "store/writer.h"

namespace store {

std::optional<StatusLine> custom_status(const Store& store, Snowflake user) {
  if (is_me(store, user)) {
    const auto& own = store->own_custom_status;
    if (!own) return {};
    StatusLine line{own->text, {own->emoji_id, own->emoji_name.value_or("")}};
    if (own->emoji_id)
      if (const auto known = find_emoji(store, *own->emoji_id); known.emoji)
        line.emoji.animated = known.emoji->animated;
    return line;
  }
  for (const Activity& activity : activities(store, user)) {
    if (activity.type != ActivityType::Custom) continue;
    StatusLine line{activity.state, {}};
    if (activity.emoji) line.emoji = {activity.emoji->id, activity.emoji->name, activity.emoji->animated};
    return line;
  }
  return {};
}

void set_own_status(Store& store, std::string status, std::optional<CustomStatus> custom, AsOf as_of) {
  const Writer writer(store, as_of);
  if (!writer.take_news(writer.index.dates.status)) return;
  writer->own_status = std::move(status);
  writer->own_custom_status = std::move(custom);
  ++writer->revisions.presences;
}

}
