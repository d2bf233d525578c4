#include "backend/tasks/shop.h"

#include <algorithm>

#include <fmt/format.h>

#include "backend/events/media.h"
#include "backend/events/requests.h"
#include "backend/events/shop.h"
#include "backend/tasks/id_queries.h"
#include "base/json/reader.h"
#include "base/log.h"
#include "discord/api/quests.h"
#include "text/i18n.h"

namespace backend {
namespace {

using discord::model::AppInfo, discord::model::Gif;
using json::object;

constexpr const char* LOG = "talverno::backend";

// Entries that can't be read are left out; anything but a list has none.
template <class T> std::vector<T> read_entries(std::string_view answer, bool (*read_entry)(json::Reader&, T&)) {
  std::vector<T> entries;
  json::Reader reader(answer);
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
  const auto application_queries = id_queries("application_ids", fetch.applications, AT_ONCE);
  const auto game_queries = id_queries("game_ids", fetch.applications, AT_ONCE);
  for (size_t i = 0; i < game_queries.size(); ++i) {
    std::vector<AppInfo> games;
    const auto applications = co_await session->api.execute({.path = "/applications/public?" + application_queries[i]});
    if (applications)
      games = read_entries<AppInfo>(*applications, discord::model::read);
    else
      log::warn(LOG, "game info: {}", applications.error().text);
    const auto covers = co_await session->api.execute({.path = "/games?" + game_queries[i]});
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
    const auto orbs = co_await discord::http::virtual_currency_balance(session->api);
    balance.push(orbs ? std::optional(*orbs) : std::nullopt);
  };
  const net::Job asking = net::start(ask(session, balance));
  auto quests = for_event(co_await discord::http::quests(session->api));
  if (!quests) co_return session->events.send(events::QuestsLoaded{std::unexpected(quests.error())});
  session->events.send(events::QuestsLoaded{events::Quests{std::move(*quests), co_await balance.pop()}});
}

net::Task<> enroll_quest_task(TaskContext session, commands::AcceptQuest accept) {
  constexpr int QUEST_PAGE = 11;
  const auto answer =
      co_await session->api.send(discord::http::Method::Post, fmt::format("/quests/{}/enroll", accept.quest.value),
                                 object({{"location", QUEST_PAGE},
                                         {"is_targeted", false},
                                         {"metadata_raw", nullptr},
                                         {"metadata_sealed", nullptr},
                                         {"traffic_metadata_raw", nullptr},
                                         {"traffic_metadata_sealed", accept.traffic_metadata_sealed}}));
  if (!answer) co_return tell_failure(*session, "Couldn't accept the quest: {e}", answer.error());
  session->events.send(events::InfoToast{std::string(i18n::translate("Quest accepted."))});
  co_await load_quests_task(session, {});
}

net::Task<> load_shop_task(TaskContext session, commands::FetchShop) {
  const auto answer = co_await session->api.execute(
      {.path = "/collectibles-shop?tab=home&include_bundles=true&include_dynamic_blocks=true&variants_return_style=2"
               "&skip_num_categories=0"});
  auto shop = discord::http::read_answer<discord::commerce::Shop>(answer);
  session->events.send(events::ShopLoaded{
      for_event(std::move(shop), [](discord::commerce::Shop shop) { return std::move(shop.categories); })});
}

net::Task<> subscriptions_task(TaskContext session, commands::FetchSubscriptions) {
  const auto answer = co_await session->api.execute({.path = "/users/@me/billing/subscriptions"});
  session->events.send(events::SubscriptionsLoaded{
      for_event(discord::http::read_answer<std::vector<discord::commerce::Subscription>>(answer))});
}

net::Task<> gifs_task(TaskContext session, commands::FetchGifs fetch) {
  constexpr std::string_view FORM = "media_format=mp4&provider=tenor&locale=en-US";
  const std::string path = fetch.query
                               ? fmt::format("/gifs/search?q={}&{}", discord::percent_encode(*fetch.query), FORM)
                               : fmt::format("/gifs/trending-gifs?{}", FORM);
  auto gifs = for_event(co_await session->api.execute({.path = path}),
                        [](const std::string& text) { return read_entries<Gif>(text, discord::model::read); });
  session->events.send(events::GifsLoaded{std::move(fetch.query), std::move(gifs)});
}

}
