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

  std::vector<FoundMember> members;  // from the first row on
  std::vector<FoundMember> last;     // from the last row backwards, once the pager has gone there
  std::optional<uint64_t> total;
  std::string error;
  uint64_t gateway_returns = 0;  // when it was asked last
  bool loading = false, exhausted = false, local_fallback = false;

  std::optional<double> edited_at, retry_at, refresh_at;  // seconds of the toolkit's clock
  uint64_t request_seq = 0;                               // only the last request's answer counts

  size_t page_count() const;
  const FoundMember* row(size_t index) const;  // null: it isn't loaded
};

void start_member_search(App&, Snowflake guild);
void send_member_search(App&);
void members_changed(App&, std::optional<Snowflake> guild);  // none: of any. They are asked for again soon
void follow_member_search(App&);  // in every frame: searches when the typing has paused, and loads what the page lacks

}
