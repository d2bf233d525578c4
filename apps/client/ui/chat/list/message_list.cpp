#include "ui/chat/list/message_list.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <limits>

#include "app/messages/chat_sight.h"
#include "app/messages/drafts.h"
#include "app/messages/history.h"
#include "app/messages/message_actions.h"
#include "app/messages/read_marks.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "app/settings/plugin_effects.h"
#include "local/prefs/applied.h"
#include "store/messages.h"
#include "store/users.h"
#include "style/colour_math.h"
#include "style/palette.h"
#include "toolkit/rows.h"
#include "ui/chat/actions/message_menu.h"
#include "ui/chat/list/arrivals.h"
#include "ui/chat/list/history_placeholder.h"
#include "ui/chat/list/history_start.h"
#include "ui/chat/list/list_row.h"
#include "ui/chat/list/new_messages_bar.h"
#include "ui/chat/list/row_grouping.h"
#include "ui/chat/list/row_heights.h"
#include "ui/chat/list/scroll_anchor.h"
#include "ui/chat/message/inline_edit.h"
#include "ui/chat/view_notices.h"
#include "ui/widgets/grayscale_text.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/open_layers.h"

namespace ui::chat {
namespace {

constexpr float ABOVE_ALL = 8, BELOW_ALL = 23;
constexpr float BAR = 34;              // the bar of new messages, which covers the top of the view
constexpr float NEAR = 600;            // this near the view, rows are measured and older history is loaded in advance
constexpr double COMES_TO_REST = 0.1;  // seconds after the last bit of scrolling
constexpr uint64_t HIDDEN = ~uint64_t(0);  // the look of a row that a plug-in leaves out
constexpr float ENDLESS = std::numeric_limits<float>::infinity();

// What a channel's list remembers, also while another channel is open.
struct ListMemory {
  RowHeights rows;
  float head = 0;  // height of the part above the first message
  std::optional<Placeholder> placeholder;
};

// Rounded up to whole points. Otherwise a list whose top isn't on a whole point would never come to rest.
float height_below(float top, const Ui& ui) {
  constexpr float ROUNDING = 0.01f;
  return std::ceil(ui.cursor().y - top - ROUNDING);
}

class MessageList {
 public:
  MessageList(App& app, Ui& ui, const Channel& channel, const store::HistoryState& history)
      : app_(app),
        ui_(ui),
        channel_(channel),
        history_(history),
        memory_(ui.data().get_or_insert<ListMemory>(Id::of("message_list", channel.id))),
        rows_(memory_.rows),
        place_(app.state<ListPlace>()),
        look_(look_of_all()),
        view_height_(ui.available_height()) {}

  void draw() {
    rows_.follow(history_.messages);
    follow_orders(app_, channel_.id, history_, rows_, view_height_);
    find_first_unread();
    find_gap();
    lead_ = ABOVE_ALL + filler() + memory_.head;
    show_begun_edit();
    const float height = lead_ + rows_.total() + BELOW_ALL;
    const float end = std::max(0.f, height - view_height_);
    if (!open_layers::any(ui_.ctx())) place_.scroll_by += float(take_page_steps(ui_.input())) * view_height_ * 0.9f;
    const float top = scrolled(end);

    style_scroll_bar();
    const ScrollArea area{.id = Id::of("messages", channel_.id),
                          .shrink_y = false,
                          .animated = false,
                          .offset = Vec2{0, top},
                          .content = Vec2{0, height}};
    const Rect whole = Rect::from_size(ui_.cursor(), {ui_.available_width(), view_height_});
    const bool turns_wheel = ui_.input().scroll_delta.y != 0;
    draw_new_messages_bar(app_, ui_, channel_.id, history_, whole);  // Tab comes to it before the messages
    ScrollOutput shown = area.show_viewport(ui_, [&](Ui& ui, Rect visible) {
      Rows list(
          ui, {.id = Id::of("message_list_of", channel_.id), .name = i18n::translate("Messages"), .is_history = true});
      draw_contents(ui, list, visible);
    });
    if (turns_wheel) shown.offset.y = std::min(shown.offset.y, lowest_top(rows_start_, top));
    hold_place(shown, top, height);
    app::chat_drawn(app_, channel_.id, seen_to());
    dismiss_seen_bar();
  }

