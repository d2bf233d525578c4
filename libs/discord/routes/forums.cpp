#include "discord/routes/forums.h"

#include "base/text/encodings.h"
#include "discord/model/type_numbers.h"
#include "discord/routes/building.h"

namespace discord::routes {
namespace {

Escaped tag_setting(const PostFilter& filter) {
  return {filter.match_all ? "match_all" : "match_some"};
}

std::optional<Escaped> tag_list(const PostFilter& filter) {
  if (filter.tags.empty()) return {};
  std::string ids;
  for (const Snowflake tag : filter.tags) ids += (ids.empty() ? "" : ",") + to_string(tag);
  return Escaped{ids};
}

}

Route<json::Value> forum_posts(Snowflake forum, const PostFilter& filter, bool archived, size_t offset) {
  return {Get, path("/channels/{}/threads/search?archived={}&sort_by={}&sort_order=desc&limit=25&tag_setting={}"
                    "&offset={}&tag={}",
                    forum, archived, Escaped{filter.by_creation ? "creation_time" : "last_message_time"},
                    tag_setting(filter), offset, tag_list(filter))};
}

Route<json::Value> search_forum_posts(Snowflake forum, const PostFilter& filter, std::string_view name) {
  return {Get, path("/channels/{}/threads/search?name={}&tag_setting={}&tag={}", forum,
                    Escaped{text::form_encode(name)}, tag_setting(filter), tag_list(filter))};
}

Route<json::Value> first_message(Snowflake post) {
  return {Get, path("/channels/{}/messages?limit=1&after={}", post, post.value - 1)};
}

Route<json::Value> create_post(Snowflake forum, const NewPost& post, const json::Value& attachments) {
  return {
      Post, path("/channels/{}/threads", forum),
      object({{"name", post.name},
              {"auto_archive_duration", post.archive_after_minutes.value_or(USUAL_ARCHIVE_MINUTES)},
              {"applied_tags", post.tags},
              {"message", without_nulls(object(
                              {{"content", post.content}, {"flags", post.flags}, {"attachments", attachments}}))}})};
}

}
