#include "ui/server_settings/community/join_application.h"

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_settings/headings.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings {
namespace {

constexpr size_t MOST_QUESTIONS = 5, MOST_CHOICES = 8;

constexpr Choice<std::string_view> ANSWER_KINDS[] = {
    {form_field_type::TEXT_INPUT, "Short Answer"},
    {form_field_type::PARAGRAPH, "Paragraph"},
    {form_field_type::MULTIPLE_CHOICE, "Multiple Choice"},
};

// True: the question is to be removed.
bool draw_question_header(Ui& ui, FormQuestion& question) {
  bool is_removed = false;
  ui.row([&](Ui& ui) {
    ui.spacing().x = 8;
    if (std::string_view kind = question.field_type; select_box<std::string_view>(
            ui, ui.id().with("kind"), kind, ANSWER_KINDS, {.width = 180, .placeholder = "Short Answer"}))
      question.field_type = kind;
    ui.space(8);
    toggle_switch(ui, question.required)
        .describe(WidgetNode::Checkbox, i18n::translate("Required"), question.required ? "on" : "off");
    label(ui, "Required", fonts::plain(14), palette::current().text_normal);
    ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
      is_removed = icon_button(ui, icons::CLOSE, {.tooltip = "Remove question"}).clicked();
    });
  });
  return is_removed;
}

void draw_choices(Ui& ui, std::vector<std::string>& choices) {
  const Id id = ui.id().with("choice");
  std::optional<size_t> removed;
  for (size_t i = 0; i < choices.size(); ++i) {
    ui.row([&](Ui& ui) {
      text_field(ui, {.text = choices[i],
                      .id = id.with(i),
                      .hint = "Enter a choice",
                      .limit = 100,
                      .width = ui.available_width() - 40});
      if (icon_button(ui, icons::CLOSE, {.tooltip = "Remove choice"}).clicked()) removed = i;
    });
    ui.space(6);
  }
  if (removed) choices.erase(choices.begin() + ptrdiff_t(*removed));
  if (choices.size() < MOST_CHOICES && text_link(ui, "Add a choice", palette::current().text_link).clicked()) {
    ui.ctx().request_focus(id.with(choices.size()));
    choices.emplace_back();
  }
}

Id question_id(size_t place) {
  return Id::of("application_question", place);
}

}

void draw_join_application(Ui& ui, std::vector<FormQuestion>& questions) {
  subsection_title(ui, "Join Application");
  description(ui, "Add questions to your application. People don't join your server until you approve their "
                  "application. You'll have the option to DM applicants before approving or denying them.");
  ui.space(16);
  field_label(ui, i18n::translate_format("QUESTIONS ({n}/{max})", {{"n", questions.size()}, {"max", MOST_QUESTIONS}}));

  const Frame card{.inner = Margin::same(12), .corners = CornerRadii::same(8), .fill = palette::current().bg_secondary};
  std::optional<size_t> removed;
  for (size_t i = 0; i < questions.size(); ++i) {
    card.show(ui, [&](Ui& ui) {
      if (draw_question_header(ui, questions[i])) removed = i;
      ui.space(8);
      text_field(ui, {.text = questions[i].label, .id = question_id(i), .hint = "Enter a question", .limit = 300});
      if (questions[i].field_type != form_field_type::MULTIPLE_CHOICE) return;
      ui.space(8);
      draw_choices(ui, questions[i].choices);
    });
    ui.space(8);
  }
  if (removed) questions.erase(questions.begin() + ptrdiff_t(*removed));
  if (questions.size() < MOST_QUESTIONS && button(ui, "Add a question", {.kind = ButtonKind::Neutral}).clicked()) {
    ui.ctx().request_focus(question_id(questions.size()));
    questions.emplace_back();
  }
}

}
