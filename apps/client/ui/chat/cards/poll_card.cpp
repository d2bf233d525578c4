#include "ui/chat/cards/poll_card.h"

#include <algorithm>
#include <cmath>

#include "app/messages/mention_names.h"
#include "app/messages/message_actions.h"
#include "discord/model/message_type.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"

namespace ui::chat {
namespace {

using Answers = std::vector<uint32_t>;

constexpr Colour OWN_BAR{88, 36, 14, 115}, WINNERS_BAR{29, 27, 26, 46}, BAR{16, 15, 15, 26};
constexpr Colour ROW{8, 8, 7, 13}, ROW_HOVERED{16, 15, 15, 26};
constexpr float RADIUS = 8;

// The ticked answers of a poll, kept while the message scrolls out of view.
struct Choice {
  Answers ticked;  // in the order of the clicks
  bool shows_results = false;
};

struct Standing {
  uint32_t total = 0, most = 0;
  bool has_voted = false, is_closed = false;
};

PollAnswerCount count_of(const Poll& poll, uint32_t answer) {
  if (poll.results)
    for (const PollAnswerCount& count : poll.results->answer_counts)
      if (count.id == answer) return count;
  return {};
}

// None: the poll doesn't end. 0: it is closed.
std::optional<int64_t> seconds_left(const Poll& poll) {
  if (poll.results && poll.results->is_finalized) return 0;
  const auto end = format::unix_ms_of(poll.expiry);
  return end ? std::optional(std::max<int64_t>((*end - format::now_ms()) / 1000, 0)) : std::nullopt;
}

Standing standing_of(const Poll& poll) {
  Standing standing{.is_closed = seconds_left(poll) == 0};
  if (!poll.results) return standing;
  for (const PollAnswerCount& count : poll.results->answer_counts) {
    standing.total += count.count;
    standing.has_voted |= count.me_voted;
  }
  for (const PollAnswer& answer : poll.answers)
    standing.most = std::max(standing.most, count_of(poll, answer.answer_id).count);
  return standing;
}

std::string votes(uint32_t count) {
  if (count == 1) return std::string(i18n::translate("1 vote"));
  return i18n::translate_format("{total} votes", {{"total", count}});
}

// The answer that the user has chosen is marked with a tick, which a screen reader can't see.
std::string spoken_votes(const PollAnswerCount& count) {
  return count.me_voted ? fmt::format("{}, {}", votes(count.count), i18n::translate("Selected")) : votes(count.count);
}

class PollCard {
 public:
  PollCard(App& app, const Message& message, Choice& choice)
      : app_(app), message_(message), poll_(*message.poll), choice_(choice), standing_(standing_of(poll_)) {}

  void draw(Ui& ui) {
    ui.spacing().y = 0;
    const palette::Palette& colours = palette::current();
    ui.label(Text(app::shown_text(poll_.question.text)).font(fonts::bold(17)).colour(colours.header_primary));
    ui.space(4);
    const char* how = poll_.allow_multiselect ? "Select one or more answers" : "Select one answer";
    ui.label(Text(i18n::translate(how)).size(13).colour(colours.text_muted));
    ui.space(12);
    for (const PollAnswer& answer : poll_.answers) {
      if (&answer != &poll_.answers.front()) ui.space(8);
      row(ui, answer);
    }
    ui.space(14);
    footer(ui);
  }

 private:
  // Users vote where the poll was posted, not in a thread that began with it.
  bool takes_no_vote() const {
    return message_.type == message_type::THREAD_STARTER || store::is_shut(app_.store(), message_.channel_id);
  }
  bool shows_results() const {
    return standing_.has_voted || standing_.is_closed || choice_.shows_results || takes_no_vote();
  }