 private:
  // Everything outside the message that its row's height depends on.
  uint64_t look_of_all() const {
    const auto& applied = prefs::applied();
    return Id::of(std::round(ui_.available_width()), applied.chat.chat_font_size, applied.chat.group_spacing,
                  applied.chat.compact, applied.chat.compact_avatars, applied.appearance.role_colors,
                  applied.appearance.name_styles)
        .value;
  }

  // Extra room at the top, so that a short conversation is at the bottom.
  float filler() const {
    if (history_.has_more) return 0;
    const float natural = ABOVE_ALL + memory_.head + rows_.total() + BELOW_ALL;
    return std::max(0.f, std::floor(view_height_ - natural));
  }

  void find_first_unread() {
    const auto& marker = app_.state<app::UnreadMarker>();
    if (!marker.read_to) return;
    const auto& messages = history_.messages;
    const auto after = std::ranges::upper_bound(messages, *marker.read_to, {}, &Message::id);
    const auto first =
        std::find_if(after, messages.end(), [&](const Message& message) { return counts_as_new(app_, message); });
    if (first != messages.end()) first_unread_ = first->id;
  }

  // Finds the row after which messages are missing. If they are missing before all rows, the head of the list shows
  // that. Without an error a gap is shown only to a user who has scrolled up, since the end of the list is loaded again
  // at once.
  void find_gap() {
    const bool shows = history_.has_gap() && history_.is_scrolled_up();
    if (!history_.place_end.value || (history_.load_error.empty() && !shows)) return;
    const auto behind = std::ranges::upper_bound(history_.messages, history_.place_end, {}, &Message::id);
    row_before_gap_ = row_above(size_t(behind - history_.messages.begin()));
  }

  // The user's own message keeps the id that its copy had while it was being sent.
  Id row_id(const Message& message) const {
    const auto copy =
        store::is_me(app_.store(), message.author.id) ? discord::model::id_from(message.nonce) : std::nullopt;
    return Id::of("message", copy.value_or(message.id));
  }

  void open_menu(Snowflake message, const Rect& row) {
    app_.later([channel = channel_.id, message, at = row.center()](App& app) {
      open_message_menu(app, channel, message, at);
    });
  }

  float scrolled(float end) {
    auto& anchor = place_.anchor;
    const float top = anchor.at_end() ? end : std::clamp(lead_ + anchor.view_top(rows_), 0.f, end);
    const float by = std::exchange(place_.scroll_by, 0);
    if (by == 0) return top;
    note_scrolling();
    const float wanted = std::clamp(top + by, 0.f, std::min(end, lowest_top(lead_, top)));
    if (wanted == end)
      anchor.hold_end();
    else
      anchor.hold(rows_, wanted - lead_, view_height_);
    return wanted;
  }

  // How far down the wheel and the page keys lead from `top`. They would leap over messages that are still being
  // loaded, so they stop at the gap, with the last message before it in view.
  float lowest_top(float rows_start, float top) const {
    const bool is_gap_ahead = row_before_gap_ && place_.anchor.row(rows_) <= *row_before_gap_;
    const bool is_offline = history_.from_cache() && !history_.loading();
    if (!is_gap_ahead || is_offline || !history_.load_error.empty()) return ENDLESS;
    const float grey_lines = memory_.placeholder ? memory_.placeholder->height : 0;
    return std::max(top, rows_start + rows_.top(*row_before_gap_ + 1) - std::max(view_height_, grey_lines + 2 * BAR));
  }

  void note_scrolling() {
    place_.scrolled_at = ui_.input().time;
    app_.state<app::StickToNewest>() = {};
  }

