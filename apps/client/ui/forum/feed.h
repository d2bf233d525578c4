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

// Of the forum that was shown last, so that coming back from a post asks nothing anew.
struct Feed {
  Snowflake forum;
  std::vector<Snowflake> chosen_tags;  // the user's to change; follow_forum sees it
  discord::routes::PostFilter filter;  // what the posts below were asked with
  std::string name;                    // that they are searched for; empty: none
  double typed_at = 0;                 // when that was changed
  Listing active, archived, found;
  size_t archived_pages = 1;  // that are wanted
  bool is_loading = false;    // some page that is wanted
  uint32_t revision = 0;      // grows whenever listed_posts may answer otherwise
};

// In every frame that shows the forum: loads what its filter and the search text need. Answers with the last page of
// it, or with one that isn't there.
app::Loaded<PostPage> follow_forum(App&, const Channel& forum, std::string_view search_text);

// For a card that lacks its text once the pages have come. The post may have woken up between the question for active
// posts and that for archived ones, or lie beyond the pages.
void ask_for_first_message(App&, Snowflake post);

// Pinned ones first, then the active ones, then the archived ones; or what a search found.
std::vector<const Channel*> listed_posts(const store::Store&, const Feed&);

Snowflake last_activity(const Channel& post);
bool is_pinned(const Channel& post);

}