  void row(Ui& ui, const PollAnswer& answer) {
    constexpr float LOWEST = 46, AROUND_TEXT = 4, BESIDE_OPTION = 36, BESIDE_RESULT = 120, LEAST_ROOM = 100;
    const bool results = shows_results();
    const float width = ui.available_width(), whole = width - text_left(answer);
    // In a narrow chat the numbers are below the text.
    const float below = results && whole - BESIDE_RESULT < LEAST_ROOM ? 18 : 0;
    const float room = whole - (results && below == 0 ? BESIDE_RESULT : BESIDE_OPTION);
    const std::string words = app::shown_text(answer.poll_media.text);
    const GalleyRef text = ui.painter().layout(words, fonts::bold(15), palette::current().header_primary, room);
    const float height = std::max(LOWEST, std::ceil(text->rect.height()) + 2 * AROUND_TEXT + below);
    const Response row = ui.allocate({width, height}, results ? Sense::hover() : Sense::clicks());
    if (results) {
      row.describe(WidgetNode::Other, words, spoken_votes(count_of(poll_, answer.answer_id)));
      return result(ui, row.rect, answer, text, below);
    }
    const bool ticked = std::ranges::count(choice_.ticked, answer.answer_id) > 0;
    row.hand().describe(poll_.allow_multiselect ? WidgetNode::Checkbox : WidgetNode::Radio, words,
                        ticked ? "on" : "off");
    option(ui, row, answer, text, ticked);
  }

  void option(Ui& ui, const Response& row, const PollAnswer& answer, const GalleyRef& text, bool ticked) {
    ui.painter().rect(row.rect, CornerRadii::same(RADIUS), is_lit(row) ? ROW_HOVERED : ROW);
    if (ticked) outline(ui, row.rect);
    answer_text(ui, row.rect, answer, text);
    tick(ui.painter(), {row.rect.max.x - 22, row.rect.center().y}, ticked);
    if (!row.clicked()) return;
    if (ticked) {
      std::erase(choice_.ticked, answer.answer_id);
    } else {
      if (!poll_.allow_multiselect) choice_.ticked.clear();
      choice_.ticked.push_back(answer.answer_id);
    }
  }

  void tick(Painter& painter, Vec2 center, bool ticked) const {
    const palette::Palette& colours = palette::current();
    const LineStyle line{1.5f, colours.interactive_normal};
    if (poll_.allow_multiselect) {
      const Rect box = Rect::around(center, {18, 18});
      if (!ticked) return painter.rect(box.grown(-1.5f), CornerRadii::same(4), {}, line);
      painter.rect(box, CornerRadii::same(4), colours.accent);
      paint_icon(painter, center, icons::CHECK, 10, palette::WHITE);
    } else if (ticked) {
      painter.circle(center, 9, colours.accent);
      painter.circle(center, 3.5f, palette::WHITE);
    } else {
      painter.circle(center, 8.5f, {}, line);
    }
  }

  void result(Ui& ui, const Rect& row, const PollAnswer& answer, const GalleyRef& text, float below) {
    const PollAnswerCount votes_here = count_of(poll_, answer.answer_id);
    const float share = standing_.total ? float(votes_here.count) / float(standing_.total) : 0;
    ui.painter().rect(row, CornerRadii::same(RADIUS), ROW);
    if (share > 0) {
      const bool wins = standing_.is_closed && votes_here.count == standing_.most;
      const Colour bar = votes_here.me_voted ? OWN_BAR : wins ? WINNERS_BAR : BAR;
      ui.painter().rect(Rect::from_size(row.min, {row.width() * share, row.height()}), CornerRadii::same(RADIUS), bar);
    }
    if (votes_here.me_voted) outline(ui, row);
    answer_text(ui, {row.min, {row.max.x, row.max.y - below}}, answer, text);

    const palette::Palette& colours = palette::current();
    const float middle = below > 0 ? row.max.y - 4 - below / 2 : row.center().y;
    const std::string percent = fmt::format("{}%", std::lround(share * 100));
    const Rect number =
        ui.painter().text({row.max.x - 14, middle}, RIGHT_CENTER, percent, fonts::bold(14), colours.header_primary);
    const Rect count = ui.painter().text({number.min.x - 8, middle}, RIGHT_CENTER, votes(votes_here.count),
                                         fonts::plain(13), colours.text_muted);
    if (!votes_here.me_voted) return;
    const Vec2 badge{count.min.x - 14, middle};
    ui.painter().circle(badge, 8, colours.accent);
    paint_icon(ui.painter(), badge, icons::CHECK, 8, palette::WHITE);
  }

  static void outline(Ui& ui, const Rect& row) {
    constexpr float WIDTH = 1.5f;
    ui.painter().rect(row.grown(-WIDTH / 2), CornerRadii::same(RADIUS), {}, {WIDTH, palette::current().accent});
  }