  // An edit that begins out of sight (with the arrow up) is scrolled into the middle of the view. If the view then
  // reaches the end of the list, it stays there, so that new messages show. The editor is higher than the message, and
  // would otherwise push the end out of the view.
  void show_begun_edit() {
    const size_t row = edited_row();
    if (row == rows_.size() || !app_.state<app::EditorInUse>().begins) return;
    const float top = lead_ + rows_.top(row) - place_.top, height = rows_.height(row);
    if (top + height > 0 && top < view_height_) return;
    auto& anchor = place_.anchor;
    anchor.hold(rows_.message(row), std::min(0.f, std::round((height - view_height_) / 2)));
    if (anchor.view_top(rows_) + view_height_ >= rows_.total() + BELOW_ALL) anchor.hold_end();
  }

  // The bar shows only while the pointer is over the list.
  void style_scroll_bar() {
    constexpr Colour HANDLE{90, 83, 77, 255};
    Style& style = ui_.style();
    const auto& colours = palette::current();
    const Colour handle = colours.gradient ? colour_math::mix(HANDLE, colours.bg_tertiary, 0.4f) : HANDLE;
    style.scroll.floating = false;
    style.scroll.outer_margin = 4;
    for (WidgetLook* look : {&style.visuals.inactive, &style.visuals.hovered, &style.visuals.active})
      look->fill = handle;
    style.visuals.extreme_bg = colours.gradient ? Colour{12, 12, 11, 20} : Colour{};
  }

  void draw_contents(Ui& ui, Rows& list, const Rect& visible) {
    origin_ = ui.cursor();
    visible_ = visible;
    draw_head(ui);
    draw_rows(ui, list);
    if (history_.lacks_place()) load_further(true);
    ui.set_min_height(drawn_height_);
  }

  void draw_head(Ui& ui) {
    if (visible_.min.y - NEAR > lead_) return;
    const Rect place{{origin_.x, origin_.y + lead_ - memory_.head}, {ui.max_rect().max.x, ENDLESS}};
    float height = 0;
    ui.child({.rect = place, .layout = Layout::column(), .id = Id::of("history_head", channel_.id)}, [&](Ui& ui) {
      ui.spacing() = {8, 0};
      draw_head_contents(ui);
      height = height_below(place.min.y, ui);
    });
    if (height != memory_.head) changed_in_view_ = true;
    memory_.head = height;
  }

  void draw_head_contents(Ui& ui) {
    const bool has_failed = !history_.load_error.empty();
    if (has_failed && !row_before_gap_) return draw_load_error_row(app_, ui, channel_.id, history_.load_error);
    if (history_.loaded() && !history_.has_more) return draw_beginning(ui);
    draw_placeholder(ui);
    ui.space(16);
    if (visible_.min.y < lead_ + NEAR) load_further(false);
  }

  void load_further(bool fills_gap) {
    if (!history_.is_live() || history_.loading() || !history_.load_error.empty()) return;
    app_.later([=, channel = channel_.id](App& app) { app::load_further(app, channel, fills_gap); });
  }

  void draw_beginning(Ui& ui) {
    if (channel_.type == ChannelType::Dm) {
      ui.space(16);
      ui.indent(16, [&](Ui& ui) { draw_conversation_start(app_, ui, channel_); });
      return ui.space(12);
    }
    ui.space(24);
    draw_channel_start_notice(app_, ui, channel_);
    ui.space(16);
    const float left = ui.max_rect().min.x + 16, right = ui.max_rect().max.x - 16, y = ui.cursor().y;
    ui.painter().rect({{left, y}, {right, y + 1}}, {}, palette::current().bg_hover);
    ui.space(4);
  }

  const Placeholder& placeholder(Ui& ui) {
    const auto& applied = prefs::applied();
    auto& made = memory_.placeholder;
    if (!made || made->font_size != applied.chat.chat_font_size || made->gap != applied.chat.group_spacing)
      made = make_placeholder(channel_.id.value, ui.available_width(), applied.chat.chat_font_size,
                              applied.chat.group_spacing);
    return *made;
  }

