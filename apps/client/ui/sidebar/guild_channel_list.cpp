/*
 * Shows a guild's channel tree as a column of rows with precomputed places. current_layout() keeps
 * the Layout in the app's state and compares its made_from with fresh sources(); when they differ,
 * LayoutMaker walks the tree again. Drawing then goes through the rows, skips those that Rows
 * leaves out, and looks up names, marks and permissions in the store as it paints. The drawn rows
 * also register in ChannelMarks, which run_channel_drag() uses once all of them are there.
 */
#include "ui/sidebar/guild_channel_list.h"

#include <algorithm>
#include <array>
#include <optional>
#include <ranges>
#include <span>
#include <vector>

#include "app/navigation.h"
#include "app/settings/notification_settings.h"
#include "app/wishes/channel_settings.h"
#include "calls/connection.h"
#include "local/prefs/applied.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/names.h"
#include "store/notification_settings.h"
#include "store/permissions.h"
#include "store/read_states.h"
#include "store/voice_states.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "toolkit/groups.h"
#include "toolkit/rows.h"
#include "ui/guild_pages/guild_pages.h"
#include "ui/invite/invite_dialog.h"
#include "ui/server/server_dialogs.h"
#include "ui/sidebar/channel_drag.h"
#include "ui/sidebar/channel_menu.h"
#include "ui/sidebar/channel_rows.h"
#include "ui/sidebar/open_on_click.h"
#include "ui/sidebar/plugin_marks.h"
#include "ui/sidebar/voice_members.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/channel_icon.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/shades.h"

namespace ui::sidebar {
namespace {

constexpr float ABOVE_CATEGORY = 16, CATEGORY_HEIGHT = 24;

// One row of the list, with its top measured from the start of the list. The id is that of a
// category, channel or thread, or of a user when the kind is Person.
struct PlacedRow {
  enum Kind : uint8_t { Category, Channel, Thread, Person } kind;
  Snowflake id;
  float top = 0, height = 0;
  Snowflake channel{};  // of a person's row: the channel that they are in
  bool is_last = true;  // no thread follows

  // These must be the ids under which the draw functions register the rows, as Rows is asked about
  // a row by this id. A person's id includes the channel.
  Id row_id() const {
    return kind == Category ? Id::of("category", id)
           : kind == Person ? voice_member_id(channel, id)
                            : channel_row_id(id);
  }
};

// The place of every row. It is rebuilt only when something in it has changed, so that a frame costs only as much as
// the rows that it shows, however many channels there are.
struct Layout {
  using MadeFrom = std::array<uint64_t, 11>;
  // All zero before the first build. Real sources hold a guild id and the current hour, so the
  // first comparison fails and the layout is made.
  MadeFrom made_from{};
  std::vector<PlacedRow> rows;
  float height = 0;
};

// Whatever LayoutMaker reads has to be represented here, or the list would go on showing old
// places. The hour is a whole number since the epoch: a thread that goes quiet at twenty past
// stays until the next full hour, unless another source changes sooner.
Layout::MadeFrom sources(App& app, Snowflake guild) {
  const store::Revisions& now = app.store()->revisions;
  const Snowflake open = app::place(app).channel.value_or(Snowflake{});
  return {guild.value,
          open.value,
          uint64_t(prefs::applied().appearance.ui_density),
          app::collapse_changes(app),
          now.guilds,
          now.channels,
          now.people,
          now.voice,
          now.read_states,
          now.settings,
          uint64_t(format::now_ms() / 3'600'000)};  // threads go quiet by the hour
}

// A thread stays listed for some days after its last message, or after it was created or reopened.
bool has_gone_quiet(const discord::model::Channel& thread) {
  const auto& metadata = thread.thread_metadata;
  // Without metadata or with a duration of zero there is no limit to measure against, so the
  // thread never counts as quiet.
  if (!metadata || metadata->auto_archive_duration == 0) return false;
  // A snowflake carries its creation time, so the id of the last message dates it without the
  // message being loaded. A thread without messages is dated by its own id.
  const int64_t written = discord::model::created_ms(thread.last_message_id.value_or(thread.id));
  // An archive timestamp that cannot be read counts as 0, which leaves the decision to the
  // message's time.
  const int64_t active = std::max(written, format::unix_ms_of(metadata->archive_timestamp).value_or(0));
  // The duration is in minutes: 1440 gives 86,400,000 ms, so such a thread goes quiet after one
  // day.
  return format::now_ms() - active > int64_t{metadata->auto_archive_duration} * 60'000;
}

// Builds one Layout and is then used up, as make() moves the result out.
class LayoutMaker {
 public:
  LayoutMaker(App& app, Snowflake guild) : app_(app), store_(app.store()), guild_(guild) {
    // Stays null when no channel is open or the store does not know the one that is.
    if (const auto open = app::place(app).channel) open_ = store::channel(store_, *open);
  }

