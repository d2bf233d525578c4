#pragma once

#include <string>
#include <vector>

#include "app/pages.h"
#include "discord/routes/forums.h"
#include "store/store.h"

// Which posts a forum shows, and the requests that find them. The posts themselves are threads in the store.
namespace ui::forum {

using discord::model::Channel, discord::model::Message, discord::model::Snowflake;

// An answer of the service. Its threads are in the store.
struct PostPage {
  std::vector<Snowflake> posts;
  size_t size = 0;  // with those that can't be read
  bool has_more = false;
};

struct Listing {
  std::vector<Snowflake> posts;  // each once, as they came
  bool is_loaded = false;        // the first page came, or failed
  bool has_more = false;
  bool operator==(const Listing&) const = default;
};

// The posts of the forum that was shown last, so that coming back from a post requests nothing again.
struct Feed {
  Snowflake forum;
  std::vector<Snowflake> chosen_tags;  // the user's to change; follow_forum sees it
  discord::routes::PostFilter filter;  // with which the posts below were requested
  std::string name;                    // the search text; empty: none
  double typed_at = 0;                 // when the search text changed
  Listing active, archived, found;
  size_t archived_pages = 1;  // how many are wanted
  bool is_loading = false;    // some wanted page
  uint32_t revision = 0;      // grows whenever listed_posts may return something else
};

// Call it in every frame that shows the forum: it loads the posts that its filter and the search text need. Returns the
// last page, or one that is loading or has failed.
app::Loaded<PostPage> follow_forum(App&, const Channel& forum, std::string_view search_text);

// For a card whose text didn't come with the pages. Its post may have become active between the requests for active and
// for archived posts, or be on a later page.
void ask_for_first_message(App&, Snowflake post);

// Pinned ones first, then the active ones, then the archived ones; or what a search found.
std::vector<const Channel*> listed_posts(const store::Store&, const Feed&);

Snowflake last_activity(const Channel& post);
bool is_pinned(const Channel& post);

}
