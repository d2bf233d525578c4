#include "ui/chat/notices/poll_result.h"

#include <algorithm>
#include <cmath>
#include <string>

#include <fmt/format.h>

#include "app/messages/mention_names.h"
#include "app/navigation.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/chat/notices/embed_facts.h"
#include "ui/chat/notices/system_notices.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"

namespace ui::chat {
namespace {

struct Outcome {
  std::string question, winner;  // `winner` is empty if there is none
  std::string votes;
};

uint64_t votes_in(const Embed& embed, std::string_view name) {
  return number_fact(embed, name).value_or(0);
}

Outcome outcome_of(const Message& message) {
  const auto found = std::ranges::find(message.embeds, "poll_result", &Embed::type);
  const Embed nothing;
  const Embed& embed = found == message.embeds.end() ? nothing : *found;
  const std::string_view question = fact(embed, "poll_question_text"), answer = fact(embed, "victor_answer_text");
  const uint64_t total = votes_in(embed, "total_votes"), most = votes_in(embed, "victor_answer_votes");

  Outcome outcome{.question = app::shown_text(question.empty() ? i18n::translate("A poll") : question)};
  if (!answer.empty() && most > 0) {
    const std::string_view emoji = fact(embed, "victor_answer_emoji_name");
    outcome.winner = app::shown_text(emoji.empty() ? std::string(answer) : fmt::format("{} {}", emoji, answer));
    const double percent = total ? std::round(double(most) * 100 / double(total)) : 0;
    outcome.votes = i18n::translate_format("Winning answer • {pct}%", {{"pct", uint64_t(percent)}});
  } else {
    outcome.votes = total == 1 ? std::string(i18n::translate("1 vote"))
                               : i18n::translate_format("{total} votes", {{"total", total}});
  }
  return outcome;
}

void draw_view_button(App& app, Ui& ui, const Message& message, const Rect& card) {
  if (!message.message_reference || !message.message_reference->message_id) return;
  const Rect rect = Rect::from_size({card.max.x - 98, card.center().y - 16}, {86, 32});
  const ButtonLook look{.kind = ButtonKind::Neutral, .fill = Shades{palette::faint(36), palette::faint(61)}};
  if (!button_at(ui, rect, Id::of("view_poll", message.id), "View Poll", look).clicked()) return;
  app.later([channel = message.channel_id, poll = *message.message_reference->message_id](App& app) {
    app::jump_to_message(app, channel, poll);
  });
}

}

void draw_poll_result(App& app, Ui& ui, const Message& message) {
  constexpr float WIDEST = 380, HEIGHT = 56, SIDE = 14, ROOM_FOR_BUTTON = 104;
  const auto& colours = palette::current();
  const Outcome outcome = outcome_of(message);
  draw_poll_notice(app, ui, message, outcome.question);
  ui.space(1);

  const Rect card = ui.allocate({std::min(ui.available_width(), WIDEST), HEIGHT}).rect;
  ui.painter().rect(card, CornerRadii::same(8), colours.bg_secondary, {1, palette::faint(31)});
  const Vec2 left = card.min + Vec2{SIDE, 0};
  const float width = card.width() - SIDE - ROOM_FOR_BUTTON;
  const bool has_winner = !outcome.winner.empty();
  constexpr float MARK = 20;
  const Rect title = paint_line(ui, left + Vec2{0, 19},
                                has_winner ? std::string_view(outcome.winner) : i18n::translate("There was no winner"),
                                fonts::bold(14), colours.header_primary, has_winner ? width - MARK : width);
  if (has_winner) {
    const Vec2 mark{title.max.x + 10, card.min.y + 19};
    ui.painter().circle(mark, 7, palette::GREEN);
    paint_icon(ui.painter(), mark, icons::CHECK, 8, palette::WHITE);
  }
  paint_line(ui, left + Vec2{0, 38}, outcome.votes, fonts::plain(12.5f), colours.text_muted, width);
  draw_view_button(app, ui, message, card);
}

}
