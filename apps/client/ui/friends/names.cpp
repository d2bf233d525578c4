/*
 * Looks the name up in the store on each call; a missing relationship, an empty nickname or an
 * empty name just falls through to the next choice.
 */
#include "ui/friends/names.h"

#include "store/names.h"
#include "store/relationships.h"
#include "text/i18n.h"

namespace ui::friends {

std::string display_name(const store::Store& store, store::Snowflake user) {
  const auto* relationship = store::relationship(store, user);
  if (relationship && !relationship->nickname.empty()) return relationship->nickname;
  const std::string_view name = store::user_display_name(store, user);
  return std::string(name.empty() ? i18n::translate("Unknown") : name);
}

}
