#pragma once

#include <initializer_list>
#include <string_view>
#include <utility>

#include "base/json/value.h"

namespace discord::routes {

// The body of a PATCH. It contains only what the user changed, since somebody else may have changed the rest of the
// record after the form was opened. Lists and sets of bits can only be sent whole, so the user's changes are applied to
// the service's newest value (Rebase in route.h).
class Changes {
 public:
  bool has(std::string_view field) const { return fields_.has(field); }
  void replace(std::string_view field,
               json::Value);  // if it was changed; texts are compared as typed, and sent trimmed

  const json::Value& fields() const { return fields_; }
  bool needs_newest() const;
  json::Value on(const json::Value& newest) const;  // null: on what the user saw

 private:
  friend Changes changed_fields(const json::Value&, const json::Value&);
  friend Changes fields_together(json::Value);

  json::Value before_, fields_;
};

// The members of the object `after` that are missing or different in `before`.
Changes changed_fields(const json::Value& before, const json::Value& after);

// For a switch, a choice in a menu and other fields that change alone.
Changes one_field(std::string_view name, json::Value);
// For several fields that change independently. An empty optional is left out.
Changes given_fields(std::initializer_list<std::pair<std::string_view, json::Value>>);
// For fields that only make sense together, such as a new address and the password that allows it. Not for a form that
// edits a record.
Changes fields_together(json::Value);

}
