/*
 * Splits a guild's screening form into rules and questions in one pass over its fields, and keeps
 * the questions in their order.
 */
#include "discord/model/screening_form.h"

#include <utility>

#include "base/json/reader.h"

namespace discord::model {
namespace {

using json::Value;

std::vector<std::string> texts_in(const Value& list) {
  std::vector<std::string> texts;
  for (const Value& item : list.items())
    if (item.kind() == json::Kind::Text) texts.emplace_back(item.text());
  return texts;
}

// A missing "required" is not equal to false, so such a question counts as required.
FormQuestion question_from(const Value& field) {
  return {.field_type = std::string(field["field_type"].text()),
          .label = std::string(field["label"].text()),
          .choices = texts_in(field["choices"]),
          .required = field["required"] != Value(false),
          .source = field};
}

}

bool read(json::Reader& reader, ScreeningForm& form) {
  Value record;
  if (!read(reader, record)) return false;
  // std::exchange gives the old value, so the first terms field sets the rules; later ones are
  // dropped and don't become questions.
  bool has_terms = false;
  for (const Value& field : record["form_fields"].items()) {
    if (field["field_type"].text() != form_field_type::TERMS)
      form.questions.push_back(question_from(field));
    else if (!std::exchange(has_terms, true))
      form.rules = texts_in(field["values"]);
  }
  return true;
}

}
