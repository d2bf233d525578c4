#include "ui/chat/cards/thread_summary.h"

#include <algorithm>

#include "app/messages/message_actions.h"
#include "store/channels.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/durations.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/shades.h"

namespace ui::chat {
namespace {

std::string count_text(const Channel* thread) {
  const uint32_t count = thread ? thread->message_count : 0;
  if (count == 0) return std::string(i18n::translate("See Thread ›"));
  if (count == 1) return std::string(i18n::translate("1 Message ›"));
  return i18n::translate_format("{n} Messages ›", {{"n", count}});
}

std::string age_text(std::optional<Snowflake> thread, const Channel* channel) {
  const auto newest = channel && channel->last_message_id ? channel->last_message_id : thread;
  return newest ? format::time_ago(created_ms(*newest)) : "";
}

}

Rect draw_thread_summary(App& app, Ui& ui, std::optional<Snowflake> thread, std::string_view name) {
  constexpr float HEIGHT = 56, MARGIN = 9, GAP = 8;
  const auto& colours = palette::current();
  const Channel* channel = thread ? store::channel(app.store(), *thread) : nullptr;
  const auto lay_out = [&](std::string_view text, const FontSpec& font, Colour ink) {
    return ui.painter().layout(text, font, ink);
  };
  // The text behind a line is always shown in full, and the line is cut.
  const auto lay_out_before = [&](const GalleyRef& end, std::string_view text, const FontSpec& font, Colour ink) {
    const float room = ui.available_width() - 2 * MARGIN - GAP - end->rect.width();
    return lay_out(cut_to_width(ui, text, font, room), font, ink);
  };
  const GalleyRef count = lay_out(count_text(channel), fonts::bold(14), colours.text_link);
  const GalleyRef title = lay_out_before(count, name, fonts::bold(14), colours.header_primary);
  const GalleyRef age = lay_out(age_text(thread, channel), fonts::plain(14), colours.text_muted);
  const bool has_messages = channel && channel->message_count > 0;
  const GalleyRef note =
      lay_out_before(age, has_messages ? "" : i18n::translate("There are no recent messages in this thread."),
                     fonts::plain(14), colours.text_normal);

  const auto width_of = [](const GalleyRef& a, const GalleyRef& b) { return a->rect.width() + b->rect.width() + GAP; };
  const float width = std::max(width_of(title, count), width_of(note, age)) + 2 * MARGIN;
  const Response card = ui.allocate({std::min(width, ui.available_width()), HEIGHT}, Sense::clicks());
  ui.painter().rect(card.rect, CornerRadii::same(4), palette::faint(is_lit(card) ? 41 : 31));

  Painter inside = ui.painter_at(card.rect);
  const auto paint_row = [&](float middle, const GalleyRef& first, const GalleyRef& second) {
    const float left = card.rect.min.x + MARGIN, y = card.rect.min.y + middle;
    inside.galley({left, y - first->rect.height() / 2}, first, {});
    inside.galley({left + first->rect.width() + GAP, y - second->rect.height() / 2}, second, {});
  };
  paint_row(18, title, count);
  if (has_messages)
    paint_row(38, age, note);
  else
    paint_row(38, note, age);

  if (!thread) return card.rect;
  card.hand().describe(WidgetNode::Button, name);
  if (card.clicked()) app.later([id = *thread](App& app) { app::go_to_channel(app, id); });
  return card.rect;
}

}
