/*
 * Translates between a guild's settings and the choices on the form for who can join. Reading
 * gives the state to edit, merging brings in what others have changed meanwhile, and planning
 * compares the edit with the earlier state to find what has to be sent. A plan is refused with a
 * text for the user if rules or questions are missing.
 */
#include "ui/server_settings/community/access_state.h"

#include "base/merged.h"
#include "base/text/characters.h"
#include "discord/model/guild_features.h"

namespace ui::server_settings {
namespace {

std::vector<std::string> without_blanks(const std::vector<std::string>& lines) {
  std::vector<std::string> kept;
  // Lines are also trimmed, so " Be kind " is kept as "Be kind" and a line of spaces is dropped.
  for (const std::string& line : lines)
    if (const std::string_view words = text::trim(line); !words.empty()) kept.emplace_back(words);
  return kept;
}

Result<std::vector<FormQuestion>, Caption> checked_questions(const std::vector<FormQuestion>& typed) {
  std::vector<FormQuestion> asked;
  // Works on a copy, so the typed questions keep their blanks while the user goes on editing.
  for (FormQuestion question : typed) {
    question.label = std::string(text::trim(question.label));
    question.choices = without_blanks(question.choices);
    // Comes before the check of the choices, so a multiple choice question without a label is
    // dropped and not complained about.
    if (question.label.empty()) continue;
    if (question.field_type == form_field_type::MULTIPLE_CHOICE && question.choices.empty())
      return std::unexpected(Caption("Give each multiple choice question at least one choice."));
    asked.push_back(std::move(question));
  }
  if (asked.empty()) return std::unexpected(Caption("Add a non-server rules question to enable Apply to Join."));
  return asked;
}

}

AccessState read_access_state(const GuildSettings& guild, const ScreeningForm& form) {
  // Manual approval wins if the guild has both features. That it is discoverable as well is kept
  // in a field of its own, which the plan needs later.
  const JoinMode mode = has_feature(guild, feature::MANUAL_APPROVAL) ? JoinMode::ApplyToJoin
                        : has_feature(guild, feature::DISCOVERABLE)  ? JoinMode::Discoverable
                                                                     : JoinMode::InviteOnly;
  // The service turns the gate on for each application, even for one without rules.
  const bool has_rules = mode != JoinMode::ApplyToJoin || !form.rules.empty();
  return {mode, has_rules && has_feature(guild, feature::RULES_GATE), form, has_feature(guild, feature::DISCOVERABLE)};
}

AccessState merge_access(const AccessState& before, const AccessState& edited, const AccessState& now) {
  using base::merged;
  // The mode is merged first, because the merged one decides whether the switch for the rules
  // counts.
  const JoinMode mode = merged(before.join_mode, edited.join_mode, now.join_mode);
  // An application to join always includes the rules, so there is no switch for them.
  const bool has_switch = mode != JoinMode::ApplyToJoin;
  // The changes of others are applied to the edited lists, and not the other way round, so that the user can go on
  // writing in the same field.
  return {mode,
          has_switch ? merged(before.rules_required, edited.rules_required, now.rules_required) : now.rules_required,
          {base::merged_list(before.form.rules, now.form.rules, edited.form.rules),
           base::merged_list(before.form.questions, now.form.questions, edited.form.questions)},
          now.is_discoverable};
}

Result<AccessSavePlan, Caption> plan_access_save(const AccessState& before, const AccessState& edited) {
  AccessSavePlan plan;
  const bool discoverable = edited.join_mode == JoinMode::Discoverable;
  // Sent only if the mode was changed and the feature differs. From applications in a discoverable
  // guild, choosing invites sends false, while choosing discoverable sends nothing, as the guild
  // already is.
  if (edited.join_mode != before.join_mode && discoverable != before.is_discoverable) plan.discoverable = discoverable;

  const std::vector<std::string> rules = without_blanks(edited.form.rules);
  if (edited.join_mode == JoinMode::ApplyToJoin) {
    auto questions = checked_questions(edited.form.questions);
    // One unusable question refuses the whole plan, so nothing is saved in part.
    if (!questions) return std::unexpected(questions.error());
    plan.form = ScreeningForm{rules, std::move(*questions)};
    // The form is turned on when applications are new or when the rules weren't required so far;
    // otherwise only its contents are sent.
    if (before.join_mode != JoinMode::ApplyToJoin || !before.rules_required) plan.form_enabled = true;
    return plan;
  }
  if (edited.rules_required && rules.empty()) return std::unexpected(Caption("You need to add one or more rules."));
  // Going away from applications sets this even if the switch for the rules stayed the same, so
  // that the form is saved again below. There, both lists of rules are compared without blanks, so
  // an added empty line alone saves nothing.
  if (edited.rules_required != before.rules_required || before.join_mode == JoinMode::ApplyToJoin)
    plan.form_enabled = edited.rules_required;
  // Saving the form without its questions ends the applications.
  if (plan.form_enabled || rules != without_blanks(before.form.rules)) plan.form = ScreeningForm{.rules = rules};
  return plan;
}

}
