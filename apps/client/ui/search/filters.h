#pragma once

#include <string>
#include <string_view>

#include "base/result.h"
#include "discord/model/search_filter.h"
#include "store/store.h"

// The values that filters accept, and the request that a query becomes.
namespace ui::search {

struct HasValue {
  std::string_view typed, sent;
};
inline constexpr HasValue HAS_VALUES[] = {
    {"image", "image"}, {"video", "video"}, {"link", "link"},       {"file", "file"},        {"embed", "embed"},
    {"sound", "sound"}, {"poll", "poll"},   {"sticker", "sticker"}, {"forward", "snapshot"},
};
inline constexpr std::string_view AUTHOR_TYPES[] = {"user", "bot", "webhook"};

std::string recent_date(int days_ago);  // in local time, as a filter accepts it: "2024-03-05"

// Looks up names as they are shown in that channel. An error is a sentence for the user.
Result<discord::model::SearchFilter> resolve_query(const store::Store&, const discord::model::Channel&,
                                                   std::string_view query);

}
