#include "ui/composer/composer.h"

#include <algorithm>
#include <utility>

#include <fmt/format.h>

#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/scheduled_messages.h"
#include "app/messages/send_message.h"
#include "base/text/characters.h"
#include "store/guilds.h"
#include "store/messages.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "toolkit/keyboard.h"
#include "toolkit/text_editor.h"
#include "toolkit/widget_details.h"
#include "ui/compose_tools/command_panel.h"
#include "ui/compose_tools/command_suggestions.h"
#include "ui/composer/add_menu.h"
#include "ui/composer/completion/completion.h"
#include "ui/composer/input_row.h"
#include "ui/composer/keys.h"
#include "ui/composer/notice_bar.h"
#include "ui/composer/paste.h"
#include "ui/composer/reply_bar.h"
#include "ui/composer/spelling_marks.h"
#include "ui/composer/text_menu.h"
#include "ui/composer/typing_line.h"
#include "ui/composer/uploads.h"
#include "ui/widgets/grayscale_text.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::composer {
namespace {

// The user clicked somewhere else. The message box leaves the keyboard alone until they type, or until whatever took
// the keyboard lets go of it.
struct Blurred {
  bool by_press = false;
  bool is_another_used = false;
  static constexpr auto lives = app::Lives::Channel;
};

struct LastBox {
  Rect rect;
  static constexpr auto lives = app::Lives::Channel;
};

// Does what other parts of the program asked for: a reply has begun, an emoji was picked.
void follow_orders(App& app, DraftField field) {
  const app::ComposerOrders orders = std::exchange(app.state<app::ComposerOrders>(), {});
  const size_t at = orders.at_end ? character_of(field.text, field.text.size()) : field.selection().cursor;
  if (orders.at_end || !orders.insert.empty()) field.replace(at, at, orders.insert);
  if (orders.focus) field.ctx.request_focus(field.id);
}

// What was pressed while the message box had the keyboard, taken before its text field sees it.
struct Keys {
  bool send = false, edit_last = false;
  std::optional<CursorRange> kept_selection;
};

Keys take_keys(App& app, Snowflake channel, DraftField field) {
  InputState& input = field.ctx.input();
  Keys keys;
  if (!field.ctx.has_focus(field.id)) return keys;
  if (!compose_tools::take_command_keys(app, field.ctx, field.text)) take_completion_keys(app, field);
  keys.edit_last = field.text.empty() && input.consume(Key::ArrowUp);  // or the editor would get it, too
  keys.send = consume_plain_enter(input);
  if (input.key_pressed(Key::Escape) && !text_menu_open(app)) press_escape(app, channel);
  take_pasted_files(app, field.ctx, channel);
  if (input.pointer.pressed(PointerButton::Secondary) && !field.selection().empty())
    keys.kept_selection = field.selection();
  return keys;
}

std::string placeholder(const store::Store& store, const Channel& channel) {
  const std::string_view name = store::channel_display_name(store, channel);
  return channel.guild_id ? i18n::translate_format("Message #{name}", {{"name", name}})
                          : i18n::translate_format("Message @{name}", {{"name", name}});
}

// Screen readers repeat an explanation that has changed, for example when the user replies to another message. So the
// server's name is part of the field's name instead.
SpokenField spoken_field(App& app, const Channel& channel, const std::string& placeholder) {
  if (!has_listener(app.ctx())) return {};
  const Guild* guild = channel.guild_id ? store::guild(app.store(), *channel.guild_id) : nullptr;
  return {guild ? fmt::format("{}, {}", placeholder, guild->name) : placeholder, spoken_reply(app, channel.id)};
}

// Shows how many characters are left once there are few.
void paint_length(App& app, Ui& ui, std::string_view text, const Rect& frame) {
  constexpr int SHOWN_FROM = 200;
  const auto limit = int(app::length_limit(app));
  if (int(text.size()) + SHOWN_FROM < limit) return;
  const int left = limit - int(app::utf16_length(text::trim(text)));
  if (left > SHOWN_FROM) return;
  const palette::Palette& colours = palette::current();
  ui.painter().text(frame.max - Vec2{10, 4}, RIGHT_BOTTOM, std::to_string(left), fonts::medium(12),
                    left < 0 ? palette::legible(colours.danger) : colours.text_muted);
}

// A draft with a time is passed to the service for later instead of being sent now.
void draw_scheduled_bar(App& app, Ui& ui, Snowflake channel) {
  app::take_back_scheduled(app, channel);
  auto& send_at = app::draft(app, channel).send_at;
  if (!send_at) return;
  const std::string text =
      i18n::translate_format("Scheduling message for {when}", {{"when", format::schedule_time(send_at)}});
  if (draw_notice_bar(ui, text, "Cancel scheduling")) send_at = 0;
}

// A reply's bar touches the box. Together with its border the box is as high as the account panel beside it.
Frame box_frame(bool has_reply, Margin inner) {
  const palette::Palette& colours = palette::current();
  const float top = has_reply ? 0 : 8;
  return {.inner = inner,
          .outer = Margin::same(1),
          .corners = {top, top, 8, 8},
          .fill = panel_fill(colours, colours.input_bg),
          .line = {1, colours.border}};
}

// Uploads, text and buttons in one frame.
Response draw_box(App& app, Ui& ui, const InputRow& row, bool has_reply, InputAnswer& answer) {
  const Frame frame = box_frame(has_reply, {});
  // The box's place in the last pass, since a box that grows is drawn twice.
  Rect& last = app.state<LastBox>().rect;
  paint_theme_gradient(ui.ctx(), ui.painter(), last, 8, Pane::Tinted);
  const Response box = frame.show(ui, [&](Ui& ui) {
    draw_uploads(app, ui, row.channel);
    answer = draw_input_row(app, ui, row);
  });
  last = box.rect;
  paint_length(app, ui, row.draft.text, box.rect);
  return box;
}

void draw_command_box(App& app, Ui& ui, const Channel& channel, bool has_reply) {
  const Response box = box_frame(has_reply, Margin::xy(14, 10)).show(ui, [&](Ui& ui) {
    compose_tools::draw_command_panel(app, ui, channel.id);
  });
  draw_typing_line(app, ui, channel, box.rect.grown(1));
}

// Lists of suggestions appear above this rectangle: the whole message box, or in a low window only the text, so that
// the lists cover attached files.
Rect under_lists(const Rect& whole, const TextEdit::Output& field) {
  constexpr float ENOUGH_ROOM = 200, ABOVE_TEXT = 18;
  if (whole.min.y >= ENOUGH_ROOM) return whole;
  return {{whole.min.x, std::max(whole.min.y, field.text_clip.min.y - ABOVE_TEXT)}, whole.max};
}

// The picker is in front of everything, so it closes when the user turns to something else.
void offer_commands(App& app, Snowflake channel, DraftField field, const Rect& box) {
  const bool is_in_use = !app.state<Blurred>().by_press && !open_layers::any(field.ctx);
  const auto chosen =
      compose_tools::suggest_commands(app, field.ctx, channel, is_in_use ? std::string_view(field.text) : "", box);
  if (!chosen) return;
  field.replace(0, text::length(field.text), *chosen);
  compose_tools::reset_command_picker(app);
  field.ctx.request_focus(field.id);
  field.ctx.request_redraw();
}

void open_menu_on_right_click(App& app, const Response& box, const TextEdit::Output& output, const DraftField& field) {
  if (!box.clicked_within(PointerButton::Secondary) && !output.response.secondary_clicked()) return;
  const Vec2 at = box.pointer_pos().value_or(box.rect.center());
  open_text_menu(app, at, field, misspelled_word_at(output, field.text, at));
  field.ctx.request_focus(field.id);
}

// An editor in use gets what is typed, unless its message isn't in the list any more. A page that is on its way may
// bring it back.
bool is_editing(App& app, Snowflake channel) {
  const auto& edited = app.state<app::EditorInUse>().message;
  const store::HistoryState* history = store::history(app.store(), channel);
  if (!edited || !history || !history->is_live() || history->loading()) return edited.has_value();
  return std::ranges::binary_search(history->messages, *edited, {}, &store::Message::id);
}

// Typing goes to the message box unless something else is being used.
void keep_focus(App& app, Snowflake channel, const DraftField& field, const Rect& whole) {
  Context& ctx = field.ctx;
  auto& blurred = app.state<Blurred>();
  const bool is_another_used = ctx.focused() && !ctx.has_focus(field.id);
  const bool comes_back = std::exchange(blurred.is_another_used, is_another_used) && !ctx.focused();
  if (pressed_outside(ctx.input(), {whole, completion_rect(app), compose_tools::command_picker_rect(app)}) &&
      !open_layers::any(ctx)) {
    blurred.by_press = true;
    ctx.surrender_focus(field.id);
  } else if (comes_back || ctx.has_focus(field.id)) {
    blurred.by_press = false;
  }
  if (ctx.focused() || blurred.by_press || open_layers::any(ctx) || is_editing(app, channel)) return;
  ctx.request_focus(field.id);
}

}

