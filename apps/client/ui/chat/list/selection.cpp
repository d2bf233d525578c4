#include "ui/chat/list/selection.h"

#include <algorithm>
#include <set>

#include "app/settings/plugins.h"
#include "app/toasts.h"
#include "store/messages.h"
#include "style/palette.h"
#include "ui/chat/notices/system_lines.h"
#include "ui/widgets/author_look.h"
#include "ui/widgets/input_queries.h"

namespace ui::chat {
namespace {

struct Selection {
  std::set<Snowflake> messages;
  static constexpr auto lives = app::Lives::Channel;
};

void toggle(App& app, Snowflake message) {
  auto& selected = app.state<Selection>().messages;
  if (!selected.erase(message)) selected.insert(message);
}

std::string copied_text(const store::Store& store, const Message& message, bool with_author) {
  const std::string author(author_name(store, message));
  std::string text = system_message_text(message, author).value_or(message.content);
  for (const Attachment& file : message.attachments) text.append(text.empty() ? "" : "\n").append(file.url);
  return with_author ? author + ": " + text : text;
}

void copy(App& app, Snowflake channel, bool with_authors) {
  std::string text;
  size_t count = 0;
  for (const Snowflake id : app.state<Selection>().messages) {
    if (const Message* message = store::message(app.store(), channel, id))
      text.append(count++ > 0 ? "\n" : "").append(copied_text(app.store(), *message, with_authors));
  }
  app.ctx().copy_text(std::move(text));
  if (count == 1) return app::toast(app, "Copied 1 message");
  app::toast(app, i18n::translate_format("Copied {n} messages", {{"n", count}}));
}

}

bool is_selecting(App& app, const InputState& input) {
  const Modifiers& held = input.modifiers;
  return held.ctrl && held.shift && !held.alt && app::plugin_settings(app, app::plugins::MESSAGE_SELECT);
}

bool is_selected(App& app, Snowflake message) {
  return app.state<Selection>().messages.contains(message);
}

void draw_selection_mark(App& app, Ui& ui, Snowflake message, const Rect& row, bool is_continued) {
  const auto& colours = palette::current();
  if (is_selecting(app, ui.input()) && ui.interact(row, Id::of("pick_msg", message), {.click = true}).hand().clicked())
    app.later([message](App& app) { toggle(app, message); });

  // In a tall row that is partly scrolled away, the circle stays in sight.
  const float resting = row.min.y + (is_continued ? 13 : 29);
  const Vec2 at{row.max.x - 28,
                std::min(std::max(resting, ui.clip_rect().min.y + 16), std::max(row.max.y - 13, resting))};
  if (!is_selected(app, message))
    return ui.painter().circle(at, 9, {},
                               {2, ui.pointer_over(row) ? colours.header_primary : colours.interactive_muted});
  ui.painter().circle(at, 10, colours.accent);
  ui.painter().polyline({at + Vec2{-4.5f, 0.5f}, at + Vec2{-1.5f, 3.5f}, at + Vec2{4.5f, -3}}, {2, palette::WHITE});
}

void copy_selected_messages(App& app, Context& ctx, Snowflake channel) {
  auto& selected = app.state<Selection>().messages;
  if (selected.empty()) return;
  const auto* settings = app::plugin_settings(app, app::plugins::MESSAGE_SELECT);
  if (!settings) return selected.clear();
  const CopyCommand command = take_copy_command(ctx.input());
  if (command.copied) copy(app, channel, settings->is_on("authors"));
  if (command.copied || command.escaped) selected.clear();
}

}
