#include "discord/routes/screening.h"

#include "discord/routes/building.h"

namespace discord::routes {
namespace {

Value terms_field(const std::vector<std::string>& rules) {
  return object({{"field_type", form_field_type::TERMS},
                 {"label", "Read and agree to the server rules"},
                 {"values", rules},
                 {"required", true}});
}

Value question_field(const FormQuestion& question) {
  Value field = question.source.kind() == json::Kind::Object ? question.source : object({});
  field.set("field_type", question.field_type);
  field.set("label", question.label);
  field.set("required", question.required);
  field.remove("choices");
  if (question.field_type == form_field_type::MULTIPLE_CHOICE) field.set("choices", question.choices);
  return field;
}

}

Route<ScreeningForm> screening_form(Snowflake guild) {
  return {Get, path("/guilds/{}/member-verification?with_guild=false", guild)};
}

Route<ScreeningForm> save_screening_form(Snowflake guild, const ScreeningForm& form, bool enabled) {
  Value fields = list();
  if (!form.rules.empty()) fields.push(terms_field(form.rules));
  for (const FormQuestion& question : form.questions) fields.push(question_field(question));
  return {Patch, path("/guilds/{}/member-verification", guild),
          object({{"form_fields", std::move(fields)}, {"enabled", enabled}})};
}

}