  static std::optional<std::string> picture_of(const PollAnswer& answer) {
    const auto& emoji = answer.poll_media.emoji;
    return emoji ? ui::emoji_image_url(emoji->id, emoji->name, emoji->animated) : std::nullopt;
  }

  static float text_left(const PollAnswer& answer) { return picture_of(answer) ? 46 : 14; }

  static void answer_text(Ui& ui, const Rect& row, const PollAnswer& answer, const GalleyRef& text) {
    if (const auto picture = picture_of(answer))
      Image{.uri = *picture}.paint(ui, Rect::from_size({row.min.x + 14, row.center().y - 11}, {22, 22}));
    ui.painter().galley({row.min.x + text_left(answer), row.center().y - text->rect.height() / 2}, text,
                        palette::current().header_primary);
  }

  // The button is at the right. In a narrow list the texts beside it take several lines.
  void footer(Ui& ui) {
    constexpr Layout WRAPPING{Direction::LeftToRight, Align::Center, true};
    ui.spacing().x = 6;
    ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
      const ButtonLook look{.enabled = !choice_.ticked.empty(), .min_size = {72, 34}};
      if (!shows_results() && button(ui, "Vote", look).clicked()) vote(std::exchange(choice_, {}).ticked);
      ui.with_layout(WRAPPING, [&](Ui& ui) { draw_standing(ui); });
    });
  }

  void draw_standing(Ui& ui) {
    const Colour muted = palette::current().text_muted;
    const std::string left = poll_time_left(poll_);
    ui.label(
        Text(left.empty() ? votes(standing_.total) : votes(standing_.total) + "  •  " + left).size(13).colour(muted));
    if (standing_.is_closed || takes_no_vote()) return;
    ui.label(Text("•").size(13).colour(muted));
    draw_link(ui);
  }

  void draw_link(Ui& ui) {
    const char* caption = standing_.has_voted     ? "Remove Vote"
                          : choice_.shows_results ? "Go back to vote"
                                                  : "Show results";
    if (!inline_link(ui, caption, fonts::plain(13), palette::current().text_normal).clicked()) return;
    if (standing_.has_voted) {
      choice_.ticked.clear();
      vote({});
    } else {
      choice_.shows_results = !choice_.shows_results;
    }
  }

  void vote(Answers answers) {
    app_.later([channel = message_.channel_id, id = message_.id, answers = std::move(answers)](App& app) {
      app::vote(app, channel, id, answers);
    });
  }

  App& app_;
  const Message& message_;
  const Poll& poll_;
  Choice& choice_;
  const Standing standing_;
};

}

void draw_poll(App& app, Ui& ui, const Message& message) {
  if (!message.poll) return;
  constexpr float WIDEST = 460, MARGIN = 16;
  ui.space(4);
  const palette::Palette& colours = palette::current();
  const float width = std::min(ui.available_width(), WIDEST) - 2 * MARGIN;
  Choice choice = ui.data().get_or(Id::of("poll", message.id), Choice{});
  const Frame frame{.inner = Margin::same(MARGIN),
                    .corners = CornerRadii::same(8),
                    .fill = colours.bg_secondary,
                    .line = {1, colours.border}};
  frame.show(ui, [&](Ui& ui) {
    ui.set_width(width);
    PollCard(app, message, choice).draw(ui);
  });
  ui.data().set(Id::of("poll", message.id), std::move(choice));
}

std::string poll_time_left(const Poll& poll) {
  constexpr int64_t MINUTE = 60, HOUR = 60 * MINUTE, DAY = 24 * HOUR;
  const auto seconds = seconds_left(poll);
  if (!seconds) return {};
  if (*seconds == 0) return std::string(i18n::translate("Poll closed"));
  if (*seconds >= DAY) return i18n::translate_format("{n}d left", {{"n", *seconds / DAY}});
  if (*seconds >= HOUR) return i18n::translate_format("{n}h left", {{"n", *seconds / HOUR}});
  return i18n::translate_format("{n}m left", {{"n", std::max<int64_t>(*seconds / MINUTE, 1)}});
}

std::string spoken_answer(const Poll& poll, const PollAnswer& answer) {
  const Standing standing = standing_of(poll);
  if (!standing.has_voted && !standing.is_closed) return answer.poll_media.text;
  return fmt::format("{}: {}", answer.poll_media.text, spoken_votes(count_of(poll, answer.answer_id)));
}

}
