#include "app/home_page_answers.h"

#include <algorithm>
#include <utility>

#include "app/requests.h"
#include "app/toasts.h"
#include "base/log.h"
#include "discord/model/lenient.h"
#include "discord/routes/commerce.h"
#include "store/nitro.h"
#include "text/format/local_time.h"

namespace app {
namespace {

using namespace discord::commerce;

// Forgets an error, so that the page shows its spinner again.
template <class T> bool keep_if_loaded(std::optional<ApiResult<T>>& answer) {
  if (answer && !*answer) answer.reset();
  return answer.has_value();
}

Quest* find_quest(App& app, Snowflake id) {
  auto& quests = app.state<HomePageAnswers>().quests;
  if (!quests || !*quests) return nullptr;
  const auto quest = std::ranges::find((*quests)->quests, id, &Quest::id);
  return quest == (*quests)->quests.end() ? nullptr : &*quest;
}

void quest_accepted(App& app, Snowflake id) {
  // Until the new list is here the card must not offer the quest again.
  if (Quest* quest = find_quest(app, id)) {
    if (!quest->user_status) quest->user_status = QuestUserStatus{};
    quest->user_status->enrolled_at = format::timestamp_of(format::now_ms());
  }
  toast(app, "Quest accepted.");
  reload_quests(app);
}

bool is_running_nitro(const Subscription& subscription) {
  constexpr uint8_t ACTIVE = 1;
  return subscription.type == NITRO_SUBSCRIPTION && subscription.status == ACTIVE;
}

void subscriptions_loaded(App& app, ApiResult<std::vector<Subscription>> subscriptions) {
  store::set_nitro_subscription(app.store(), subscriptions && std::ranges::any_of(*subscriptions, is_running_nitro),
                                store::AsOf::now());
  app.state<HomePageAnswers>().subscriptions = std::move(subscriptions);
}

void quests_loaded(App& app, ApiResult<QuestList> quests) {
  auto& shown = app.state<HomePageAnswers>().quests;
  if (quests || !keep_if_loaded(shown)) return void(shown = std::move(quests));
  log::warn("talverno::app", "quests: {}", quests.error().text);
}

}

void load_home_page(App& app, HomePage page) {
  auto& answers = app.state<HomePageAnswers>();
  if (page == HomePage::Nitro && !keep_if_loaded(answers.subscriptions))
    request(app, routes::subscriptions(), subscriptions_loaded);
  if (page == HomePage::Shop && !keep_if_loaded(answers.shop))
    request(app, routes::shop(),
            [](App& app, ApiResult<Shop> shop) { app.state<HomePageAnswers>().shop = std::move(shop); });
  // The orb balance comes with the quests.
  if (page == HomePage::Quests || (page == HomePage::Shop && !answers.orbs)) reload_quests(app);
}

void reload_quests(App& app) {
  keep_if_loaded(app.state<HomePageAnswers>().quests);
  request(app, routes::quests(), quests_loaded);
  request(app, routes::orb_balance(), [](App& app, const ApiResult<json::Value>& answer) {
    if (answer) app.state<HomePageAnswers>().orbs = discord::model::taken<uint64_t>((*answer)["balance"]).value_or(0);
  });
}

void accept_quest(App& app, Snowflake id) {
  const Quest* quest = find_quest(app, id);
  if (!quest || is_enrolled(*quest) || !app.state<HomePageAnswers>().quests_being_accepted.insert(id).second) return;
  const std::string& sealed = quest->traffic_metadata_sealed;
  request(app, routes::accept_quest(id, sealed.empty() ? std::nullopt : std::optional(sealed)),
          [id](App& app, const ApiResult<void>& answer) {
            app.state<HomePageAnswers>().quests_being_accepted.erase(id);
            if (!failed(app, answer, "Couldn't accept the quest: {e}")) quest_accepted(app, id);
          });
}

}
