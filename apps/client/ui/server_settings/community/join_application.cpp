/*
 * Draws the editor for the questions of a join application and changes the caller's list in place.
 * The functions for a single question or choice report a click on "remove" to the loop that called
 * them, which erases the entry after drawing the rest. EntryIds runs alongside each list and
 * supplies the ids for the widgets and for the focus on a new entry.
 */
#include "ui/server_settings/community/join_application.h"

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_settings/headings.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/entry_ids.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings {
namespace {

// These limits hide the links and buttons for adding. A longer list that was loaded is still drawn
// in full.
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
    // The type is written only after a choice in the box. One that isn't among ANSWER_KINDS shows
    // the placeholder and stays in the question as it was loaded.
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

// True: the choice is to be removed.
bool draw_choice(Ui& ui, Id id, std::string& choice) {
  bool is_removed = false;
  ui.row([&](Ui& ui) {
    // The 40 left free beside the field make room for the remove button.
    text_field(ui, {.text = choice,
                    .id = id,
                    .label = in_field("Enter a choice"),
                    .limit = 100,
                    .width = ui.available_width() - 40});
    is_removed = icon_button(ui, icons::CLOSE, {.tooltip = "Remove choice"}).clicked();
  });
  return is_removed;
}

void draw_choices(Ui& ui, std::vector<std::string>& choices) {
  // Derived from the surrounding scope, so the choices of two questions don't share ids.
  EntryIds ids(ui, ui.id().with("choice"), choices.size());
  std::optional<size_t> removed;
  for (size_t i = 0; i < choices.size(); ++i) {
    ui.scope(ids[i].with("row"), [&](Ui& ui) {
      if (draw_choice(ui, ids[i], choices[i])) removed = i;
    });
    ui.space(6);
  }
  // Erasing inside the loop would shift the entries still to be drawn. Ids and choices lose the
  // same entry here, which keeps them in step.
  if (removed) ids.erase(choices, *removed);
  if (choices.size() < MOST_CHOICES && text_link(ui, "Add a choice", palette::current().text_link).clicked()) {
    // The id one past the end is the one the new choice will have, so it is taken before the list
    // grows. The field first appears in the next frame and then has the focus.
    ui.ctx().request_focus(ids[choices.size()]);
    choices.emplace_back();
  }
}

// True: the question is to be removed.
bool draw_question(Ui& ui, Id id, FormQuestion& question) {
  const bool is_removed = draw_question_header(ui, question);
  ui.space(8);
  text_field(ui, {.text = question.label, .id = id, .label = in_field("Enter a question"), .limit = 300});
  // The choices are hidden for other types but not deleted, so switching back to multiple choice
  // brings them up again.
  if (question.field_type != form_field_type::MULTIPLE_CHOICE) return is_removed;
  ui.space(8);
  draw_choices(ui, question.choices);
  return is_removed;
}

}

void draw_join_application(Ui& ui, std::vector<FormQuestion>& questions) {
  subsection_title(ui, "Join Application");
  description(ui, "Add questions to your application. People don't join your server until you approve their "
                  "application. You'll have the option to DM applicants before approving or denying them.");
  ui.space(8);
  description(ui, "Approve or deny applications on Discord's website.");
  ui.space(16);
  field_label(ui, i18n::translate_format("QUESTIONS ({n}/{max})", {{"n", questions.size()}, {"max", MOST_QUESTIONS}}));

  const Frame card{.inner = Margin::same(12), .corners = CornerRadii::same(8), .fill = palette::current().bg_secondary};
  EntryIds ids(ui, Id::of("application_question"), questions.size());
  std::optional<size_t> removed;
  for (size_t i = 0; i < questions.size(); ++i) {
    // A scope of its own for each card keeps apart the ids made from ui.id(), such as that of the
    // "kind" box.
    ui.scope(ids[i].with("card"), [&](Ui& ui) {
      card.show(ui, [&](Ui& ui) {
        if (draw_question(ui, ids[i], questions[i])) removed = i;
      });
    });
    ui.space(8);
  }
  if (removed) ids.erase(questions, *removed);
  // Checked after the removal: with five questions and one just removed, the button is back in the
  // same frame.
  if (questions.size() < MOST_QUESTIONS && button(ui, "Add a question", {.kind = ButtonKind::Neutral}).clicked()) {
    ui.ctx().request_focus(ids[questions.size()]);
    questions.emplace_back();
  }
}

}
