#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "app/app.h"
#include "ui/guild_pages/member_search.h"
#include "ui/widgets/names.h"

// What the members page lists: the service's answers to a search or, failing that, the members that are known here.
namespace ui::guild_pages {

struct MemberSearch {
  Snowflake guild_id;
  std::string query, sent_query;
  uint32_t sort = 1;
  size_t page = 0, page_size = 12;
  std::optional<double> edited_at, retry_at;  // seconds of the toolkit's clock

  std::vector<FoundMember> rows;  // of the open page; while it loads, still those of the page before
  std::optional<uint64_t> total;
  std::string error;
  bool loading = false, local_fallback = false;
  std::vector<FoundMember> known_here;  // for the fallback

  size_t page_count() const;
};

void start_member_search(App&, Snowflake guild);
void send_member_search(App&);    // for what is typed, from the first page on
void follow_member_search(App&);  // in every frame: searches when the typing has paused, and loads the open page

}
