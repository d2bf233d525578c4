#include "ui/composer/composer.h"

#include <unordered_map>
#include <utility>

#include "app/chat_orders.h"
#include "base/text/characters.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/text_editor.h"
#include "ui/composer/inline_emoji.h"
#include "ui/composer/input_row.h"
#include "ui/composer/reply_bar.h"
#include "ui/composer/sending.h"
#include "ui/composer/typing_line.h"
#include "ui/composer/uploads.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/grayscale_text.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/popout.h"

namespace ui::composer {
namespace {

struct Drafts {
  std::unordered_map<Snowflake, std::string> by_channel;
};

// The user pressed somewhere else: the message box leaves the keyboard alone until somebody types.
struct Blurred {
  bool by_press = false;
  static constexpr auto lives = app::Lives::Channel;
};

void insert_at_cursor(Context& ctx, Id field, std::string& text, std::string_view inserted) {
  const size_t end = character_of(text, text.size());
  const CursorRange selected = ctx.data().get_or(field, TextEditState{}).selection.value_or(CursorRange{end, end});
  const size_t at = std::min(selected.cursor, end);
  text.insert(byte_of(text, at), inserted);
  const size_t after = at + text::length(inserted);
  ctx.data().set(field, TextEditState{CursorRange{after, after}});
}

// What other screens asked for: a reply has begun, an emoji was picked.
void follow_orders(App& app, Context& ctx, Id field, std::string& text) {
  const app::ComposerOrders orders = std::exchange(app.state<app::ComposerOrders>(), {});
  if (!orders.insert.empty()) insert_at_cursor(ctx, field, text, orders.insert);
  if (orders.focus) ctx.request_focus(field);
}

std::string placeholder(const store::Store& store, const Channel& channel) {
  const std::string_view name = store::channel_display_name(store, channel);
  return channel.guild_id ? i18n::translate_format("Message #{name}", {{"name", name}})
                          : i18n::translate_format("Message @{name}", {{"name", name}});
}

// How many characters are left, once that matters.
void paint_length(App& app, Ui& ui, std::string_view text, const Rect& frame) {
  constexpr int SHOWN_FROM = 200;
  if (text.size() + SHOWN_FROM < length_limit(app)) return;
  const int left = int(length_limit(app)) - int(utf16_length(text::trim(text)));
  if (left > SHOWN_FROM) return;
  const palette::Palette& colours = app.palette();
  ui.painter().text(frame.max - Vec2{10, 4}, RIGHT_BOTTOM, std::to_string(left), fonts::medium(12),
                    left < 0 ? colours.danger : colours.text_muted);
}

// Typing goes to the message box unless something else is being used.
void keep_focus(App& app, Context& ctx, Id field, const Rect& frame) {
  auto& blurred = app.state<Blurred>();
  if (pressed_outside(ctx.input(), {frame})) {
    blurred.by_press = true;
    ctx.surrender_focus(field);
  } else if (ctx.has_focus(field)) {
    blurred.by_press = false;
  }
  if (ctx.focused() || blurred.by_press || app.state<app::MessageEdit>().message || popout::any_open(ctx)) return;
  ctx.request_focus(field);
}

}

std::string& draft(App& app, Snowflake channel) {
  return app.state<Drafts>().by_channel[channel];
}

Id field_id(Snowflake channel) {
  return Id::of("composer", channel);
}

void draw(App& app, Ui& ui, const Channel& channel) {
  const palette::Palette& colours = app.palette();
  Context& ctx = ui.ctx();
  const Id field = field_id(channel.id);
  std::string& text = draft(app, channel.id);
  const Vec2 top = ui.cursor();
  set_text_grayscale(ui, true);
  ui.spacing() = {};
  follow_orders(app, ctx, field, text);

  const bool has_reply = draw_reply_bar(app, ui, channel.id);
  const bool is_focused = ctx.has_focus(field);
  const bool edits_last = is_focused && text.empty() && ctx.input().key_pressed(Key::ArrowUp);
  const bool enter = is_focused && consume_plain_enter(ctx.input());
  if (is_focused && ctx.input().key_pressed(Key::Escape)) press_escape(app, channel.id);
  if (is_focused) erase_inline_emoji(ctx, field, text);

  const float top_radius = has_reply ? 0 : 8;
  const Frame frame{.inner = Margin::same(1),
                    .corners = {top_radius, top_radius, 8, 8},
                    .fill = colours.input_bg,
                    .line = {1, colours.border}};
  InputAnswer answer;
  const std::string hint = placeholder(app.store(), channel);
  const Rect box = frame
                       .show(ui,
                             [&](Ui& ui) {
                               draw_uploads(app, ui, channel.id);
                               answer = draw_input_row(app, ui, {channel.id, text, hint, {}});
                             })
                       .rect;
  paint_length(app, ui, text, box);

  if (answer.field.response.changed() && !text::trim(text).empty()) tell_typing(app, channel.id);
  if (enter || answer.send) send(app, channel.id, text);
  if (edits_last) edit_last_message(app, channel.id);
  keep_focus(app, ctx, field, {top, box.max});
  draw_typing_line(app, ui, channel, {top, box.max});
  set_text_grayscale(ui, false);
}

}
