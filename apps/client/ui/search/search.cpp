#include "ui/search/search.h"

#include <algorithm>
#include <iterator>

#include "app/messages/message_copies.h"
#include "app/navigation.h"
#include "app/pages.h"
#include "app/requests.h"
#include "discord/routes/messages.h"
#include "store/channels.h"
#include "ui/search/filters.h"

namespace ui::search {
namespace {

using discord::model::FoundMessages, discord::model::Snowflake;

struct LastSearch {
  std::optional<Search> search;
  uint32_t count = 0;
};

Hits* last_hits(App& app) {
  const auto& search = app.state<LastSearch>().search;
  return search && search->question ? app::find_kept<Hits>(app, *search->question) : nullptr;
}

app::MessageCopies* copies(App& app) {
  Hits* hits = last_hits(app);
  return hits ? &hits->found.messages : nullptr;
}

// The service's total may be too high: an empty page is the end.
void add_page(Hits& hits, FoundMessages&& page) {
  hits.listed += page.messages.size();
  if (page.messages.empty()) hits.found.total = hits.listed;
  std::ranges::move(page.messages, std::back_inserter(hits.found.messages));
}

// The results are shown in every channel of the server that was searched, or only in the conversation that was.
bool is_open(App& app, const Search& search) {
  const app::Place& place = app::place(app);
  if (!search.guild) return place.channel == search.channel;
  const bool is_known = place.channel && store::channel(app.store(), *place.channel);
  return search.guild == (is_known ? store::guild_of(app.store(), *place.channel) : place.guild);
}

}

const Search* shown_search(App& app) {
  const auto& search = app.state<LastSearch>().search;
  return search && is_open(app, *search) ? &*search : nullptr;
}

app::Loaded<Hits> load_hits(App& app, const Search& search) {
  if (!search.question) return {.error = &search.refusal};
  const auto take = [](App&, FoundMessages&& found, AsOf) -> ApiResult<Hits> {
    const size_t listed = found.messages.size();
    return Hits{std::move(found), listed};
  };
  return app::load(app, *search.question, take);
}

void start_search(App& app, discord::model::Snowflake channel_id, std::string query) {
  const auto* channel = store::channel(app.store(), channel_id);
  if (!channel) return;
  auto& last = app.state<LastSearch>();
  Search& search = last.search.emplace(
      Search{.query = std::move(query), .guild = channel->guild_id, .channel = channel_id, .number = ++last.count});
  if (const auto filter = resolve_query(app.store(), *channel, search.query)) {
    search.filter = *filter;
    app::forget(app, search.question.emplace(routes::search_messages(search.guild, channel_id, *filter)));
  } else {
    search.refusal = filter.error();
  }
  app::keep_up_to_date(app, copies);
}

void load_older_hits(App& app) {
  const Hits* shown = last_hits(app);
  if (!shown || shown->found.messages.empty()) return;
  const Search& search = *app.state<LastSearch>().search;
  const Snowflake oldest = shown->found.messages.back().id;
  auto filter = search.filter;
  filter.max_id = oldest;
  const auto add = [=](App& app, ApiResult<FoundMessages>&& page) {
    Hits* hits = last_hits(app);
    // A second click may have asked for the same page, or another search may be open by now.
    if (!hits || hits->found.messages.empty() || hits->found.messages.back().id != oldest) return;
    if (!app::failed(app, page, "Couldn't load messages: {e}")) add_page(*hits, std::move(*page));
  };
  app::request(app, routes::search_messages(search.guild, search.channel, filter), add);
}

void close_search(App& app) {
  app.state<LastSearch>().search.reset();
}

}
