#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "store/store.h"
#include "toolkit/types.h"
#include "ui/composer/completion/query.h"

namespace ui::composer {

enum class Group : uint8_t { People, Everyone, Roles, Other };  // with a line between groups

struct Suggestion {
  Group group = Group::Other;
  std::string name;                            // as shown
  std::string note;                            // beside it
  std::string insertion;                       // replaces the typed word, in the form that is sent
  std::optional<toolkit::Colour> colour;       // of the name
  const discord::model::User* user = nullptr;  // shown with an avatar
  const char* icon = "";                       // of a channel
  std::string picture;                         // address of an emoji's
  bool is_standard_emoji = false;
};

// The best come first. Valid for this frame only.
std::vector<Suggestion> find_suggestions(const store::Store&, discord::model::Snowflake channel, const Query&,
                                         uint8_t skin_tone);
std::string heading(const Query&, const std::vector<Suggestion>&);  // empty: none

}