  void draw_placeholder(Ui& ui) {
    const Rect area = ui.allocate({ui.available_width(), placeholder(ui).height}).rect;
    if (ui.is_visible(area)) paint_placeholder(ui, placeholder(ui), area);
  }

  // The anchor's row stays in place. If rows above it turn out higher or lower than guessed, only what is above them
  // moves.
  void draw_rows(Ui& ui, Rows& list) {
    constexpr float OUT_OF_SIGHT = 1 << 16;
    const size_t anchor = place_.anchor.row(rows_);
    const float anchor_top = lead_ + rows_.top(anchor);
    size_t row = rows_.at(visible_.min.y - lead_ - NEAR);
    // Draws all rows to the end, so that the end stays in view whatever their heights turn out to be.
    const float last = place_.anchor.at_end() ? ENDLESS : visible_.max.y + NEAR;
    const size_t first = row, edited = edited_row();
    for (; row < rows_.size(); ++row) {
      const float y = anchor_top + (rows_.top(row) - rows_.top(anchor));
      if (y > last) break;
      if (is_hidden(row)) {
        rows_.set(row, HIDDEN, 0);
        continue;
      }
      if (row == row_before_gap_) load_further(true);
      const float height = rows_.height(row);
      const bool is_seen = y < visible_.max.y && y + height > visible_.min.y;
      const ListRow contents = describe(row);
      const uint64_t look = look_of(contents);
      const bool is_measured = rows_.is_measured(row, look);
      if (is_seen || row == edited || !is_measured || !list.leaves_out(row_id(contents.message), place_of(row, y))) {
        if (is_seen && row < anchor && !rows_.was_drawn(row)) ui.ctx().request_discard("messages came into view");
        // Above the anchor a new row is first drawn out of sight, to measure it. If it is higher than guessed, it would
        // overlap the rows below it, or bring others into view with their pictures. A row that was shown before stays,
        // since it may have been clicked.
        const bool is_shown = is_seen && (rows_.was_drawn(row) || !ui.ctx().will_discard());
        const bool only_measured = !is_measured && row < anchor && !is_shown;
        rows_.set(row, look, draw_row(ui, list, contents, only_measured ? y - OUT_OF_SIGHT : y));
        if (contents.first_unread) unread_line_ = y + 8;
        if (is_seen && row < anchor && rows_.height(row) != height) changed_in_view_ = true;
      }
    }
    drawn_height_ = anchor_top + rows_.total() - rows_.top(anchor) + BELOW_ALL;
    rows_start_ = anchor_top - rows_.top(anchor);
    const auto draw_out_of_sight = [&](size_t from, size_t to) {
      for (size_t i = from; i < to; ++i)
        if (i == edited || needs_keyboard(list, i)) draw_row(ui, list, describe(i), rows_start_ + rows_.top(i));
    };
    draw_out_of_sight(0, first);
    draw_out_of_sight(row, rows_.size());
  }

  bool needs_keyboard(Rows& list, size_t row) const {
    return list.asks_for_all() && !is_hidden(row) &&
           !list.leaves_out(row_id(history_.messages[row]), place_of(row, rows_start_ + rows_.top(row)));
  }

  Rect place_of(size_t row, float y) const {
    return Rect::from_size({origin_.x, origin_.y + y}, {visible_.width(), rows_.height(row)});
  }

  // The row whose message is being edited; size(): there is none. The row has the keyboard, so it is drawn even out of
  // sight.
  size_t edited_row() const {
    const auto& edited = app_.state<app::EditorInUse>().message;
    const size_t row = edited ? rows_.find(*edited) : rows_.size();
    return row < rows_.size() && rows_.message(row) == *edited ? row : rows_.size();
  }

