#pragma once

#include <optional>
#include <string>

#include "app/pages.h"
#include "discord/model/message_list.h"
#include "discord/model/search_filter.h"

// The message search that was submitted last, and its answer.
namespace ui::search {

struct Search {
  std::string query;
  std::optional<discord::model::Snowflake> guild;
  discord::model::Snowflake channel;
  discord::model::SearchFilter filter{};
  std::optional<discord::routes::Route<discord::model::FoundMessages>> question{};  // none: the query isn't valid
  app::ApiError refusal{};                                                          // why it isn't
  uint32_t number = 0;  // differs for each search, also for the same query
};

struct Hits {
  discord::model::FoundMessages found;
  size_t listed = 0;  // including messages that were deleted since
};

const Search* shown_search(App&);  // null: there is no panel of results. It shows only in the place that was searched
app::Loaded<Hits> load_hits(App&, const Search&);

// Call none of these while drawing.
void start_search(App&, discord::model::Snowflake channel, std::string query);
void load_older_hits(App&);  // adds them below the others
void close_search(App&);

}