void start_command(App& app, Snowflake channel, std::string_view name) {
  DraftField field{app.ctx(), app::message_box(app, channel), app::draft(app, channel).text};
  field.replace(0, text::length(field.text), "/" + std::string(name));
  compose_tools::reset_command_picker(app);
  compose_tools::close_command_panel(app, channel);
  app.state<app::ComposerOrders>().focus = true;
}

void draw(App& app, Ui& ui, const Channel& channel) {
  DraftField field{ui.ctx(), app::message_box(app, channel.id), app::draft(app, channel.id).text};
  const Vec2 top = ui.cursor();
  ui.spacing() = {};
  set_text_grayscale(ui, true);
  follow_orders(app, field);

  const bool has_reply = draw_reply_bar(app, ui, channel.id);
  draw_scheduled_bar(app, ui, channel.id);
  draw_waiting_bar(app, ui, channel.id);
  if (compose_tools::is_command_panel_open(app, channel.id)) {
    draw_command_box(app, ui, channel, has_reply);
    return set_text_grayscale(ui, false);
  }
  if (!is_editing(app, channel.id)) take_words(app.ctx(), field.id);
  const Keys keys = take_keys(app, channel.id, field);
  const std::string hint = placeholder(app.store(), channel);
  const SpokenField spoken = spoken_field(app, channel, hint);
  InputAnswer answer;
  const Response framed = draw_box(app, ui, {channel.id, field, hint, spoken, keys.kept_selection}, has_reply, answer);
  const Rect& box = framed.rect;
  open_menu_on_right_click(app, framed, answer.field, field);
  draw_text_menu(app, field);

  if (answer.field.response.changed()) {
    turn_shortcode_into_emoji(app, channel.id, field);
    if (!text::trim(field.text).empty()) tell_typing(app, channel.id);
  }
  const Rect whole{top, box.max};
  const Rect lists_above = under_lists(whole, answer.field);
  draw_completion(app, channel.id, field, lists_above);
  offer_commands(app, channel.id, field, lists_above);
  app.state<expression::PickerAnchor>() = {box, answer.picker_buttons};
  if (answer.picker) expression::toggle_picker(app, channel.id, *answer.picker);
  if (answer.apps) start_command(app, channel.id);
  if (answer.attach) toggle_add_menu(app, channel.id, *answer.attach);
  const bool sends = keys.send || answer.send || compose_tools::awaits_commands(app);
  if (sends && !compose_tools::run_typed_command(app, channel.id, field)) send(app, channel.id);
  if (keys.edit_last) edit_last_message(app, channel.id);
  keep_focus(app, channel.id, field, whole);
  if (!completion_rect(app) && !compose_tools::command_picker_rect(app))
    draw_typing_line(app, ui, channel, whole);  // it would show below the list
  set_text_grayscale(ui, false);
}

}
