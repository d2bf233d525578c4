#include "discord/routes/screening.h"

#include "base/merged.h"
#include "discord/model/lenient.h"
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

Route<ScreeningForm> save_screening_form(Snowflake guild, const ScreeningForm& before, const ScreeningForm& edited,
                                         std::optional<bool> enabled) {
  const auto body_on = [=](const Value& newest) {
    const ScreeningForm now = taken<ScreeningForm>(newest).value_or(before);
    const auto rules = base::merged_list(before.rules, edited.rules, now.rules);
    Value fields = list();
    if (!rules.empty()) fields.push(terms_field(rules));
    for (const FormQuestion& question : base::merged_list(before.questions, edited.questions, now.questions))
      fields.push(question_field(question));
    // Somebody else may have added questions meanwhile, which makes the form an application. A user who hasn't seen
    // them must not switch it off.
    const bool is_unseen_application = before.questions.empty() && !now.questions.empty();
    const auto switched = enabled == false && is_unseen_application ? std::nullopt : enabled;
    return without_nulls(object({{"form_fields", std::move(fields)}, {"enabled", switched}}));
  };
  return {Patch, path("/guilds/{}/member-verification", guild), Rebase{screening_form(guild).path, body_on}};
}

}
