#include "ui/chat/actions/hover_toolbar.h"

#include <algorithm>

#include "app/messages/message_actions.h"
#include "media/emoji_images.h"
#include "store/message_rights.h"
#include "style/palette.h"
#include "text/i18n.h"
#include "toolkit/context.h"
#include "ui/chat/actions/message_menu.h"
#include "ui/chat/actions/share_dialog.h"
#include "ui/chat/list/new_messages_bar.h"
#include "ui/chat/message/reactions_row.h"
#include "ui/expression/emoji_popout.h"
#include "ui/expression/frequent_emoji.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/tooltips.h"

namespace ui::chat {
namespace {

constexpr float BUTTON = 32, MARGIN = 2, HEIGHT = BUTTON + 2 * MARGIN, ABOVE_ROW = 16, TO_EDGE = 16;
constexpr size_t QUICK_REACTIONS = 3;

struct Toolbar {
  std::optional<Snowflake> message;
  Rect rect;
  uint64_t pass = 0;
  double time = 0;
};

// A frame may draw the list twice, with the message in different places. Both times the previous picture decides which
// message is hovered.
struct Toolbars {
  Toolbar last, before;
  std::vector<std::string> emoji;  // unchanged while the toolbar stays, so that a second click hits the same emoji
  static constexpr auto lives = app::Lives::Channel;
};

using Question = bool (*)(const store::Store&, const Message&);

bool always(const store::Store&, const Message&) {
  return true;
}

struct Tool {
  const char* icon;
  const char* tooltip;
  Question is_shown;
  void (*run)(App&, Snowflake channel, Snowflake message, const Rect& button);
};

// clang-format off: one line each, or branches that add some side by side won't merge
constexpr Tool TOOLS[] = {
    {icons::EMOJI, "Add Reaction", store::can_react, [](App& app, Snowflake channel, Snowflake message, const Rect& button) { expression::ask_for_reaction(app, channel, message, {button.min.x - 360, button.max.y + 4}); }},
    {icons::REPLY, "Reply", store::can_answer, [](App& app, Snowflake channel, Snowflake message, const Rect&) { app::start_reply(app, channel, message); }},
    {icons::FORWARD_MESSAGE, "Forward", store::can_forward, [](App& app, Snowflake channel, Snowflake message, const Rect&) { share_dialog::forward(app, channel, message); }},
    {icons::EDIT, "Edit", store::can_edit, [](App& app, Snowflake channel, Snowflake message, const Rect&) { app::start_edit(app, channel, message); }},
    {icons::MORE, "More", always, [](App& app, Snowflake channel, Snowflake message, const Rect& button) { open_message_menu(app, channel, message, {button.min.x - 200, button.max.y + 4}); }},
};
// clang-format on

class ToolbarButtons {
 public:
  ToolbarButtons(App& app, Ui& ui, const Message& message, Vec2 at) : app_(app), ui_(ui), message_(message), at_(at) {}

  void draw(const std::string& emoji) {
    const Response button = next(emoji, "React", emoji);
    const float side = is_lit(button) ? 22 : 20;
    Image{.uri = emoji::image_url(emoji)}.paint(ui_, Rect::around(button.rect.center(), {side, side}));
    if (button.clicked())
      app_.later([channel = message_.channel_id, id = message_.id, emoji](App& app) {
        react(app, channel, id, {.name = emoji});
      });
  }

  void draw(const Tool& tool) {
    const Response button = next(tool.tooltip, tool.tooltip, i18n::translate(tool.tooltip));
    const auto& colours = palette::current();
    paint_icon(ui_.painter(), button.rect.center(), tool.icon, 18,
               is_lit(button) ? colours.interactive_hover : colours.interactive_normal);
    if (button.clicked())
      app_.later([channel = message_.channel_id, id = message_.id, run = tool.run, rect = button.rect](App& app) {
        run(app, channel, id, rect);
      });
  }

