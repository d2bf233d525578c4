/*
 * Applies the user's find and replace rules to messages being sent and, if switched on, to edits.
 * Both hooks lead to apply_rules, which parses the setting anew on each call and runs the rules
 * from top to bottom, each on the result of the one before.
 */
#include "base/text/characters.h"
#include "base/text/strings.h"
#include "discord/model/outgoing_message.h"
#include "plindor/plugins/catalogue.h"

namespace plindor::plugins {
namespace {

constexpr SettingDef SETTINGS[] = {
    {"rules", "Replacement rules",
     "One per line: `find => replace`. Blank lines and `//` comments are ignored. Rules see mentions and custom emoji "
     "as `<@id>` / `<:name:id>`, so a rule that matches digits can break them.",
     SettingDef::Text{.placeholder = "shrug => ¯\\_(ツ)_/¯", .multiline = true}},
    {"applyOnEdit", "Apply on edit", "Also apply replacement rules when editing a message.", SettingDef::Bool{false}},
};

// Each rule may double the text. This limit, far above that of messages, ends the growth.
constexpr size_t MOST_BYTES = 64 << 10;

// Inserted text is never searched again, so "a => aa" ends after one pass. `find` must not be
// empty, since it would match without consuming anything; apply_rules skips such rules.
std::string replaced(std::string_view text, std::string_view find, std::string_view replace) {
  std::string result;
  // At the limit the loop stops, and the rest is appended without replacements rather than cut
  // off.
  for (size_t at; result.size() + text.size() < MOST_BYTES && (at = text.find(find)) != text.npos;) {
    result.append(text.substr(0, at)).append(replace);
    text.remove_prefix(at + find.size());
  }
  return result.append(text);
}

void apply_rules(std::string& text, const PluginSettings& settings) {
  const std::string rules = settings.get_text("rules");
  for (const std::string_view line : text::split(rules, '\n')) {
    // The first arrow divides the line: "a => b => c" replaces "a" by "b => c".
    const size_t arrow = line.find("=>");
    const std::string_view find = text::trim(line.substr(0, arrow));
    if (arrow == line.npos || find.empty() || find.starts_with("//")) continue;
    // Nothing behind the arrow is allowed and deletes each match.
    text = replaced(text, find, text::trim(line.substr(arrow + 2)));
  }
}

bool replace_in_message(const PluginContext& context, OutgoingMessage& message) {
  apply_rules(message.content, context.settings);
  return true;
}

bool replace_in_edit(const PluginContext& context, Snowflake, std::string& text) {
  if (context.settings.is_on("applyOnEdit")) apply_rules(text, context.settings);
  return true;
}

}

constinit const Plugin TEXT_REPLACE{
    .info = {"TextReplace", "Automatically replaces text in your messages before they're sent using custom rules."},
    .settings = SETTINGS,
    .before_send = replace_in_message,
    .before_edit = replace_in_edit,
};

}
