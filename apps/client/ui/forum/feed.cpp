#include "ui/forum/feed.h"

#include <algorithm>
#include <span>
#include <unordered_set>

#include "app/member_requests.h"
#include "app/pages.h"
#include "app/requests.h"
#include "backend/commands/requests.h"
#include "backend/link.h"
#include "base/json/reader.h"
#include "base/log.h"
#include "base/text/characters.h"
#include "discord/model/flags.h"
#include "store/active_threads.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/messages.h"
#include "toolkit/context.h"
#include "ui/forum/view_choice.h"

namespace ui::forum {
namespace {

using discord::model::ForumTag;

constexpr size_t ENOUGH_ACTIVE = 200;  // the gateway tells of all active threads anyway

std::vector<Message> read_messages(const json::Value& records) {
  std::vector<Message> messages;
  for (const json::Value& record : records.items()) {
    json::Reader reader = json::lenient(record);
    if (!read_leniently(reader, messages.emplace_back())) messages.pop_back();
  }
  return messages;
}

// Those that the answer doesn't name have gone.
void take_first_messages(App& app, std::span<const Snowflake> posts, const json::Value& records, AsOf as_of) {
  store::Store& store = app.store();
  std::vector<Message> messages = read_messages(records);
  if (const auto guild = posts.empty() ? std::nullopt : store::guild_of(store, posts.front()))
    app::request_members(app, *guild, store::missing_member_authors(store, *guild, messages));
  for (const Snowflake post : posts) {
    const auto first = std::ranges::find(messages, post, &Message::id);
    store::answer_first_message(store, post, first == messages.end() ? std::nullopt : std::optional(std::move(*first)),
                                as_of);
  }
  const auto told = [posts = std::vector(posts.begin(), posts.end())](App& app, const ApiResult<json::Value>&,
                                                                      AsOf as_of) {
    store::doubt_first_messages(app.store(), posts, as_of);
  };
  send_command(app.link(), commands::CatchUp{app::answer_key(app, told), std::chrono::seconds(20)});
}

void add_page(App& app, Feed& feed, Pages& pages, const json::Value& page, AsOf as_of) {
  store::Store& store = app.store();
  if (!store::channel(store, feed.forum)) return;  // gone while the answer was on its way
  const size_t known = pages.posts.size();
  std::vector<Snowflake> posts;
  for (const json::Value& thread : page["threads"].items()) {
    json::Reader reader = json::lenient(thread);
    const auto post = store::apply_channel_update(store, reader, as_of);
    if (!post) continue;
    posts.push_back(*post);
    if (!std::ranges::count(pages.posts, *post)) pages.posts.push_back(*post);
  }
  take_first_messages(app, posts, page["first_messages"], as_of);
  pages.next_offset += page["threads"].items().size();
  pages.has_more = page["has_more"].truth() && pages.posts.size() > known;
}

void take_answer(App& app, Pages& pages, const ApiResult<json::Value>& answer, AsOf as_of) {
  auto& feed = app.state<Feed>();
  ++feed.revision;
  pages.is_loaded = true;
  pages.is_loading = pages.has_more = false;
  // While the service is still indexing, it answers with a message in place of the threads.
  pages.error = answer ? (*answer)["message"].text() : answer.error().text;
  if (pages.error.empty() && answer)
    add_page(app, feed, pages, *answer, as_of);
  else
    log::warn("talverno::ui::forum", "forum: posts of {}: {}", feed.forum.value, pages.error);
}

void fetch_page(App& app, Pages Feed::* which) {
  auto& feed = app.state<Feed>();
  const bool is_archived = which == &Feed::archived;
  (feed.*which).is_loading = true;
  const auto answered = [=, round = feed.round](App& app, const ApiResult<json::Value>& answer, AsOf as_of) {
    auto& feed = app.state<Feed>();
    if (feed.round != round) return;
    take_answer(app, feed.*which, answer, as_of);
    if (!is_archived && feed.active.has_more && feed.active.posts.size() < ENOUGH_ACTIVE) fetch_page(app, which);
  };
  app::request(app, routes::forum_posts(feed.forum, feed.filter, is_archived, (feed.*which).next_offset), answered);
}

void send_search(App& app, Feed& feed) {
  feed.search->due.reset();
  const auto answered = [round = feed.round, query = feed.search->query](App& app, const ApiResult<json::Value>& answer,
                                                                         AsOf as_of) {
    auto& feed = app.state<Feed>();
    if (feed.round == round && feed.search && feed.search->query == query)
      take_answer(app, feed.search->found, answer, as_of);
  };
  app::request(app, routes::search_forum_posts(feed.forum, feed.filter, feed.search->query), answered);
}

void search_when_typing_pauses(App& app, Feed& feed, std::string_view query) {
  constexpr double PAUSE = 0.3;
  const double now = app.ctx().input().time;
  if (query != (feed.search ? feed.search->query : "")) {
    ++feed.revision;
    feed.search.reset();
    if (!query.empty()) feed.search = {.query = std::string(query), .due = now + PAUSE};
  }
  if (!feed.search || !feed.search->due) return;
  if (*feed.search->due > now)
    app.ctx().request_redraw_after(*feed.search->due - now);
  else
    send_search(app, feed);
}

std::pair<std::string, Snowflake> session_of(const store::Store& store, Snowflake forum) {
  const store::Member* me = store->me ? store::member(store, store::guild_of(store, forum), store->me->id) : nullptr;
  return {store->gateway_session_id, me ? me->joined : Snowflake{}};
}

bool has_tags(const Channel& post, const routes::PostFilter& filter) {
  const auto is_applied = [&](Snowflake tag) { return std::ranges::count(post.applied_tags, tag) > 0; };
  if (filter.match_all) return std::ranges::all_of(filter.tags, is_applied);
  return filter.tags.empty() || std::ranges::any_of(filter.tags, is_applied);
}

Snowflake order_of(const Channel& post, const Feed& feed) {
  return feed.filter.by_creation ? post.id : last_activity(post);
}

void sort(std::vector<const Channel*>& posts, const Feed& feed) {
  std::ranges::sort(posts, std::greater(), [&](const Channel* post) { return order_of(*post, feed); });
}

// Once the service has answered, those that the gateway tells of count too.
std::vector<const Channel*> active_posts(const store::Store& store, const Feed& feed) {
  std::vector<const Channel*> posts;
  if (!feed.active.is_loaded) return posts;
  for (const Channel* post : store::active_threads_of(store, feed.forum))
    if (has_tags(*post, feed.filter) || std::ranges::count(feed.active.posts, post->id)) posts.push_back(post);
  sort(posts, feed);
  return posts;
}

std::vector<const Channel*> known_posts(const store::Store& store, std::span<const Snowflake> named) {
  std::vector<const Channel*> posts;
  for (const Snowflake id : named)
    if (const Channel* post = store::channel(store, id)) posts.push_back(post);
  return posts;
}

// Those that the service has named, and others that were archived since, as far back as its pages reach.
std::vector<const Channel*> archived_posts(const store::Store& store, const Feed& feed) {
  std::vector<const Channel*> posts = known_posts(store, feed.archived.posts);
  if (!feed.archived.is_loaded) return posts;
  const Snowflake end = feed.archived.has_more && !posts.empty() ? order_of(*posts.back(), feed) : Snowflake{};
  for (const Snowflake id : store::threads_of(store, feed.forum)) {
    const Channel* post = store::channel(store, id);
    const bool is_archived = post->thread_metadata && post->thread_metadata->archived;
    const bool is_meant = is_archived && end < order_of(*post, feed) && has_tags(*post, feed.filter);
    if (is_meant && !std::ranges::count(feed.archived.posts, id)) posts.push_back(post);
  }
  sort(posts, feed);
  return posts;
}

}

void follow_forum(App& app, const Channel& forum, std::string_view search_text) {
  auto& feed = app.state<Feed>();
  const bool is_new = feed.forum != forum.id;
  if (is_new) feed = {.forum = forum.id, .round = feed.round, .revision = feed.revision};
  std::erase_if(feed.chosen_tags,
                [&](Snowflake tag) { return !std::ranges::count(forum.available_tags, tag, &ForumTag::id); });

  const View view = view_of(app, forum);
  const routes::PostFilter filter{view.by_creation, view.match_all, feed.chosen_tags};
  const bool has_failed =
      !feed.active.error.empty() || !feed.archived.error.empty() || (feed.search && !feed.search->found.error.empty());
  const bool may_retry = has_failed && feed.gateway_returns != app::gateway_returns(app);
  if (is_new || may_retry || filter != feed.filter || feed.session != session_of(app.store(), forum.id)) {
    feed.filter = filter;
    reload_posts(app);
  }
  search_when_typing_pauses(app, feed, text::trim(search_text));
}

void reload_posts(App& app) {
  auto& feed = app.state<Feed>();
  ++feed.round;
  ++feed.revision;
  feed.active = feed.archived = {};
  feed.search.reset();
  feed.asked_singly.clear();
  feed.session = session_of(app.store(), feed.forum);
  feed.gateway_returns = app::gateway_returns(app);
  fetch_page(app, &Feed::archived);
  fetch_page(app, &Feed::active);
}

void load_more_posts(App& app) {
  const Pages& archived = app.state<Feed>().archived;
  if (archived.has_more && !archived.is_loading) fetch_page(app, &Feed::archived);
}

void ask_for_first_message(App& app, Snowflake post) {
  constexpr double PAUSE = 30;
  auto& feed = app.state<Feed>();
  if (feed.active.is_loading || feed.archived.is_loading || (feed.search && !feed.search->found.is_loaded)) return;
  const double now = app.ctx().input().time;
  const auto [last, is_first] = feed.asked_singly.try_emplace(post, now);
  if (!is_first && now < last->second + PAUSE) return;
  last->second = now;
  const auto answered = [=](App& app, const ApiResult<json::Value>& answer, AsOf as_of) {
    if (answer) take_first_messages(app, {&post, 1}, *answer, as_of);
  };
  app::request(app, routes::first_message(post), answered);
}

std::vector<const Channel*> listed_posts(const store::Store& store, const Feed& feed) {
  std::vector<const Channel*> posts;
  if (feed.search) {
    posts = known_posts(store, feed.search->found.posts);
  } else {
    posts = active_posts(store, feed);
    // A reply makes an archived post active again.
    const std::unordered_set active(posts.begin(), posts.end());
    for (const Channel* post : archived_posts(store, feed))
      if (!active.contains(post)) posts.push_back(post);
  }
  std::ranges::stable_partition(posts, [](const Channel* post) { return is_pinned(*post); });
  return posts;
}

Snowflake last_activity(const Channel& post) {
  return std::max(post.id, post.last_message_id.value_or(post.id));
}

bool is_pinned(const Channel& post) {
  return post.flags & discord::model::channel_flag::PINNED_POST;
}

}
