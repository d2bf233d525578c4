#include "backend/tasks/shop.h"

#include <algorithm>

#include "backend/events/media.h"
#include "backend/events/requests.h"
#include "backend/events/shop.h"
#include "backend/tasks/id_batches.h"
#include "base/json/reader.h"
#include "base/log.h"
#include "discord/model/lenient.h"
#include "discord/routes/applications.h"
#include "discord/routes/commerce.h"
#include "discord/routes/expressions.h"
#include "text/i18n.h"

namespace backend {
namespace {

using discord::model::AppInfo, discord::model::Gif;

constexpr const char* LOG = "talverno::backend";

// Entries that can't be read are left out; anything but a list has none.
template <class T> std::vector<T> read_entries(std::string_view answer, bool (*read_entry)(json::Reader&, T&)) {
  std::vector<T> entries;
  json::Reader reader = json::lenient(answer);
  if (reader.next() != json::Kind::List) return entries;
  for (json::Items item(reader); item.next();) {
    json::Reader ahead = reader;
    if (T entry; read_entry(ahead, entry)) entries.push_back(std::move(entry));
  }
  return entries;
}

void add_covers(std::vector<AppInfo>& games, std::vector<AppInfo> covers) {
  for (AppInfo& cover : covers) {
    const auto game = std::ranges::find(games, cover.id, &AppInfo::id);
    if (game != games.end())
      game->game_cover = std::move(cover.game_cover);
    else
      games.push_back(std::move(cover));
  }
}

}

net::Task<> load_game_info_task(TaskContext session, commands::FetchGameCovers fetch) {
  constexpr size_t AT_ONCE = 20;
  for (const auto& ids : id_batches(fetch.applications, AT_ONCE)) {
    std::vector<AppInfo> games;
    const auto applications = co_await send_for_text(session->api, routes::public_applications(ids));
    if (applications)
      games = read_entries<AppInfo>(*applications, discord::model::read);
    else
      log::warn(LOG, "game info: {}", applications.error().text);
    const auto covers = co_await send_for_text(session->api, routes::games(ids));
    if (covers)
      add_covers(games, read_entries<AppInfo>(*covers, discord::model::read_game_entry));
    else
      log::debug(LOG, "game covers: {}", covers.error().text);
    if (!games.empty()) session->events.send(events::GameInfoLoaded{std::move(games)});
  }
}

net::Task<> load_quests_task(TaskContext session, commands::FetchQuests) {
  net::Queue<std::optional<uint64_t>> balance;
  constexpr auto ask = [](TaskContext session, net::Queue<std::optional<uint64_t>> balance) -> net::Task<> {
    const auto orbs = co_await send(session->api, routes::orb_balance());
    balance.push(orbs ? std::optional(discord::model::taken<uint64_t>((*orbs)["balance"]).value_or(0)) : std::nullopt);
  };
  const net::Job asking = net::start(ask(session, balance));
  auto quests = co_await send(session->api, routes::quests());
  if (!quests) co_return session->events.send(events::QuestsLoaded{std::unexpected(quests.error())});
  session->events.send(events::QuestsLoaded{events::Quests{std::move(quests->quests), co_await balance.pop()}});
}

net::Task<> load_shop_task(TaskContext session, commands::FetchShop) {
  auto shop = co_await send(session->api, routes::shop());
  session->events.send(events::ShopLoaded{
      for_event(std::move(shop), [](discord::commerce::Shop shop) { return std::move(shop.categories); })});
}

net::Task<> subscriptions_task(TaskContext session, commands::FetchSubscriptions) {
  session->events.send(events::SubscriptionsLoaded{co_await send(session->api, routes::subscriptions())});
}

net::Task<> gifs_task(TaskContext session, commands::FetchGifs fetch) {
  const routes::Call call = fetch.query ? routes::search_gifs(*fetch.query) : routes::trending_gifs();
  auto gifs = for_event(co_await send_for_text(session->api, call),
                        [](const std::string& text) { return read_entries<Gif>(text, discord::model::read); });
  session->events.send(events::GifsLoaded{std::move(fetch.query), std::move(gifs)});
}

}