  Layout make() {
    auto tree = store::guild_channel_tree(store_, guild_);
    // Declared out here because the tree may become a view of it and is read until the end of
    // make().
    std::vector<store::ChannelTreeEntry> with_open;
    // The open channel, or the channel of the open thread, can be absent from the ordinary tree.
    // The tree is then fetched again with that channel in it, so that the user sees where they
    // are.
    if (const auto place = open_place(); place && !std::ranges::count(tree, *place, &store::ChannelTreeEntry::id))
      tree = with_open = store::guild_channel_tree_with(store_, guild_, *place);
    const bool is_listed = !open_ || std::ranges::find(tree, open_->id, &store::ChannelTreeEntry::id) != tree.end();
    for (size_t i = 0; i < tree.size(); ++i) {
      add_entry(tree.subspan(i));
      // An open thread that the tree does not hold is added right behind its channel's own rows.
      // The check of the kind keeps an open channel from being matched through its parent, which
      // is a category.
      if (is_listed || tree[i].kind != store::ChannelTreeEntry::Channel || open_->parent_id != tree[i].id) continue;
      add({PlacedRow::Thread, open_->id, 0, channel_row_height()});
    }
    return std::move(layout_);
  }

 private:
  // The channel that is open, or that of the open thread.
  std::optional<Snowflake> open_place() const {
    if (!open_ || open_->guild_id != guild_) return {};
    return is_thread(open_->type) ? open_->parent_id : open_->id;
  }

  void add(PlacedRow row) {
    // Only now is it known what follows the previous row, so its flag is settled here. The last
    // row of all keeps the default, true.
    if (!layout_.rows.empty()) layout_.rows.back().is_last = row.kind != PlacedRow::Thread;
    // Each top is the sum of the heights before it. A category of 16 + 24 = 40 followed by a
    // channel of 34 puts the next row at 74.
    row.top = layout_.height;
    layout_.height += row.height;
    layout_.rows.push_back(row);
  }

  // Adds the first entry. Whether it shows also depends on the entries after it.
  void add_entry(std::span<const store::ChannelTreeEntry> from) {
    const store::ChannelTreeEntry& entry = from.front();
    // Categories are added before any test for folding, so a closed one keeps its header and can
    // be opened again.
    if (entry.kind == store::ChannelTreeEntry::Category)
      return add({PlacedRow::Category, entry.id, 0, ABOVE_CATEGORY + CATEGORY_HEIGHT});
    if (is_folded_away(from)) return;
    const bool is_thread = entry.kind == store::ChannelTreeEntry::Thread;
    add({is_thread ? PlacedRow::Thread : PlacedRow::Channel, entry.id, 0, channel_row_height()});
    // People come directly after their voice channel, and since this is past the folding test,
    // they disappear together with it.
    if (!is_thread && is_voice(entry.type))
      for (const Snowflake user : voice_members_in_order(store_, entry.id))
        add({PlacedRow::Person, user, 0, voice_member_height(), entry.id});
  }

  // Channels and threads in closed categories are hidden, and so are quiet threads. What is open or unread stays, as do
  // the channels of such threads.
  bool is_folded_away(std::span<const store::ChannelTreeEntry> from) const {
    const store::ChannelTreeEntry& entry = from.front();
    const bool is_thread = entry.kind == store::ChannelTreeEntry::Thread;
    const bool is_closed = entry.category && app::is_collapsed(app_, *entry.category);
    // The thread is looked up only when its category is not closed, as a closed one already makes
    // it a candidate for hiding.
    if (!is_closed && !(is_thread && has_gone_quiet(*store::channel(store_, entry.id)))) return false;
    const auto shows = [&](Snowflake id) {
      // The comparison with the parent keeps the channel of an open thread, even if that thread
      // has no entry in the tree.
      return (open_ && (open_->id == id || open_->parent_id == id)) || store::channel_unread(store_, id) ||
             store::mention_count(store_, id) > 0;
    };
    if (shows(entry.id)) return false;
    if (is_thread) return true;
    const auto stands_below = [](const auto& next) { return next.kind == store::ChannelTreeEntry::Thread; };
    // Relies on the tree listing threads directly behind their channel. In a closed category with
    // channel A, read thread B, unread thread C and channel D, the walk from A stops at D and
    // finds C, so A and C stay while B is hidden.
    const auto threads = from.subspan(1) | std::views::take_while(stands_below);
    return std::ranges::none_of(threads, shows, &store::ChannelTreeEntry::id);
  }

