#include "ui/forum/feed.h"

#include <algorithm>
#include <span>
#include <unordered_set>

#include "app/member_requests.h"
#include "app/requests.h"
#include "base/json/reader.h"
#include "base/text/characters.h"
#include "discord/model/flags.h"
#include "store/active_threads.h"
#include "store/channels.h"
#include "store/kept_posts.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/permissions.h"
#include "toolkit/context.h"
#include "ui/forum/view_choice.h"

namespace ui::forum {
namespace {

using discord::model::ForumTag;

constexpr size_t ACTIVE_PAGES = 8;  // the gateway sends all active threads anyway

std::vector<Message> read_messages(const json::Value& records) {
  std::vector<Message> messages;
  for (const json::Value& record : records.items()) {
    json::Reader reader = json::lenient(record);
    if (!read_leniently(reader, messages.emplace_back())) messages.pop_back();
  }
  return messages;
}

// Puts the posts' first messages into the store. Messages that the answer leaves out were deleted, or may not be read.
void take_first_messages(App& app, std::span<const Snowflake> posts, const json::Value& records, AsOf as_of) {
  store::Store& store = app.store();
  std::vector<Message> messages = read_messages(records);
  if (!posts.empty()) app::request_people_in(app, posts.front(), messages);
  for (const Snowflake post : posts) {
    const auto first = std::ranges::find(messages, post, &Message::id);
    if (first == messages.end() && !store::allows(store, post, store::READ_MESSAGE_HISTORY)) continue;
    store::answer_first_message(store, post, first == messages.end() ? std::nullopt : std::optional(std::move(*first)),
                                as_of);
  }
}

ApiResult<PostPage> take_page(App& app, json::Value&& answer, AsOf as_of) {
  // While the service is still indexing, it answers with a message in place of the threads.
  if (const auto message = answer["message"].text(); !message.empty())
    return std::unexpected(app::ApiError({std::string(message)}));
  PostPage page{.size = answer["threads"].items().size(), .has_more = answer["has_more"].boolean()};
  for (const json::Value& thread : answer["threads"].items()) {
    json::Reader reader = json::lenient(thread);
    const auto post = store::apply_channel_update(app.store(), reader, as_of);
    if (post && !std::ranges::count(page.posts, *post)) page.posts.push_back(*post);
  }
  take_first_messages(app, page.posts, answer["first_messages"], as_of);
  return page;
}

// While posts are loaded again, the old list stays until the new one is longer.
void show(Feed& feed, Listing& listing, Listing&& now, const app::Loaded<PostPage>& last) {
  now.is_loaded = last || last.error || !now.posts.empty();
  feed.is_loading |= !last && !last.error;
  const bool is_no_more = !last && listing.is_loaded && now.posts.size() <= listing.posts.size();
  if (is_no_more || now == listing) return;
  listing = std::move(now);
  ++feed.revision;
}

// Differs for each gateway session and after each joining of the server: the store then begins without the archived
// posts.
uint64_t session_of(const store::Store& store, Snowflake forum) {
  const store::Member* me = store->me ? store::member(store, store::guild_of(store, forum), store->me->id) : nullptr;
  return std::hash<std::string>()(store->gateway_session_id) ^ (me ? me->joined.value : 0);
}

// Asks for each page once the one before it is there.
app::Loaded<PostPage> load_posts(App& app, Feed& feed, Listing& listing, size_t pages) {
  const bool are_archived = &listing == &feed.archived;
  Listing now{.has_more = true};
  std::unordered_set<Snowflake> known;
  app::Loaded<PostPage> page;
  for (size_t offset = 0; now.has_more && pages > 0; offset += page->size, --pages) {
    page = app::load(app, routes::forum_posts(feed.forum, feed.filter, are_archived, offset), take_page,
                     session_of(app.store(), feed.forum));
    if (!page) break;
    const size_t before = known.size();
    for (const Snowflake post : page->posts)
      if (known.insert(post).second) now.posts.push_back(post);
    now.has_more = page->has_more && known.size() > before;
  }
  show(feed, listing, std::move(now), page);
  return page;
}

// Debounced: the service is asked once typing pauses.
app::Loaded<PostPage> search_by_name(App& app, Feed& feed) {
  constexpr double PAUSE = 0.3;
  const double pause_left = feed.typed_at + PAUSE - app.ctx().input().time;
  app::Loaded<PostPage> page;
  if (pause_left > 0)
    app.ctx().request_redraw_after(pause_left);
  else
    page = app::load(app, routes::search_forum_posts(feed.forum, feed.filter, feed.name), take_page);
  show(feed, feed.found, page ? Listing{.posts = page->posts} : Listing(), page);
  return page;
}

bool is_archived(const Channel& post) {
  return post.thread_metadata && post.thread_metadata->archived;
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

// The active posts: those that the service has listed and, once it has answered, those that the gateway has sent.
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

// The archived posts that the service has listed, and those that were archived since, as far back as the loaded pages
// reach.
std::vector<const Channel*> archived_posts(const store::Store& store, const Feed& feed) {
  std::vector<const Channel*> posts = known_posts(store, feed.archived.posts);
  if (!feed.archived.is_loaded) return posts;
  const Snowflake end = feed.archived.has_more && !posts.empty() ? order_of(*posts.back(), feed) : Snowflake{};
  for (const Snowflake id : store::threads_of(store, feed.forum)) {
    const Channel* post = store::channel(store, id);
    const bool is_new = is_archived(*post) && store::is_told_of(store, id);
    const bool is_meant = is_new && end < order_of(*post, feed) && has_tags(*post, feed.filter);
    if (is_meant && !std::ranges::count(feed.archived.posts, id)) posts.push_back(post);
  }
  sort(posts, feed);
  return posts;
}

}

app::Loaded<PostPage> follow_forum(App& app, const Channel& forum, std::string_view search_text) {
  auto& feed = app.state<Feed>();
  std::erase_if(feed.chosen_tags,
                [&](Snowflake tag) { return !std::ranges::count(forum.available_tags, tag, &ForumTag::id); });
  const View view = view_of(app, forum);
  const routes::PostFilter filter{view.by_creation, view.match_all, feed.chosen_tags};
  if (feed.forum != forum.id || filter != feed.filter)
    feed = {.forum = forum.id, .chosen_tags = filter.tags, .filter = filter, .revision = feed.revision + 1};
  if (const auto name = text::trim(search_text); name != feed.name) {
    feed.name = name;
    feed.typed_at = app.ctx().input().time;
    feed.found = {};
    ++feed.revision;
  }

  feed.is_loading = false;
  const auto archived = load_posts(app, feed, feed.archived, feed.archived_pages);
  const auto active = load_posts(app, feed, feed.active, ACTIVE_PAGES);
  if (!feed.name.empty()) return search_by_name(app, feed);
  const bool awaits_active = !active && (active.error || feed.archived.posts.empty());
  return archived && awaits_active ? active : archived;
}

void ask_for_first_message(App& app, Snowflake post) {
  constexpr double PAUSE = 30;
  if (app.state<Feed>().is_loading || !store::allows(app.store(), post, store::READ_MESSAGE_HISTORY)) return;
  const auto take = [post](App& app, json::Value&& messages, AsOf as_of) -> ApiResult<bool> {
    take_first_messages(app, {&post, 1}, messages, as_of);
    return true;
  };
  app::load(app, routes::first_message(post), take, uint64_t(app.ctx().input().time / PAUSE));
}

std::vector<const Channel*> listed_posts(const store::Store& store, const Feed& feed) {
  std::vector<const Channel*> posts;
  if (!feed.name.empty()) {
    posts = known_posts(store, feed.found.posts);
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
