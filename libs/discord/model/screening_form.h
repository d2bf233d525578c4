#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/json/value.h"

namespace json {
class Reader;
}

namespace discord::model {

namespace form_field_type {
inline constexpr std::string_view TERMS = "TERMS", TEXT_INPUT = "TEXT_INPUT", PARAGRAPH = "PARAGRAPH",
                                  MULTIPLE_CHOICE = "MULTIPLE_CHOICE";
}

struct FormQuestion {
  std::string field_type{form_field_type::TEXT_INPUT};
  std::string label{};
  std::vector<std::string> choices{};  // only for MULTIPLE_CHOICE
  bool required = true;
  json::Value source{};  // the field as it came, to send back what we don't edit

  bool operator==(const FormQuestion&) const = default;
};

// What people accept and answer before they become members of a guild. The service calls it member verification.
struct ScreeningForm {
  std::vector<std::string> rules{};
  std::vector<FormQuestion> questions{};

  bool operator==(const ScreeningForm&) const = default;
};

bool read(json::Reader&, ScreeningForm&);

}
