#include "app/creations.h"

#include <algorithm>
#include <utility>

#include "app/sending.h"
#include "backend/link.h"
#include "base/json/reader.h"
#include "store/channels.h"
#include "store/users.h"
#include "text/format/local_time.h"

namespace app {
namespace {

using discord::model::Snowflake;

bool is_refused(const ApiError& error) {
  return error.status >= 400 && error.status < 500;
}

struct Creation {
  std::string name;
  ListCreated list;
  Answered answered;
  AsOf asked;
  Snowflake newest_before;
  backend::Errand errand;
};

// Usually the gateway has reported it already, or does so as soon as it is back. After a longer outage the user is told
// of a failure.
void look_for(App& app, const Creation& creation, const ApiError& error, std::chrono::seconds after) {
  constexpr std::chrono::seconds LONGEST{20};
  const auto look = [=](App& app, ApiResult<json::Value>&&) {
    if (const auto made = find_created(app, creation.list, creation.name, creation.newest_before))
      return creation.answered(app, json::object({{"id", *made}}), creation.asked);
    if (after == LONGEST) return creation.answered(app, std::unexpected(error), creation.asked);
    look_for(app, creation, error, LONGEST);
  };
  const auto afterwards = [=, tell = creation.answered.afterwards](App& app, const auto& asked, const ApiError*) {
    if (tell) tell(app, asked, &error);
  };
  send_command(app.link(), commands::CatchUp{answer_key(app, {look, afterwards}), after});
}

void take_answer(App& app, const Creation& creation, ApiResult<json::Value>&& answer) {
  constexpr std::chrono::seconds SOON{1};
  if (answer && !discord::model::id_from((*answer)["id"]))
    answer = std::unexpected(ApiError({"the answer can't be read"}));
  if (answer || is_refused(answer.error())) return creation.answered(app, std::move(answer), creation.asked);
  look_for(app, creation, answer.error(), SOON);
}

}

void create(App& app, const routes::Call& call, std::string name, ListCreated list, Answered answered) {
  send(app, call, answer_key(app, for_creation(app, std::move(name), std::move(list), std::move(answered))));
}

Answered for_creation(App& app, std::string name, ListCreated list, Answered answered) {
  const Snowflake newest_before = newest_created(app, list);
  const Creation creation{std::move(name),          std::move(list), std::move(answered),
                          AsOf::asked(app.store()), newest_before,   app.link().errand()};
  const auto take = [=](App& app, ApiResult<json::Value>&& answer) { take_answer(app, creation, std::move(answer)); };
  return {take, creation.answered.afterwards};
}

// At least a day ago, since a search may make older ones known later.
Snowflake newest_created(App& app, const ListCreated& list) {
  constexpr int64_t DAY_MS = 24 * 3'600'000;
  Snowflake newest = discord::model::snowflake_at(format::now_ms() - DAY_MS);
  for (const Created& one : list(app)) newest = std::max(newest, one.id);
  return newest;
}

std::optional<Snowflake> find_created(App& app, const ListCreated& list, std::string_view name,
                                      Snowflake newest_before) {
  for (const Created& one : list(app))
    if (newest_before < one.id && one.name == name) return one.id;
  return {};
}

ListCreated threads_in(Snowflake channel) {
  return [=](App& app) {
    std::vector<Created> threads;
    for (const Snowflake id : store::threads_of(app.store(), channel)) {
      const store::Channel* thread = store::channel(app.store(), id);
      if (store::is_me(app.store(), thread->owner_id.value_or({}))) threads.push_back({id, thread->name});
    }
    return threads;
  };
}

std::optional<Snowflake> take_thread(App& app, const json::Value& answer, AsOf as_of) {
  json::Reader reader = json::lenient(answer);
  return store::apply_channel_update(app.store(), reader, as_of);
}

}
