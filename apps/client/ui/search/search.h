#pragma once

#include <optional>
#include <string>

#include "app/app.h"
#include "discord/api/error.h"
#include "discord/model/message_list.h"

// The message search that was submitted last, and its answer.
namespace ui::search {

struct Search {
  std::string query;
  std::optional<discord::model::Snowflake> guild;
  discord::model::Snowflake channel;
  std::optional<ApiResult<discord::model::FoundMessages>> found{};  // none: still searching
  uint32_t number = 0;  // tells it from earlier ones, also of the same query
  size_t listed = 0;    // hits of the answer, with those deleted since
  uint64_t gateway_returns = 0;
  bool was_sent = false;  // no: the query makes no sense
};

const Search* shown_search(App&);  // null: no panel of results. It shows only where was searched

// Call neither while drawing.
void start_search(App&, discord::model::Snowflake channel, std::string query);
void close_search(App&);

}