  bool is_hidden(size_t row) const {
    const Message& message = history_.messages[row];
    const app::Deletion* deletion = app::own_deletion(app_, message);
    return app::hides_messages_of(app_, message.author.id) || (deletion && !deletion->is_kept);
  }

  std::optional<size_t> row_above(size_t row) const {
    while (row-- > 0)
      if (!is_hidden(row)) return row;
    return std::nullopt;
  }

  // The message with the user's own changes: an edited text or a deletion shows at once, before the service has
  // answered.
  const Message& message_in(size_t row) {
    const Message& message = history_.messages[row];
    auto changed = app::with_own_changes(app_, message);
    return changed ? edited_.emplace_back(std::move(*changed)) : message;
  }

  ListRow describe(size_t row) {
    const auto above = row_above(row);
    const Message& message = message_in(row);
    const bool first_unread = message.id == first_unread_;
    const bool new_day = rows_.day(row) != (above ? rows_.day(*above) : 0);
    const bool is_behind_gap = above && above == row_before_gap_;
    const bool continued =
        above && !new_day && !first_unread && !is_behind_gap && continues(message, history_.messages[*above]);
    return {.message = message,
            .continued = continued,
            .new_day = new_day && rows_.day(row) != 0,
            .first_unread = first_unread,
            .moving = ui_.input().time - place_.scrolled_at < COMES_TO_REST};
  }

  bool is_before_gap(const Message& message) const {
    return row_before_gap_ && history_.messages[*row_before_gap_].id == message.id;
  }

  void draw_gap(Ui& ui) {
    constexpr float AROUND = 12;
    ui.space(AROUND);
    if (history_.load_error.empty())
      draw_placeholder(ui);
    else
      draw_load_error_row(app_, ui, channel_.id, history_.load_error);
    ui.space(AROUND);
  }

  uint64_t look_of(const ListRow& row) const {
    const uint64_t shape = uint64_t(row.continued) | uint64_t(row.new_day) << 1 | uint64_t(row.first_unread) << 2;
    const uint64_t gap = is_before_gap(row.message) ? Id::of("gap", std::string_view(history_.load_error)).value : 0;
    return look_ ^ gap ^ (uint64_t(row.message.revision) << 3 | shape) ^
           uint64_t(is_being_edited(app_, row.message)) << 60;
  }

  float draw_row(Ui& ui, Rows& list, const ListRow& row, float y) {
    const Rect place{{origin_.x, origin_.y + y}, {ui.max_rect().max.x, ENDLESS}};
    float height = 0;
    Rect message;
    const Id id = row_id(row.message);
    list.begin_row(id);
    const Response drawn = ui.child({.rect = place, .layout = Layout::column(), .id = id}, [&](Ui& ui) {
      const bool is_heard = has_listener(ui.ctx());
      const Group item(ui, WidgetNode::ListItem, is_heard ? spoken_row(app_, row) : "");
      ui.set_min_width(ui.available_width());  // for the focus ring
      message = draw_list_row(app_, ui, row);
      if (is_before_gap(row.message)) draw_gap(ui);
      height = height_below(place.min.y, ui);
    });
    const Response whole = drawn.interact({.focusable = true});
    // If the last message gets the focus, the view scrolls to the end of the list, not just to the end of the message.
    if (whole.gained_focus() && row.message.id == history_.messages.back().id)
      ui.scroll_to(Rect::from_size(place.min, {whole.rect.width(), height + BELOW_ALL}));
    if (place_.to_focus == row.message.id) {
      place_.to_focus.reset();
      whole.request_focus();
    }
    if (whole.has_focus() && (whole.secondary_clicked() || ui.input().consume(Key::Enter)))
      open_menu(row.message.id, whole.rect);
    paint_highlight(ui, row.message.id, message);
    return height;
  }

  void paint_highlight(Ui& ui, Snowflake message, const Rect& place) {
    if (place_.highlight.message != message) return;
    const float strength = place_.highlight.strength(ui.input().time);
    ui.painter().rect(place, {}, palette::current().accent.scaled(0.18f * strength));
    ui.ctx().request_redraw();
  }

