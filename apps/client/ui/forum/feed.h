#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "app/app.h"
#include "discord/routes/forums.h"
#include "store/store.h"

// Which posts a forum shows, and the requests that find them. The posts themselves are threads in the store.
namespace ui::forum {

using discord::model::Channel, discord::model::Message, discord::model::Snowflake;

struct Pages {
  std::vector<Snowflake> posts;  // each once, as they came
  size_t next_offset = 0;
  bool is_loaded = false;  // the first page came, or failed
  bool is_loading = false, has_more = false;
  std::string error;
};

struct NameSearch {
  std::string query;
  std::optional<double> due;  // none: it was sent
  Pages found;
};

// Of the forum that was shown last, so that coming back from a post asks nothing anew.
struct Feed {
  Snowflake forum;
  std::vector<Snowflake> chosen_tags;  // the user's to change; follow_forum sees it
  discord::routes::PostFilter filter;  // what the posts below were asked with
  Pages active, archived;
  std::optional<NameSearch> search;
  std::unordered_map<Snowflake, double> asked_singly;  // posts, and when their first message was asked for

  // Of the gateway, and when I joined the server: what is new begins with a store that lacks archived posts.
  std::pair<std::string, Snowflake> session;
  uint64_t gateway_returns = 0;
  uint32_t round = 0;     // an answer to an earlier round is dropped
  uint32_t revision = 0;  // grows whenever listed_posts may answer otherwise
};

// In every frame that shows the forum: asks for what its filter and the search text need.
void follow_forum(App&, const Channel& forum, std::string_view search_text);
void reload_posts(App&);
void load_more_posts(App&);  // the next archived ones

// For a card that lacks its text once the pages have come. The post may have woken up between the question for active
// posts and that for archived ones, or lie beyond the pages.
void ask_for_first_message(App&, Snowflake post);

// Pinned ones first, then the active ones, then the archived ones; or what a search found.
std::vector<const Channel*> listed_posts(const store::Store&, const Feed&);

Snowflake last_activity(const Channel& post);
bool is_pinned(const Channel& post);

}
