#pragma once

#include <initializer_list>
#include <string_view>
#include <utility>

#include "base/json/value.h"

namespace discord::routes {

// The body of a PATCH, which says what its user changed and never the rest of a record, as it was when the form was
// opened: somebody else may have changed that since. Lists, sets of bits and such can be sent only whole, so they are
// laid over what the service has by then (Rebase in route.h).
class Changes {
 public:
  bool has(std::string_view field) const { return fields_.has(field); }
  void replace(std::string_view field,
               json::Value);  // if it was changed; texts are compared as typed, and sent trimmed

  const json::Value& fields() const { return fields_; }
  bool needs_newest() const;
  json::Value on(const json::Value& newest) const;  // null: as the user saw it

 private:
  friend Changes changed_fields(const json::Value&, const json::Value&);
  friend Changes fields_together(json::Value);

  json::Value before_, fields_;
};

// The members of the object `after` that `before` lacks or has otherwise.
Changes changed_fields(const json::Value& before, const json::Value& after);

// For a switch, a menu's choice and other things that change singly.
Changes one_field(std::string_view name, json::Value);
// For several things that change singly: an empty optional is left out.
Changes given_fields(std::initializer_list<std::pair<std::string_view, json::Value>>);
// For what makes sense only together, such as a new address and the password that allows it. A form that edits a
// record has no business here.
Changes fields_together(json::Value);

}
