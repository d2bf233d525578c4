#pragma once

#include <cstdint>
#include <vector>

#include "discord/routes/route.h"

namespace discord::routes {

struct PostFilter {
  bool by_creation = false;  // false: by the last message
  bool match_all = false;    // false: one of the tags is enough
  std::vector<Snowflake> tags{};

  bool operator==(const PostFilter&) const = default;
};

// Both answers contain "threads", which go to the store, their "first_messages" and "has_more".
Route<json::Value> forum_posts(Snowflake forum, const PostFilter&, bool archived, size_t offset);  // 25, newest first
Route<json::Value> search_forum_posts(Snowflake forum, const PostFilter&, std::string_view name);

// A list with the post's first message, or with another one if the first was deleted.
Route<json::Value> first_message(Snowflake post);

struct NewPost {
  std::string name, content;
  uint64_t flags = 0;  // of its first message
  std::vector<Snowflake> tags;
  std::optional<uint32_t> archive_after_minutes;  // none: three days
};
Route<json::Value> create_post(Snowflake forum, const NewPost&, const json::Value& attachments);  // null: no files

}
