#pragma once

#include <optional>
#include <string>
#include <vector>

#include "discord/model/reaction.h"
#include "ui/forum/feed.h"

// What the card of a post shows. It points into the store, so it is good for one frame.
namespace ui::forum {

using discord::model::ForumTag, discord::model::Reaction;

struct PostCard {
  std::string_view title;
  std::vector<const ForumTag*> tags;
  std::string created_text, activity_text;  // "5m ago"
  uint32_t reply_count = 0;
  bool unread = false, pinned = false, locked = false;

  // The rest comes from the post's first message. Without an author, that was deleted or isn't loaded.
  const discord::model::User* author = nullptr;
  bool is_starter_deleted = false;
  std::string_view author_name;
  std::string preview;        // on one line
  std::string thumbnail_url;  // empty: none
  std::optional<Reaction> reaction;
};

struct CardOptions {
  int thumbnail_px = 0;
  bool shows_spoilers = false;
};

PostCard post_card(const store::Store&, const Feed&, const Channel& forum, const Channel& post, const CardOptions&);

std::vector<const ForumTag*> tags_of(const Channel& forum, const Channel& post);  // tags that the forum still has

// The forum's default reaction, used or not; else the most used one.
std::optional<Reaction> featured_reaction(const Channel& forum, const Message& starter);
std::string post_thumbnail_url(const Message& starter, const CardOptions&);  // empty: it has no picture

}
