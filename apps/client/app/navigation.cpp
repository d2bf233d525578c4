#include "app/navigation.h"

#include <algorithm>
#include <deque>
#include <map>
#include <utility>

#include "app/account/session.h"
#include "app/frame.h"
#include "app/home_page_answers.h"
#include "app/keyboard.h"
#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/outbox.h"
#include "app/messages/read_marks.h"
#include "app/people/member_list_subscription.h"
#include "app/toasts.h"
#include "base/log.h"
#include "services/presence/activity_clock.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/permissions.h"
#include "toolkit/context.h"
#include "toolkit/covering.h"
#include "toolkit/keyboard.h"
#include "toolkit/layers.h"

namespace app {
namespace {

constexpr size_t MOST_STEPS_BACK = 100;

using View = std::optional<Snowflake>;  // a guild, or none for direct messages

struct LastChannels {
  std::map<View, Snowflake> by_view;
};

struct Location {
  View guild;
  std::optional<Snowflake> channel;
  bool home = false;
  HomePage page = HomePage::Friends;
  bool operator==(const Location&) const = default;
};

struct Steps {
  std::deque<Location> back, forward;
  std::optional<Location> current;
  static constexpr auto lives = Lives::Program;
};

// What must be remembered of the open channel in case it disappears.
struct OpenChannel {
  bool was_visible = false;
  std::optional<Snowflake> parent;  // of a thread: it opens then
  static constexpr auto lives = Lives::Channel;
};

Location location(const Place& place) {
  return {place.guild, place.channel, place.home, place.page};
}

void note_open_channel(App& app) {
  const store::Channel* channel = store::channel(app.store(), place(app).channel.value_or(Snowflake{}));
  if (!channel || !store::can_view_channel(app.store(), channel->id)) return;
  app.state<OpenChannel>() = {true, is_thread(channel->type) ? channel->parent_id : std::nullopt};
}

// A mention or a link may lead to a channel that only others see. True: it does, and a toast says so.
bool tell_hidden(App& app, std::optional<Snowflake> channel) {
  if (!channel || !store::channel(app.store(), *channel) || store::can_view_channel(app.store(), *channel))
    return false;
  toast(app, "You do not have permission to view this channel.");
  return true;
}

bool belongs_to_view(const store::Store& store, View view, Snowflake channel) {
  return view == FAVOURITES || store::guild_of(store, channel) == view;
}

std::optional<Snowflake> remembered_channel(App& app, View view) {
  const auto& last = app.state<LastChannels>().by_view;
  const auto found = last.find(view);
  if (found == last.end()) return {};
  const Snowflake channel = found->second;
  const bool still_there = store::channel(app.store(), channel) && store::can_view_channel(app.store(), channel);
  return still_there && belongs_to_view(app.store(), view, channel) ? std::optional(channel) : std::nullopt;
}

// Takes over what was written before the conversation existed, when it went by the other person's id.
void take_up_first_words(App& app, Snowflake channel) {
  const store::Channel* known = store::channel(app.store(), channel);
  if (known && known->type == discord::model::ChannelType::Dm && !known->recipients.empty())
    move_draft(app, known->recipients[0].id, channel);
}

// Whether the user moves through a list with the keyboard, which then stays in the list.
bool is_list_in_use(const toolkit::Context& ctx) {
  return focused_layer(ctx) == toolkit::PANEL_LAYER && !is_typing(ctx);
}

void change_channel(App& app, std::optional<Snowflake> channel) {
  presence::note_activity();
  auto& open = app.state<Place>().channel;
  if (open) tidy_draft(app, *open);
  app.end(Lives::Channel);
  open = channel;
  if (!channel) return;
  take_up_first_words(app, *channel);
  show_sent(app, *channel);

  const auto& anchors = app.state<ScrollAnchors>().by_channel;
  if (const auto anchor = anchors.find(*channel); anchor != anchors.end()) {
    app.state<ListOrders>().restore = anchor->second;
    log::info("talverno::app", "nav: putting {} back at message {} (+{} px)", channel->value,
              anchor->second.message.value, anchor->second.offset);
  }
  show_unread_marker(app, *channel);
}

void settle_in(App& app, Snowflake channel) {
  const auto& guild = place(app).guild;
  if (store::channel(app.store(), channel) && belongs_to_view(app.store(), guild, channel))
    app.state<LastChannels>().by_view.insert_or_assign(guild, channel);
  note_open_channel(app);
  subscribe_member_list(app, channel);
}

// All views that open without the user's asking go through here.
void change_by_itself(App& app, const Action& open) {
  keep_writing(app.ctx());
  const auto wanted = toolkit::panels_wanted_in(app.ctx());
  open(app);
  toolkit::want_panels(app.ctx(), wanted);
  app.state<ComposerOrders>().focus = false;
}

bool can_be_opened(const store::Channel* channel) {
  return channel && channel->type != discord::model::ChannelType::Category;
}

void open_next_best(App& app, std::optional<Snowflake> parent) {
  const auto guild = place(app).guild;
  if (guild && guild != FAVOURITES && !store::guild(app.store(), *guild)) return open_guild(app, {});
  if (parent && can_be_opened(store::channel(app.store(), *parent)) && store::can_view_channel(app.store(), *parent))
    return open_channel(app, parent);
  if (guild) return open_channel(app, store::first_text_channel(app.store(), guild));
  open_home_page(app, HomePage::Friends);
}

bool still_there(const store::Store& store, const Location& location) {
  if (location.guild && location.guild != FAVOURITES && !store::guild(store, *location.guild)) return false;
  if (!location.channel) return true;
  // A thread that had to be fetched first has a step without its server.
  return store::can_view_channel(store, *location.channel) && belongs_to_view(store, location.guild, *location.channel);
}

// If everything between two visits to one place is gone, the second visit is no step.
bool leads_on(App& app, const Location& step) {
  return step != app.state<Steps>().current && still_there(app.store(), step);
}

bool leads_somewhere(App& app, const std::deque<Location>& steps) {
  return std::ranges::any_of(steps, [&](const Location& step) { return leads_on(app, step); });
}

void step(App& app, std::deque<Location>& from, std::deque<Location>& to) {
  while (!from.empty() && !leads_on(app, from.back())) from.pop_back();
  if (from.empty()) return;
  const Location location = from.back();
  from.pop_back();

  auto& current = app.state<Steps>().current;
  if (current) to.push_back(*current);
  open_view(app, location.guild, location.channel);
  app.state<Place>().home = location.home;
  app.state<Place>().page = location.page;
  if (location.home) home_page_opened(app, location.page);
  app.state<ComposerOrders>().focus = true;  // also from a list: this was no step in it
  current = location;
}

}

const Place& place(App& app) {
  return app.state<Place>();
}

void open_guild(App& app, std::optional<Snowflake> guild) {
  app.state<Place>().guild = guild;
  app.state<Place>().home = false;  // also where there is no channel to open
  if (const auto channel = remembered_channel(app, guild)) return open_channel(app, channel);
  if (guild) return open_channel(app, store::first_text_channel(app.store(), guild));
  open_channel(app, {});
  app.state<Place>().home = true;
}

void open_channel(App& app, std::optional<Snowflake> channel) {
  if (tell_hidden(app, channel)) return;
  auto& place = app.state<Place>();
  toolkit::want_panels(app.ctx(), app.ctx().frame_nr());
  const bool takes_keyboard = !is_list_in_use(app.ctx());
  if (channel != place.channel) change_channel(app, channel);
  turn_to_view(app);
  if (!channel) return;
  app.state<ComposerOrders>().focus = takes_keyboard;

  // Favourites hold channels of all servers, and the server of a pending channel isn't known yet.
  if (place.guild != FAVOURITES && store::channel(app.store(), *channel))
    place.guild = store::guild_of(app.store(), *channel);
  place.home = false;
  place.page = HomePage::Friends;
  ++place.opened;
  settle_in(app, *channel);
}

void open_home_page(App& app, HomePage page) {
  auto& place = app.state<Place>();
  place.guild.reset();
  // From now on the home button leads to the friends again, not to the last conversation.
  if (page == HomePage::Friends) app.state<LastChannels>().by_view.erase(std::nullopt);
  open_channel(app, {});
  place.home = true;
  place.page = page;
  home_page_opened(app, page);
}

void open_view(App& app, std::optional<Snowflake> guild, std::optional<Snowflake> channel) {
  if (tell_hidden(app, channel)) return;
  app.state<Place>().guild = guild;
  open_channel(app, channel);
}

void go_back(App& app) {
  auto& steps = app.state<Steps>();
  step(app, steps.back, steps.forward);
}

void go_forward(App& app) {
  auto& steps = app.state<Steps>();
  step(app, steps.forward, steps.back);
}

bool can_go_back(App& app) {
  return leads_somewhere(app, app.state<Steps>().back);
}

bool can_go_forward(App& app) {
  return leads_somewhere(app, app.state<Steps>().forward);
}

void forget_channel(App& app, Snowflake channel) {
  std::erase_if(app.state<LastChannels>().by_view, [=](const auto& last) { return last.second == channel; });
  app.state<ScrollAnchors>().by_channel.erase(channel);
}

void rename_open_channel(App& app, Snowflake channel) {
  auto& place = app.state<Place>();
  if (app.ctx().has_focus(message_box(app, *place.channel))) app.state<ComposerOrders>().focus = true;
  place.guild = store::guild_of(app.store(), channel);
  place.channel = channel;
  show_unread_marker(app, channel);
  settle_in(app, channel);
}

void leave_gone_place(App& app) {
  const Place& place = app::place(app);
  if (place.channel && store::can_view_channel(app.store(), *place.channel)) return note_open_channel(app);
  const bool has_guild_gone = place.guild && place.guild != FAVOURITES && !store::guild(app.store(), *place.guild);
  const OpenChannel gone = app.state<OpenChannel>();
  if (has_guild_gone || gone.was_visible) change_by_itself(app, [&](App& app) { open_next_best(app, gone.parent); });
}

void leave_gone_place(App& app, toolkit::Context&) {
  leave_gone_place(app);
}

void return_to(App& app, const Place& left) {
  change_by_itself(app, [&](App& app) {
    if (left.home) return open_home_page(app, left.page);
    const bool is_there = left.channel && store::can_view_channel(app.store(), *left.channel);
    is_there ? open_view(app, left.guild, left.channel) : open_guild(app, left.guild);
  });
}

LastChannelList last_channels(App& app) {
  const auto& by_view = app.state<LastChannels>().by_view;
  return {by_view.begin(), by_view.end()};
}

void set_last_channels(App& app, const LastChannelList& channels) {
  app.state<LastChannels>().by_view = {channels.begin(), channels.end()};
}

void record_step(App& app, toolkit::Context&) {
  if (!app.state<Session>().wanted) return;
  const Location now = location(app.state<Place>());
  if (now == Location{}) return;  // the account is still loading
  auto& steps = app.state<Steps>();
  if (steps.current == now) return;
  if (steps.current) {
    steps.back.push_back(*steps.current);
    if (steps.back.size() > MOST_STEPS_BACK) steps.back.pop_front();
    steps.forward.clear();
  }
  steps.current = now;
}

}
