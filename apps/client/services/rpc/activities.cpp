/*
 * Builds a new activity from the one a program sent, copying only chosen fields, so anything else
 * is dropped. Images come in three kinds: links, keys that are passed on as they are, and names.
 * image_links and needs_asset_list tell the caller what to look up first; normalise_activity then
 * replaces links and names by what the table holds for them.
 */
#include "services/rpc/activities.h"

#include <algorithm>
#include <cmath>

namespace rpc {
namespace {

using json::Kind, json::Value;

constexpr const char* IMAGES[] = {"large_image", "small_image"};

bool is_link(std::string_view image) {
  return image.starts_with("http");
}

// These need no lookup: a key with the "mp:" prefix, or an asset's id in digits.
bool is_asset_key(std::string_view image) {
  return image.starts_with("mp:") || is_id(image);
}

// Programs send seconds or milliseconds.
int64_t as_milliseconds(double time) {
  // Below 1e12 a time counts as seconds: 1.5 becomes 1500, while 1000000000000 stays as it is.
  constexpr double EARLIEST_MS = 1e12, BEYOND_64_BITS = 0x1p63;
  const double ms = std::round(time < EARLIEST_MS ? time * 1000 : time);
  // The limits come before the conversion, since converting a double that doesn't fit into int64_t
  // is undefined. 1e300 gives INT64_MAX.
  return ms >= BEYOND_64_BITS ? INT64_MAX : int64_t(std::max(ms, -BEYOND_64_BITS));
}

Value timestamps_of(const Value& given) {
  // Stays null if neither time is a number, and normalise_activity then leaves the field out.
  Value timestamps;
  for (const char* key : {"start", "end"})
    if (const auto time = given[key].number()) timestamps.set(key, as_milliseconds(*time));
  return timestamps;
}

Value assets_of(const Value& given, const AssetTable& table) {
  Value assets;
  for (const char* key : IMAGES) {
    const std::string_view image = given[key].text();
    if (is_asset_key(image))
      assets.set(key, image);
    else if (const auto known = table.find(image); !image.empty() && known != table.end())
      assets.set(key, known->second);
  }
  for (const char* key : {"large_text", "small_text", "large_url", "small_url"})
    if (given[key].kind() == Kind::Text) assets.set(key, given[key]);
  return assets;
}

std::vector<Value> button_texts(const Value& buttons, std::string_view key) {
  constexpr size_t MOST_BUTTONS = 2;
  std::vector<Value> texts;
  // Looks at one key of each button, skips values that aren't text, and stops collecting after
  // two.
  for (const Value& button : buttons.items())
    if (button[key].kind() == Kind::Text && texts.size() < MOST_BUTTONS) texts.push_back(button[key]);
  return texts;
}

}

bool is_id(std::string_view text) {
  return !text.empty() && text.find_first_not_of("0123456789") == text.npos;
}

uint64_t allowed_type(const Value& activity) {
  // The index is the type given, the entry is the type used: 2, 3 and 5 stay, 1 and 4 become 0. A
  // type that is missing, no integer or above 5 becomes 0 too.
  constexpr uint64_t ALLOWED[] = {0, 0, 2, 3, 0, 5};  // by the type given
  const uint64_t type = activity["type"].integer().value_or(0);
  return type < std::size(ALLOWED) ? ALLOWED[type] : 0;
}

std::vector<std::string> image_links(const Value& activity) {
  std::vector<std::string> links;
  for (const char* key : IMAGES)
    if (const std::string_view image = activity["assets"][key].text(); is_link(image)) links.emplace_back(image);
  return links;
}

bool needs_asset_list(const Value& activity) {
  return std::ranges::any_of(IMAGES, [&](const char* key) {
    const std::string_view image = activity["assets"][key].text();
    return !image.empty() && !is_link(image) && !is_asset_key(image);
  });
}

Value normalise_activity(std::string_view application, std::string_view name, const Value& activity,
                         const AssetTable& table) {
  constexpr int INSTANCE_FLAG = 1;
  Value made = json::object({{"application_id", application}, {"name", name}, {"type", allowed_type(activity)}});
  const auto set_if_given = [&](const char* key, const Value& value) {
    if (!value.is_null()) made.set(key, value);
  };
  for (const char* key :
       {"details", "state", "party", "secrets", "instance", "details_url", "state_url", "status_display_type"})
    set_if_given(key, activity[key]);
  // The flags come from "instance" alone; flags that the program sends are ignored.
  if (activity["instance"].boolean()) made.set("flags", INSTANCE_FLAG);
  set_if_given("timestamps", timestamps_of(activity["timestamps"]));
  set_if_given("assets", assets_of(activity["assets"], table));
  const auto labels = button_texts(activity["buttons"], "label"), links = button_texts(activity["buttons"], "url");
  // Labels and links go into separate lists that belong together by position, so their counts must
  // match. Two labels with one link leave out both lists.
  if (!labels.empty() && labels.size() == links.size()) {
    made.set("buttons", labels);
    made.set("metadata", json::object({{"button_urls", links}}));
  }
  return made;
}

}
