/*
 * Turns an AutoMod rule into the texts and switches of a form, and a form back into a rule.
 * `rule_form` fills the form; `checked_rule` copies the form's rule, lets `take_trigger` and then
 * `take_actions` write into the copy, and gives back either that copy or the first message about
 * what is missing. The form's own rule still has the lists and actions from before the edit, so
 * unedited lists, further alerts and newer kinds of action are taken from there.
 */
#include "ui/server_settings/safety/automod_form.h"

#include <algorithm>

#include <fmt/ranges.h>

#include "base/text/characters.h"
#include "base/text/strings.h"

namespace ui::server_settings {
namespace {

using namespace automod_action;
using namespace automod_trigger;

constexpr uint32_t MOST_MENTIONS = 50;

std::string joined(const std::vector<std::string>& entries, std::string_view separator) {
  return fmt::to_string(fmt::join(entries, separator));
}

// A list that wasn't edited stays as it is: other programs may have saved entries that contain the separator.
void take_list(std::vector<std::string>& entries, std::string_view typed, std::string_view separator) {
  if (typed == joined(entries, separator)) return;
  entries.clear();
  // Line breaks split first, then the separator's first character, and trimming drops the space
  // after a comma. With ", " the text "a, b\nc" gives a, b and c; with "\n" commas don't split, so
  // the pattern "a{1,3}" stays whole.
  for (const std::string_view line : text::split(typed, '\n'))
    for (const std::string_view piece : text::split(line, separator.front()))
      if (const std::string_view entry = text::trim(piece); !entry.empty()) entries.emplace_back(entry);
}

bool has_longer(const std::vector<std::string>& entries, size_t most) {
  return std::ranges::any_of(entries, [&](const std::string& entry) { return text::length(entry) > most; });
}

// `take_trigger` and `take_actions` return what is missing in the form; null: nothing.
const char* take_trigger(AutoModRule& rule, const AutoModRuleForm& form) {
  take_list(rule.keywords, form.keywords, ", ");
  take_list(rule.patterns, form.patterns, "\n");
  take_list(rule.allow_list, form.allow_list, ", ");
  // Picking the same presets in another order then gives the same rule.
  std::ranges::sort(rule.presets);
  if (rule.trigger == CUSTOM_WORDS && rule.keywords.empty() && rule.patterns.empty())
    return "Add at least one word or pattern to block.";
  if (has_longer(rule.keywords, 60) || has_longer(rule.allow_list, 60)) return "A word can have up to 60 characters.";
  if (has_longer(rule.patterns, 260)) return "A pattern can have up to 260 characters.";
  if (rule.trigger == FLAGGED_WORDS && rule.presets.empty()) return "Pick at least one list of words.";
  if (rule.trigger != MENTION_SPAM) return nullptr;
  const uint64_t limit = id_from(text::trim(form.mention_limit)).value_or(Snowflake{}).value;
  // Compared as 64 bits, before the cast below: 4294967297 cast first would wrap to 1 and pass.
  if (limit < 1 || limit > MOST_MENTIONS) return "The mention limit must be between 1 and 50.";
  rule.mention_limit = uint32_t(limit);
  return nullptr;
}

// Another program may have given the rule several alerts; the form shows the last.
void add_alerts(std::vector<AutoModAction>& actions, const AutoModRuleForm& form) {
  // `earlier` trails the loop by one alert, so each alert but the last is copied when the next one
  // turns up, and the form's channel takes the place of the last. Alerts to 5 and 6 stay 5 and 6
  // if nothing is edited; picking 9 gives 5 and 9, and picking 5 gives a single 5.
  const AutoModAction* earlier = nullptr;
  for (const AutoModAction& action : form.rule.actions) {
    if (action.type != SEND_ALERT) continue;
    if (earlier && earlier->alert_channel != form.alert_channel) actions.push_back(*earlier);
    earlier = &action;
  }
  actions.push_back({.type = SEND_ALERT, .alert_channel = form.alert_channel});
}

const char* take_actions(AutoModRule& rule, const AutoModRuleForm& form) {
  if (form.sends_alert && !form.alert_channel) return "Pick a channel to send alerts to.";
  std::vector<AutoModAction> actions;
  if (form.blocks_message)
    actions.push_back({.type = BLOCK_MESSAGE, .custom_message = std::string(text::trim(form.custom_message))});
  if (form.sends_alert) add_alerts(actions, form);
  // A time-out that the trigger doesn't allow is dropped without a message of its own. If it was
  // the only response, the list ends up empty and the form is refused below.
  if (form.times_out && can_time_out(rule))
    actions.push_back({.type = TIME_OUT, .timeout_seconds = form.timeout_seconds});
  // The form has no switch for newer kinds of action, and keeps them.
  for (const AutoModAction& action : rule.actions)
    if (action.type > TIME_OUT) actions.push_back(action);
  // Replaced only now, because the loop above still reads the old actions from `rule`.
  rule.actions = std::move(actions);
  return rule.actions.empty() ? "Pick at least one response." : nullptr;
}

}

AutoModRuleForm rule_form(const AutoModRule& rule) {
  AutoModRuleForm form{.rule = rule,
                       .keywords = joined(rule.keywords, ", "),
                       .patterns = joined(rule.patterns, "\n"),
                       .allow_list = joined(rule.allow_list, ", "),
                       .mention_limit = std::to_string(rule.mention_limit)};
  // Of several actions of one kind the last wins, which `add_alerts` counts on. A kind that is
  // absent leaves its switch off and its value at the default.
  for (const AutoModAction& action : rule.actions) {
    if (action.type == BLOCK_MESSAGE) {
      form.blocks_message = true;
      form.custom_message = action.custom_message;
    } else if (action.type == SEND_ALERT) {
      form.sends_alert = true;
      form.alert_channel = action.alert_channel;
    } else if (action.type == TIME_OUT) {
      form.times_out = true;
      form.timeout_seconds = action.timeout_seconds;
    }
  }
  return form;
}

// Blocking is already switched on, so a new SPAM rule passes `checked_rule` as it is, while
// CUSTOM_WORDS still needs a word or pattern.
AutoModRuleForm new_rule_form(std::string name, uint8_t trigger) {
  return rule_form({.name = std::move(name), .trigger = trigger, .actions = {{.type = BLOCK_MESSAGE}}});
}

bool can_time_out(const AutoModRule& rule) {
  return rule.trigger == CUSTOM_WORDS || rule.trigger == MENTION_SPAM;
}

Result<AutoModRule, Caption> checked_rule(const AutoModRuleForm& form) {
  AutoModRule rule = form.rule;
  rule.name = text::trim(form.rule.name);
  // The trigger goes first: a form that lacks both a list of words and an alert channel is told
  // about the list.
  if (const char* missing = take_trigger(rule, form)) return std::unexpected(Caption(missing));
  if (const char* missing = take_actions(rule, form)) return std::unexpected(Caption(missing));
  return rule;
}

}