  void hold_place(const ScrollOutput& shown, float asked, float expected_height) {
    auto& anchor = place_.anchor;
    // If new rows turn out lower than guessed, the end of the list is above the offset that was asked for.
    asked = std::min(asked, std::max(0.f, shown.content_size.y - shown.viewport.height()));
    const bool moved_by_hand = std::abs(shown.offset.y - asked) > 0.01f;
    // Autoscroll may leave the end by less than a point in a frame. A paste into the last message doesn't leave the
    // end, but moves it.
    const bool leaves_end = shown.offset.y < asked - 0.01f;
    const bool shows_end = !leaves_end && (anchor.at_end() || shown.offset.y + view_height_ >= drawn_height_ - 2);
    if (moved_by_hand) {
      place_.restore.reset();
      note_scrolling();
      ui_.ctx().request_redraw_after(COMES_TO_REST);
    }
    if (moved_by_hand || !anchor.at_end()) {
      if (shows_end && !place_.highlight.message)
        anchor.hold_end();
      else if (moved_by_hand || !place_.highlight.message)
        anchor.hold(rows_, shown.offset.y - rows_start_, view_height_);
    }
    const bool end_moved = anchor.at_end() && drawn_height_ != expected_height;
    if (changed_in_view_ || end_moved) ui_.ctx().request_discard("heights in the chat changed");
    place_.top = shown.offset.y;
    place_.end = std::max(0.f, drawn_height_ - view_height_);
    remember_place(app_, channel_.id, history_, anchor);
  }

  std::optional<Snowflake> seen_to() const {
    const bool shows_for_a_moment = place_.restore || app_.state<app::ListOrders>().jump;
    if (shows_for_a_moment && history_.load_error.empty()) return {};
    const Snowflake newest = app::newest_message(history_);
    const size_t row = rows_.find(newest);
    const float end = newest.value ? rows_start_ + rows_.top(row) + rows_.height(row) : visible_.max.y;
    return visible_.min.y + BAR < end && end <= visible_.max.y ? std::optional(newest) : std::nullopt;
  }

  // The bar of new messages is no longer needed when the first of them comes into view from above.
  void dismiss_seen_bar() {
    if (!app_.state<app::UnreadMarker>().shown || place_.anchor.at_end() || !unread_line_) return;
    if (*unread_line_ >= visible_.min.y + BAR && *unread_line_ < visible_.max.y)
      app_.later([](App& app) { app.state<app::UnreadMarker>().shown = false; });
  }

  App& app_;
  Ui& ui_;
  const Channel& channel_;
  const store::HistoryState& history_;
  std::deque<Message> edited_;  // messages with changes that are on their way
  ListMemory& memory_;
  RowHeights& rows_;
  ListPlace& place_;
  const uint64_t look_;
  const float view_height_;
  std::optional<Snowflake> first_unread_;
  std::optional<size_t> row_before_gap_;  // messages are missing after it

  // In content coordinates of this pass.
  float lead_ = 0;  // the first row's top, calculated from the known heights
  Vec2 origin_;     // on the screen
  Rect visible_;
  float drawn_height_ = 0, rows_start_ = 0;
  std::optional<float> unread_line_;
  bool changed_in_view_ = false;
};

}

ListPosition list_position(App& app) {
  const auto& place = app.state<ListPlace>();
  return {place.top, place.end};
}

void scroll_list(App& app, float points) {
  app.state<ListPlace>().scroll_by += points;
}

void draw_message_list(App& app, Ui& ui, const Channel& channel) {
  const store::HistoryState* history = store::history(app.store(), channel.id);
  if (!history) return;
  speak_new_messages(app, channel.id, *history);
  set_text_grayscale(ui, true);
  MessageList(app, ui, channel, *history).draw();
  set_text_grayscale(ui, false);
}

}
