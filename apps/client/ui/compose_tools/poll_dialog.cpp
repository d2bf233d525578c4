#include "ui/compose_tools/poll_dialog.h"

#include <algorithm>

#include <fmt/format.h>

#include "app/creations.h"
#include "app/forms.h"
#include "app/messages/drafts.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "base/text/characters.h"
#include "discord/routes/polls.h"
#include "store/messages.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/emoji/emoji.h"
#include "toolkit/groups.h"
#include "ui/expression/emoji_popout.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/entry_ids.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/text_fields.h"

namespace ui::compose_tools {
namespace {

constexpr size_t LONGEST_QUESTION = 300, LONGEST_ANSWER = 55, FEWEST_ANSWERS = 2, MOST_ANSWERS = 10;
constexpr char FAILURE[] = "Couldn't post the poll: {error}";
constexpr Id QUESTION_FIELD = Id::of("poll_question");

constexpr Choice<uint32_t> DURATIONS[] = {{1, "1 hour"},  {4, "4 hours"},  {8, "8 hours"},  {24, "24 hours"},
                                          {72, "3 days"}, {168, "1 week"}, {336, "2 weeks"}};

drafts::NewPoll* poll_in(App& app, Snowflake channel) {
  auto& poll = app::draft(app, channel).poll;
  return poll ? &*poll : nullptr;
}

void close(App& app, Snowflake channel) {
  app::draft(app, channel).poll.reset();
}

bool is_complete(const routes::NewPoll& poll) {
  const auto has_text = [](const PollMedia& answer) { return !text::trim(answer.text).empty(); };
  return !text::trim(poll.question).empty() && std::ranges::any_of(poll.answers, has_text);
}

bool is_empty(const routes::NewPoll& poll) {
  const auto has_any = [](const PollMedia& answer) { return !answer.text.empty() || answer.emoji; };
  return poll.question.empty() && std::ranges::none_of(poll.answers, has_any);
}

app::ListCreated polls_in(Snowflake channel) {
  return [=](App& app) {
    std::vector<app::Created> polls;
    if (const auto* history = store::history(app.store(), channel))
      for (const Message& message : history->messages)
        if (message.poll && store::is_me(app.store(), message.author.id))
          polls.push_back({message.id, message.poll->question.text});
    return polls;
  };
}

std::string name_of(const routes::NewPoll& poll) {
  return std::string(text::trim(poll.question));
}

// Whether the server has created a poll that was on its way when the user left its account or the program ended.
bool was_made(App& app, Snowflake channel, const drafts::NewPoll& poll) {
  if (!poll.newest_before.value || poll.opening.is_sending()) return false;
  return poll.opening.has_arrived() || app::find_created(app, polls_in(channel), name_of(poll), poll.newest_before);
}

// A poll counts as being posted until the newest messages are loaded, which show whether it has arrived.
bool is_posting(App& app, Snowflake channel, const drafts::NewPoll& poll) {
  const auto* history = store::history(app.store(), channel);
  return poll.opening.is_sending() || (poll.newest_before.value && !(history && history->is_live()));
}

Snowflake place_read(App& app, Snowflake channel) {
  const auto* history = store::history(app.store(), channel);
  return history ? history->reads_at : Snowflake{};
}

void post(App& app, Snowflake channel) {
  drafts::NewPoll* poll = poll_in(app, channel);
  if (!poll || !is_complete(*poll)) return;
  const auto answered = [=, read = place_read(app, channel)](App& app, drafts::NewPoll* poll,
                                                             const ApiResult<json::Value>& answer) {
    if (app::failed(app, answer, FAILURE)) return;
    if (poll) close(app, channel);
    if (app::place(app).channel == channel && place_read(app, channel) == read) app::go_to_newest(app);
  };
  const auto find = [=](App& app) { return poll_in(app, channel); };
  poll->newest_before = app::newest_created(app, polls_in(channel));
  app::create(app, routes::create_poll(channel, *poll, app::make_nonce()), name_of(*poll), polls_in(channel),
              {app::for_form(app, find, answered), app::answer_words(poll->opening, FAILURE)});
}

void pick_emoji(App& app, Snowflake channel, size_t place, Vec2 button_corner) {
  const auto take = [=](App&, drafts::NewPoll& poll, ReactionEmoji picked) {
    // The service knows only one spelling of an emoji, with or without its variation selector.
    if (!picked.id) picked.name = emoji::unicode_emoji_text(picked.name).value_or(picked.name);
    if (place < poll.answers.size()) poll.answers[place].emoji = std::move(picked);
  };
  const auto find = [=](App& app) { return poll_in(app, channel); };
  expression::ask_for_emoji(
      app, {.at = button_corner + Vec2{8, -200}, .channel = channel, .picked = app::while_open(app, find, take)});
}

// Enter moves to the next answer, and adds one if needed. Call this before the fields are drawn, since Enter would
// leave them.
void step_on_enter(Context& ctx, const EntryIds& ids, std::vector<PollMedia>& answers) {
  for (size_t next = 0; next <= answers.size(); ++next) {
    if (!ctx.has_focus(next == 0 ? QUESTION_FIELD : ids[next - 1]) || !ctx.input().consume(Key::Enter)) continue;
    const bool wants_more = answers.size() < MOST_ANSWERS && !text::trim(answers.back().text).empty();
    if (next == answers.size() && wants_more) answers.emplace_back();
    return ctx.request_focus(ids[std::min(next, answers.size() - 1)]);
  }
}

void draw_question(Ui& ui, std::string& question) {
  field_label(ui, "Question");
  const TextField field{.text = question,
                        .id = QUESTION_FIELD,
                        .label = only_heard("Question"),
                        .hint = "What question do you want to ask?",
                        .limit = LONGEST_QUESTION,
                        .takes_focus = true};
  text_field(ui, field);
  ui.space(4);
  label(ui, fmt::format("{} / {}", text::length(question), LONGEST_QUESTION), fonts::plain(12),
        palette::current().text_muted);
}

// True: its remove button was clicked.
bool draw_answer(App& app, Ui& ui, Snowflake channel, size_t place, Id id, PollMedia& answer) {
  constexpr float HEIGHT = 40, BUTTON = 24, GAP = 8;
  const palette::Palette& colours = palette::current();
  const Group part(ui, WidgetNode::Group, std::to_string(place + 1), id.with("answer"));
  const Rect card = ui.allocate({ui.available_width(), HEIGHT}).rect;
  ui.painter().rect(card.grown(-1), CornerRadii::same(7), palette::black(colours.light ? 10 : 31),
                    {1, ui.ctx().has_focus(id) ? colours.text_link : palette::faint(51)});

  const Rect face = Rect::around({card.min.x + GAP + BUTTON / 2, card.center().y}, {BUTTON, BUTTON});
  const auto& emoji = answer.emoji;
  const auto picture = emoji ? emoji_image_url(emoji->id, emoji->name, emoji->animated) : std::nullopt;
  const IconLook add{.glyph = 17, .tooltip = "Add an emoji", .fill = NO_FILL};
  if (icon_button_at(ui, face, id.with("emoji"), picture ? "" : icons::EMOJI, add).clicked())
    app.later([=](App& app) { pick_emoji(app, channel, place, face.max); });
  if (picture) Image{.uri = *picture}.paint(ui, face.grown(-2));

  ui.child({.rect = card.grown(-BUTTON - 2 * GAP, 0), .layout = Layout::row(), .id = id.with("row")}, [&](Ui& ui) {
    const std::string_view hint = i18n::translate("Type your answer");
    const TextEdit field{.text = answer.text,
                         .name = hint,
                         .id = id,
                         .width = ui.available_width(),
                         .font = fonts::plain(15),
                         .colour = colours.text_normal,
                         .hint = Text(hint).colour(colours.text_muted),
                         .char_limit = LONGEST_ANSWER,
                         .margin = Margin::xy(0, 8)};
    field.show(ui);
  });

  const Rect bin = Rect::around({card.max.x - GAP - BUTTON / 2, card.center().y}, {BUTTON, BUTTON});
  const IconLook remove{.glyph = 15,
                        .tooltip = "Remove answer",
                        .fill = NO_FILL,
                        .ink = Shades{colours.interactive_normal, colours.danger}};
  return icon_button_at(ui, bin, id.with("remove"), icons::DELETE, remove).clicked();
}

void draw_answers(App& app, Ui& ui, Snowflake channel, EntryIds& ids, std::vector<PollMedia>& answers) {
  field_label(ui, "Answers");
  std::optional<size_t> removed;
  for (size_t place = 0; place < answers.size(); ++place) {
    if (place > 0) ui.space(8);
    if (draw_answer(app, ui, channel, place, ids[place], answers[place])) removed = place;
  }
  if (removed && answers.size() > FEWEST_ANSWERS)
    ids.erase(answers, *removed);
  else if (removed)
    answers[*removed] = {};

  if (answers.size() == MOST_ANSWERS) return;
  ui.space(10);
  if (!button(ui, "Add another answer", {.kind = ButtonKind::Neutral, .icon = icons::ADD}).clicked()) return;
  app.later([id = ids[answers.size()]](App& app) { app.ctx().request_focus(id); });
  answers.emplace_back();
}

void draw_footer(Ui& ui, routes::NewPoll& poll, bool is_posting) {
  constexpr float HEIGHT = 38;
  ui.sized({ui.available_width(), HEIGHT}, Layout::row(), [&](Ui& ui) {
    check_box(ui, poll.allow_multiselect, "Allow Multiple Answers");
    ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
      const ButtonLook look{.enabled = !is_posting && is_complete(poll), .min_size = {80, HEIGHT}};
      if (button(ui, is_posting ? "Posting…" : "Post", look).clicked()) modal::confirm(ui);
    });
  });
}