 private:
  // The key isn't translated, since two labels may have the same translation.
  Response next(std::string_view key, const char* caption, std::string_view label) {
    const Rect rect = Rect::from_size(at_, {BUTTON, BUTTON});
    const Response button = ui_.interact(rect, Id::of("message_tool", message_.id, key), Sense::clicks());
    at_.x += BUTTON;
    if (is_lit(button)) ui_.painter().rect(rect.grown(-2), CornerRadii::same(4), palette::current().bg_hover);
    tooltip(button.hand().describe(WidgetNode::Button, label), caption);
    return button;
  }

  App& app_;
  Ui& ui_;
  const Message& message_;
  Vec2 at_;
};

// At the row's upper edge, below the bar of new messages. Under the pointer it stays where it was: a first reaction at
// the end of the chat moves its message up, and the next click should still hit the toolbar.
float top_of(Ui& ui, Snowflake channel, const Rect& row, const Toolbar* last) {
  const auto bar = new_messages_bar(ui.ctx(), channel);
  const float top = std::max(row.min.y - ABOVE_ROW, (bar ? bar->max.y : ui.clip_rect().min.y) + 2);
  const bool is_held = last && ui.pointer_over(last->rect) && ui.input().scroll_delta == Vec2{};
  return is_held ? std::clamp(last->rect.min.y, top, std::max(top, row.max.y - HEIGHT)) : top;
}

}

void draw_hover_toolbar(App& app, Ui& ui, const Message& message, const Rect& row) {
  auto& [last, before, emoji] = app.state<Toolbars>();
  const bool has_come = last.message != message.id || last.pass + 2 < ui.ctx().frame_nr();
  if (has_come) {
    const auto most_used = expression::frequent_emoji(app, QUICK_REACTIONS);
    emoji.assign(most_used.begin(), most_used.end());
  }
  const auto is_shown = [&](const Tool& tool) { return tool.is_shown(app.store(), message); };
  const auto tools = size_t(std::ranges::count_if(TOOLS, is_shown));
  // In a very narrow chat there are fewer quick reactions, to leave room for the tools.
  const auto room = size_t(std::max(0.f, (row.width() - 2 * (TO_EDGE + MARGIN)) / BUTTON));
  const size_t most = store::can_react(app.store(), message) && room > tools ? room - tools : 0;
  const auto quick = std::span<const std::string>(emoji).first(std::min(most, emoji.size()));
  const float width = BUTTON * float(quick.size() + tools) + 2 * MARGIN;
  const Vec2 at{row.max.x - TO_EDGE - width, top_of(ui, message.channel_id, row, has_come ? nullptr : &last)};
  const Rect rect = Rect::from_size(at, {width, HEIGHT});
  if (last.time != ui.input().time) before = last;
  last = {message.id, rect, ui.ctx().frame_nr(), ui.input().time};

  const auto& colours = palette::current();
  const CornerRadii corners = CornerRadii::same(6);
  ui.painter().shadow(rect, corners, {.offset = {0, 2}, .blur = 8, .colour = palette::black(80)});
  ui.painter().rect(rect, corners, colours.bg_primary, {1, colours.bg_tertiary});
  ui.interact(rect, Id::of("message_toolbar", message.id), {.click = true});  // clicks don't reach what is behind it

  ToolbarButtons buttons(app, ui, message, at + Vec2{MARGIN, MARGIN});
  for (const std::string& each : quick) buttons.draw(each);
  for (const Tool& tool : TOOLS)
    if (is_shown(tool)) buttons.draw(tool);
}

std::optional<Snowflake> toolbar_under_pointer(App& app, const Ui& ui) {
  const auto& [last, before, emoji] = app.state<Toolbars>();
  const Toolbar& toolbar = last.time == ui.input().time ? before : last;
  const bool was_shown = toolbar.pass + 2 >= ui.ctx().frame_nr();
  return was_shown && ui.pointer_over(toolbar.rect) ? toolbar.message : std::nullopt;
}

}
