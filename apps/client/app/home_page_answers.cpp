#include "app/home_page_answers.h"

#include <algorithm>
#include <set>

#include "app/toasts.h"
#include "base/log.h"
#include "discord/model/lenient.h"
#include "discord/routes/commerce.h"
#include "store/nitro.h"
#include "text/format/local_time.h"

namespace app {
namespace {

using namespace discord::commerce;

struct QuestsBeingAccepted {
  std::set<Snowflake> ids;
};

Quest* find_quest(App& app, Snowflake id) {
  QuestList* quests = find_loaded(app, routes::quests());
  if (!quests) return nullptr;
  const auto quest = std::ranges::find(quests->quests, id, &Quest::id);
  return quest == quests->quests.end() ? nullptr : &*quest;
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

ApiResult<std::vector<Subscription>> take_subscriptions(App& app, std::vector<Subscription>&& subscriptions,
                                                        AsOf as_of) {
  store::set_nitro_subscription(app.store(), std::ranges::any_of(subscriptions, is_running_nitro), as_of);
  return std::move(subscriptions);
}

}

Loaded<std::vector<Subscription>> load_subscriptions(App& app) {
  return load(app, routes::subscriptions(), take_subscriptions);
}

Loaded<QuestList> load_quests(App& app) {
  const auto keep_shown = [](App& app, AnyAnswer& answer, AsOf) {
    const QuestList* shown = answer ? nullptr : find_loaded(app, routes::quests());
    if (!shown) return;
    log::warn("talverno::app", "quests: {}", answer.error().text);
    answer = std::make_shared<QuestList>(*shown);
  };
  const AnyLoaded found = load_any(app, routes::quests(), &base::type_key<QuestList>, 0, keep_shown);
  return {static_cast<QuestList*>(found.value), found.error, found.again};
}

std::optional<uint64_t> load_orb_balance(App& app) {
  const auto answer = load(app, routes::orb_balance());
  if (!answer) return {};
  return discord::model::taken<uint64_t>((*answer)["balance"]).value_or(0);
}

void home_page_opened(App& app, HomePage page) {
  if (page == HomePage::Quests) reload_quests(app);
}

void reload_quests(App& app) {
  reload(app, routes::quests());
  reload(app, routes::orb_balance());
}

void accept_quest(App& app, Snowflake id) {
  const Quest* quest = find_quest(app, id);
  if (!quest || is_enrolled(*quest) || !app.state<QuestsBeingAccepted>().ids.insert(id).second) return;
  const std::string& sealed = quest->traffic_metadata_sealed;
  request(app, routes::accept_quest(id, sealed.empty() ? std::nullopt : std::optional(sealed)),
          [id](App& app, const ApiResult<void>& answer) {
            app.state<QuestsBeingAccepted>().ids.erase(id);
            if (!failed(app, answer, "Couldn't accept the quest: {e}")) quest_accepted(app, id);
          });
}

bool is_accepting_quest(App& app, Snowflake id) {
  return app.state<QuestsBeingAccepted>().ids.contains(id);
}

}