void draw_body(App& app, Ui& ui, Snowflake channel, routes::NewPoll& poll, bool is_posting) {
  ui.spacing().y = 0;
  EntryIds ids(ui, Id::of("poll_answer"), poll.answers.size());
  step_on_enter(ui.ctx(), ids, poll.answers);
  draw_question(ui, poll.question);
  ui.space(14);
  draw_answers(app, ui, channel, ids, poll.answers);
  ui.space(16);
  field_label(ui, "Duration");
  select_box(ui, Id::of("poll_duration"), poll.duration_hours, DURATIONS,
             {.width = ui.available_width(), .text_size = 15});
  ui.space(20);
  draw_footer(ui, poll, is_posting);
}

}

void open_poll_dialog(App& app, Snowflake channel) {
  app::draft(app, channel).poll = {{.answers = std::vector<PollMedia>(FEWEST_ANSWERS)}};
}

void draw_poll_dialog(App& app, Context& ctx) {
  const auto channel = app::place(app).channel;
  drafts::NewPoll* poll = channel ? poll_in(app, *channel) : nullptr;
  if (!poll) return;
  if (was_made(app, *channel, *poll)) return close(app, *channel);
  const modal::Dialog look{.id = "poll_dialog",
                           .title = "Create a Poll",
                           .width = 496,
                           .foot = modal::Foot::None,
                           .opening = &poll->opening,
                           .closes_outside = is_empty(*poll),
                           .keeps_words = true};
  const auto answer =
      modal::show(ctx, look, [&](Ui& ui) { draw_body(app, ui, *channel, *poll, is_posting(app, *channel, *poll)); });
  if (answer == modal::Confirmed) app.later([=](App& app) { post(app, *channel); });
  if (answer != modal::Dismissed) return;
  if (!poll->opening.is_sending()) return close(app, *channel);
  poll->opening.set_left(true);  // the dialog comes back if the poll is refused
}

}