  App& app_;
  const store::Store& store_;
  const Snowflake guild_;
  const discord::model::Channel* open_ = nullptr;
  Layout layout_;
};

const Layout& current_layout(App& app, Snowflake guild) {
  auto& layout = app.state<Layout>();
  const auto made_from = sources(app, guild);
  // The sources are stored after the new layout, because the assignment replaces the whole Layout
  // and with it made_from. The other way round they would be lost and the list rebuilt in every
  // frame. Voice members are asked for only on a rebuild.
  if (layout.made_from != made_from) {
    layout = LayoutMaker(app, guild).make();
    layout.made_from = made_from;
    fetch_voice_members(app, guild);
  }
  return layout;
}

Vec2 menu_position(const Response& row) {
  return row.pointer_pos().value_or(row.rect.center());
}

// Muted categories use the ordinary text colour at half strength. Others are fainter until lit.
Colour category_colour(const store::Store& store, Snowflake id, bool lit) {
  const auto& colours = palette::current();
  if (store::channel_muted(store, id))
    return palette::faded(lit ? colours.interactive_hover : colours.text_muted, 0.5f);
  return lit ? colours.interactive_hover : colours.text_faint;
}

// Dragging is sensed only where it can lead to something, so for everyone else the row takes plain
// clicks.
Sense row_sense(const ChannelMarks* movable) {
  return movable ? Sense::click_and_drag() : Sense::clicks();
}

// Puts the button's centre 24 from the right end of the rectangle. A caller that wants it further
// left passes a moved rectangle.
bool row_button(Ui& ui, const Rect& row, Id id, const char* icon, const Caption& name, bool selected = false) {
  const IconLook look{.glyph = 15, .tooltip = name, .active = selected, .fill = NO_FILL};
  return icon_button_at(ui, Rect::around({row.max.x - 24, row.center().y}, {18, 18}), id, icon, look).clicked();
}

// `movable` is null for those who may not arrange the channels.
void draw_category(App& app, Ui& ui, const Rect& rect, const Channel& category, ChannelMarks* movable) {
  const Snowflake id = category.id;
  const bool collapsed = app::is_collapsed(app, id);
  const std::string name(store::channel_name(app.store(), id));
  const Response row = ui.interact(rect, Id::of("category", id), row_sense(movable));
  row.hand().describe(WidgetNode::Button, name, collapsed ? "folded" : "open");

  const Colour colour = category_colour(app.store(), id, is_lit(row));
  const float left = rect.min.x + 16, middle = rect.center().y;
  // In a row from 0 to 240 the name gets 240 - 44 - 16 = 180 and so reaches 196 at most. The
  // chevron would then be at 206, but it is held at 204.
  const Rect text = paint_line(ui, {left, middle}, name, fonts::medium(14), colour, rect.max.x - 44 - left);
  paint_icon(ui.painter(), {std::min(text.max.x + 10, rect.max.x - 36), middle + 1},
             collapsed ? icons::CHEVRON_RIGHT : icons::CHEVRON_DOWN, 8, colour);
  if (row.clicked()) app.later([=](App& app) { app::set_collapsed(app, id, !collapsed); });
  if (row.secondary_clicked()) channel_menu::open(app, id, menu_position(row));
  if (movable) movable->add(row, category);
  if (!store::can_create_channels(app.store(), *category.guild_id, id)) return;
  name_next(ui, name);
  if (row_button(ui, rect, Id::of("category_add", id), icons::ADD, "Create Channel"))
    server::open_create_channel(app, *category.guild_id, ChannelType::Text, id);
}

// While one of the guild's pages is shown, no channel counts as selected, even though the place
// still names one.
RowState row_state(App& app, Snowflake id, std::string_view name) {
  const store::Store& store = app.store();
  return {.name = name,
          .mentions = store::mention_count(store, id),
          .selected = app::place(app).channel == id && !guild_pages::is_shown(app),
          .unread = store::channel_unread(store, id),
          .muted = store::channel_muted(store, id)};
}

// If the user is looking at their call, the next channel's call is shown as well.
void join(App& app, Snowflake channel) {
  const auto open = app::place(app).channel;
  // Has to be asked before joining, since joining changes which call the user is in.
  const bool was_shown = open && voice_call::is_in(app, *open);
  voice_call::join_voice(app, channel);
  if (was_shown) voice_call::show_call(app);
}

void draw_channel(App& app, Ui& ui, const Rect& rect, const Channel& channel, ChannelMarks* movable) {
  const store::Store& store = app.store();
  const std::string name(store::channel_display_name(store, channel));
  RowState state = row_state(app, channel.id, name);
  state.kind = channel_kind(channel.type);
  state.draggable = movable;
  const Id id = channel_row_id(channel.id);
  // The number of buttons goes into channel_row(), so hovering must be known before there is a
  // response to ask. The permissions below are looked up only for a row that shows buttons.
  const bool has_buttons = state.selected || ui.pointer_over(rect) || holds_focus(ui.ctx(), id);
  const bool can_edit = has_buttons && store::is_granted(store, channel.id, MANAGE_CHANNELS);
  const bool can_invite = has_buttons && store::allows(store, channel.id, CREATE_INSTANT_INVITE);
  // Adds up two bools, giving 0, 1 or 2 buttons to leave room for.
  state.buttons = can_edit + can_invite;
  UserLimit limit;
  if (is_voice(channel.type) && channel.user_limit < 10'000 && store::allows(store, channel.id, CONNECT))
    limit = {store::voice_members(store, channel.id).size(), channel.user_limit};

  const char* icon = channel_icon(channel.type, store::is_hidden_from_everyone(store, channel));
  // Comes after the state is filled in, as the marks depend on whether the channel is muted or
  // selected.
  const PluginMarks marks = plugin_marks(app, channel, state);
  const Response row = channel_row(ui, rect, id, state, icon, limit, &marks);
  // A click on a voice channel joins its call instead of opening it, and hovering over it loads no
  // messages.
  if (!is_voice(channel.type))
    open_on_click(app, row.hand(), channel.id, state.selected);
  else if (row.hand().clicked())
    app.later([id = channel.id](App& app) { join(app, id); });
  if (row.secondary_clicked()) channel_menu::open(app, channel.id, menu_position(row));
  if (movable) movable->add(row, channel);
  // The invite button moves one step left only when the edit button takes the right end; alone, it
  // stands there itself.
  if (can_invite && row_button(ui, rect.moved({can_edit ? -ROW_BUTTON_STEP : 0, 0}),
                               Id::of("channel_invite", channel.id), icons::INVITE, "Create Invite", state.selected))
    app.later([id = channel.id](App& app) { invite::open_dialog(app, id); });
  if (can_edit &&
      row_button(ui, rect, Id::of("channel_edit", channel.id), icons::SETTINGS, "Edit Channel", state.selected))
    app.later(wishes::OpenChannelSettings{channel.id});
}

void draw_thread(App& app, Ui& ui, const Rect& rect, const PlacedRow& placed) {
  const std::string name(store::channel_name(app.store(), placed.id));
  const RowState state = row_state(app, placed.id, name);
  const Response row = thread_row(ui, rect, channel_row_id(placed.id), state, placed.is_last);
  open_on_click(app, row.hand(), placed.id, state.selected);
}

// The lookups by id must succeed. That rests on the layout being rebuilt whenever the revision of
// the channels changes. A category loses the gap above it here, so of its 40 only the lower 24
// react to the pointer.
void draw_row(App& app, Ui& ui, const Rect& rect, const PlacedRow& row, ChannelMarks* movable) {
  switch (row.kind) {
  case PlacedRow::Category:
    return draw_category(app, ui, {{rect.min.x, rect.min.y + ABOVE_CATEGORY}, rect.max},
                         *store::channel(app.store(), row.id), movable);
  case PlacedRow::Channel:
    return draw_channel(app, ui, rect, *store::channel(app.store(), row.id), movable);
  case PlacedRow::Thread:
    return draw_thread(app, ui, rect, row);
  case PlacedRow::Person:
    return draw_voice_member(app, ui, rect, row.channel, row.id);
  }
}

}

void draw_guild_channel_list(App& app, Ui& ui, Snowflake guild, Rows& rows) {
  const Layout& layout = current_layout(app, guild);
  const Vec2 start = ui.cursor();
  const float width = ui.available_width();
  ChannelMarks marks;
  // Without this permission the rows get no marks to add themselves to, so there is nothing that
  // could be dragged.
  const bool may_arrange = store::guild_permissions(app.store(), guild).has(MANAGE_CHANNELS);
  for (const PlacedRow& row : layout.rows) {
    const Rect place = Rect::from_size({start.x, start.y + row.top}, {width, row.height});
    if (!rows.leaves_out(row.row_id(), place)) draw_row(app, ui, place, row, may_arrange ? &marks : nullptr);
  }
  // Needs the marks of the whole loop, so it has to follow it.
  run_channel_drag(app, ui, guild, marks);
  // The rows were placed by hand from the starting cursor. This claims the full height at once,
  // including rows that were left out, so that scrolling covers the entire list.
  ui.allocate({width, layout.height});
}

}
