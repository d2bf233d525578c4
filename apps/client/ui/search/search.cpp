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

using discord::model::STILL_INDEXING;

struct LastSearch {
  std::optional<Search> search;
  uint32_t count = 0;
};

app::MessageCopies* hits(App& app) {
  auto& search = app.state<LastSearch>().search;
  return search && search->found && *search->found ? &(*search->found)->messages : nullptr;
}

// All channels of a server were searched, or one conversation.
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

void start_search(App& app, discord::model::Snowflake channel_id, std::string query) {
  const auto* channel = store::channel(app.store(), channel_id);
  if (!channel) return;
  auto& last = app.state<LastSearch>();
  Search& search = last.search.emplace(Search{.query = query,
                                              .guild = channel->guild_id,
                                              .channel = channel_id,
                                              .number = ++last.count,
                                              .gateway_returns = app::gateway_returns(app)});
  auto filter = resolve_query(app.store(), *channel, query);
  search.was_sent = filter.has_value();
  if (!filter) return void(search.found = std::unexpected(filter.error()));
  app::request(app, routes::search_messages(search.guild, channel_id, *filter),
               [number = search.number](App& app, ApiResult<discord::model::FoundMessages> found) {
                 auto& search = app.state<LastSearch>().search;
                 if (!search || search->number != number) return;
                 if (!found && found.error().text == STILL_INDEXING)
                   found.error().text = i18n::translate(STILL_INDEXING);
                 search->listed = found ? found->messages.size() : 0;
                 search->found = std::move(found);
               });
  app::keep_up_to_date(app, hits);
}

void close_search(App& app) {
  app.state<LastSearch>().search.reset();
}

}
