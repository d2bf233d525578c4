#include "ui/search/search.h"

#include "app/messages/message_copies.h"
#include "app/navigation.h"
#include "app/pages.h"
#include "app/requests.h"
#include "discord/routes/messages.h"
#include "store/channels.h"
#include "ui/search/filters.h"

namespace ui::search {
namespace {

using discord::model::FoundMessages;

struct LastSearch {
  std::optional<Search> search;
  uint32_t count = 0;
};

app::MessageCopies* hits(App& app) {
  const auto& search = app.state<LastSearch>().search;
  Hits* hits = search && search->question ? app::find_kept<Hits>(app, *search->question) : nullptr;
  return hits ? &hits->found.messages : nullptr;
}

// The results show in every channel of the server that was searched, or in the one conversation.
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
  if (const auto filter = resolve_query(app.store(), *channel, search.query))
    app::forget(app, search.question.emplace(routes::search_messages(search.guild, channel_id, *filter)));
  else
    search.refusal = filter.error();
  app::keep_up_to_date(app, hits);
}

void close_search(App& app) {
  app.state<LastSearch>().search.reset();
}

}
