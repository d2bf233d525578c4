#include "ui/inbox/inbox.h"

#include <algorithm>
#include <optional>
#include <span>

#include "app/messages/message_actions.h"
#include "app/messages/message_copies.h"
#include "app/navigation.h"
#include "app/pages.h"
#include "app/settings/plugin_effects.h"
#include "discord/routes/messages.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/inbox/inbox_card.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/popout.h"

namespace ui::inbox {
namespace {

constexpr float WIDTH = 560;

struct Inbox {
  std::optional<Rect> button;  // none: closed
};

app::MessageCopies* loaded(App& app) {
  MessageList* mentions = app::find_loaded(app, routes::mentions());
  return mentions ? &mentions->messages : nullptr;
}

void draw_title(Ui& ui) {
  constexpr Colour LAVENDER{148, 156, 247, 255};
  constexpr float TAB_WIDTH = 105.6f;
  const auto& colours = palette::current();
  const Rect block = ui.allocate({ui.available_width(), 86}).rect;
  Painter& painter = ui.painter();
  paint_icon(painter, block.min + Vec2{26, 33}, icons::INBOX, 20, colours.header_primary);
  painter.text(block.min + Vec2{44, 33}, LEFT_CENTER, i18n::translate("Inbox"), fonts::bold(20),
               colours.header_primary);
  const Colour ink = palette::legible(LAVENDER);
  const Vec2 tab{block.min.x + 16, block.max.y};
  painter.text(tab + Vec2{TAB_WIDTH / 2, -13}, CENTER, i18n::translate("Mentions"), fonts::bold(14), ink);
  painter.rect({tab - Vec2{0, 2}, tab + Vec2{TAB_WIDTH, 0}}, CornerRadii::same(1), ink);
  const float y = block.max.y - 0.5f;
  painter.segment({block.min.x, y}, {block.max.x, y}, {1, colours.border});
}

void draw_nothing(Ui& ui) {
  const auto& colours = palette::current();
  ui.space(24);
  ui.centered_column([&](Ui& ui) {
    label(ui, "Nobody's mentioned you yet.", fonts::bold(16), colours.header_primary);
    ui.space(4);
    label(ui, "When someone @mentions you, it'll show up here.", fonts::plain(14), colours.text_muted);
  });
  ui.space(40);
}

// Consecutive messages from one channel share a card.
void draw_mentions(App& app, Ui& ui, std::span<const Message> mentions) {
  while (!mentions.empty()) {
    const Snowflake channel = mentions[0].channel_id;
    const auto end = std::ranges::find_if(mentions, [=](const Message& other) { return other.channel_id != channel; });
    const auto count = size_t(end - mentions.begin());
    if (const auto message = draw_card(app, ui, mentions.first(count))) {
      app.later([=](App& app) { app::go_to_channel(app, channel, *message); });
      popout::close(ui);
    }
    ui.space(16);
    mentions = mentions.subspan(count);
  }
}

void draw_contents(App& app, Ui& ui) {
  const auto mentions = app::load(app, routes::mentions());
  if (not_loaded(ui, mentions)) return ui.space(16);
  std::erase_if(mentions->messages, [&](const Message& each) { return app::hides_messages_of(app, each.author.id); });
  if (mentions->messages.empty()) return draw_nothing(ui);
  draw_mentions(app, ui, mentions->messages);
}

}

void toggle(App& app, const Rect& button) {
  auto& inbox = app.state<Inbox>();
  if (inbox.button) return void(inbox = {});
  inbox.button = button;
  app::keep_up_to_date(app, loaded);
  app::reload(app, routes::mentions());
}

bool is_open(App& app) {
  return app.state<Inbox>().button.has_value();
}

void draw(App& app, Context& ctx) {
  constexpr float MOST_HEIGHT = 512;
  auto& inbox = app.state<Inbox>();
  if (!inbox.button) return;
  Frame frame = frames::popout();
  frame.fill = palette::current().bg_window;  // so that the cards stand out
  const popout::Popout place{.id = "inbox",
                             .at = {inbox.button->max.x - WIDTH, inbox.button->max.y + 8},
                             .opener = inbox.button,
                             .width = WIDTH,
                             .frame = frame};
  const bool open = popout::show(ctx, place, [&](Ui& ui) {
    ui.spacing() = {};
    draw_title(ui);
    const ScrollArea area{.id = Id::of("inbox_list"), .max_size = {1e9f, MOST_HEIGHT}};
    area.show(ui, [&](Ui& ui) {
      Frame{.inner = {.left = 16, .right = 16, .top = 16}}.show(ui, [&](Ui& ui) { draw_contents(app, ui); });
    });
  });
  if (!open) inbox = {};
}

}
