#include "store/kept_posts.h"

#include "store/channels.h"
#include "store/writer.h"

namespace store {

std::vector<KeptPost> posts_of(const Store& store, Snowflake forum) {
  std::vector<KeptPost> posts;
  const Channel* parent = channel(store, forum);
  if (!parent || !is_forum(parent->type)) return posts;
  for (const Snowflake id : threads_of(store, forum)) {
    const auto* first = look_up(Writer::index_of(store).first_messages, id);
    posts.push_back({*channel(store, id), first ? *first : std::nullopt});
  }
  return posts;
}

void put_back_posts(Store& store, std::vector<KeptPost> posts) {
  const AsOf kept = AsOf::before_everything();
  const Writer writer(store, kept);
  for (auto& [thread, first_message] : posts) {
    const Snowflake id = thread.id;
    if (is_archived(thread))
      put_back_channel(store, std::move(thread), kept);  // an active one that READY lacks has gone or is archived
    if (!first_message || !writer->channels.contains(id)) continue;
    writer.index.first_messages.try_emplace(id, std::move(first_message));
    writer.index.doubtful_posts.insert(id);
  }
}

bool is_told_of(const Store& store, Snowflake post) {
  return Writer::index_of(store).dates.channels.contains(post);
}

}
