#include "ui/server_settings/community/server_rules.h"

#include <algorithm>

#include "base/text/characters.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_settings/headings.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/entry_ids.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/text_fields.h"
#include "ui/widgets/tooltips.h"

namespace ui::server_settings {
namespace {

constexpr size_t MOST_RULES = 16, LONGEST_RULE = 300;
constexpr Vec2 NUMBER_CELL{24, 36};
constexpr Id NEW_RULE = Id::of("new_server_rule");

constexpr const char* EXAMPLE_RULES[] = {"Be civil and respectful", "No spam or self-promotion",
                                         "No age-restricted or obscene content", "Help keep things safe"};

void draw_heading(Ui& ui, AccessState& access) {
  constexpr const char* EXPLANATION = "Members must agree to rules before they can chat or interact in the server.";
  // An application to join always includes the rules.
  if (access.join_mode != JoinMode::ApplyToJoin)
    return void(toggle_row(ui, "Server Rules", access.rules_required, EXPLANATION));
  subsection_title(ui, "Server Rules");
  description(ui, EXPLANATION);
  ui.space(12);
}

void draw_number(Ui& ui, size_t place, Colour ink) {
  ui.painter().text(ui.allocate(NUMBER_CELL).rect.center(), CENTER, std::to_string(place + 1), fonts::bold(15), ink);
}

enum class RowAnswer : uint8_t { Nothing, Removed, Written };

RowAnswer draw_rule_row(Ui& ui, size_t place, Id id, std::string& rule) {
  RowAnswer answer = RowAnswer::Nothing;
  ui.row([&](Ui& ui) {
    draw_number(ui, place, palette::current().header_primary);
    const float width = ui.available_width() - 38;
    const TextField field{
        .text = rule, .id = id, .label = in_field("Enter a rule"), .limit = LONGEST_RULE, .width = width};
    if (text_field(ui, field).submitted) answer = RowAnswer::Written;
    if (icon_button(ui, icons::CLOSE, {.tooltip = "Remove"}).clicked()) answer = RowAnswer::Removed;
  });
  return answer;
}

void draw_new_rule_row(Ui& ui, std::string& typed, std::vector<std::string>& rules) {
  const Caption add = "Add a rule";
  const float button_room = std::max(128.f, caption_size(ui.painter(), add.shown(), fonts::bold(14)).x + 48);
  ui.row([&](Ui& ui) {
    draw_number(ui, rules.size(), palette::current().text_muted);
    const FieldAnswer field = text_field(ui, {.text = typed,
                                              .id = NEW_RULE,
                                              .label = in_field("Enter a rule"),
                                              .limit = LONGEST_RULE,
                                              .width = ui.available_width() - button_room});
    const bool is_clicked = button(ui, add,
                                   {.kind = ButtonKind::Neutral,
                                    .enabled = !text::trim(typed).empty(),
                                    .min_size = {ui.available_width(), 36}})
                                .clicked();
    if ((!is_clicked && !field.submitted) || text::trim(typed).empty()) return;
    add_typed_rule(rules, typed);
    typed.clear();
    field.response.request_focus();
  });
}

void draw_example_rules(Ui& ui, std::vector<std::string>& rules) {
  ui.space(16);
  field_label(ui, "EXAMPLE RULES");
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {8, 8};
    for (const char* example : EXAMPLE_RULES) {
      if (!tooltip(button(ui, example, {.kind = ButtonKind::Neutral}), "Add this rule").clicked()) continue;
      rules.emplace_back(i18n::translate(example));
      ui.ctx().request_focus(NEW_RULE);
    }
  });
}

}

void add_typed_rule(std::vector<std::string>& rules, std::string_view new_rule) {
  if (rules.size() < MOST_RULES && !text::trim(new_rule).empty()) rules.emplace_back(text::trim(new_rule));
}

void draw_server_rules(Ui& ui, AccessState& access, std::string& new_rule) {
  std::vector<std::string>& rules = access.form.rules;
  draw_heading(ui, access);
  EntryIds ids(ui, Id::of("server_rule"), rules.size());
  std::optional<size_t> removed, written;
  for (size_t i = 0; i < rules.size(); ++i) {
    ui.scope(ids[i].with("row"), [&](Ui& ui) {
      const RowAnswer answer = draw_rule_row(ui, i, ids[i], rules[i]);
      if (answer == RowAnswer::Removed) removed = i;
      if (answer == RowAnswer::Written) written = i;
    });
    ui.space(6);
  }
  if (removed) ids.erase(rules, *removed);
  if (rules.size() < MOST_RULES) draw_new_rule_row(ui, new_rule, rules);
  // Enter in a rule leads to the next one. The focus moves after the loop, so that the next field doesn't take the same
  // key.
  if (written) ui.ctx().request_focus(*written + 1 < rules.size() ? ids[*written + 1] : NEW_RULE);
  if (rules.empty()) draw_example_rules(ui, rules);
}

}
