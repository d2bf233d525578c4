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

// Older ones become known late, by a search.
Snowflake newest(const std::vector<Created>& all) {
  constexpr int64_t DAY_MS = 24 * 3'600'000;
  Snowflake newest = discord::model::snowflake_at(format::now_ms() - DAY_MS);
  for (const Created& one : all) newest = std::max(newest, one.id);
  return newest;
}

struct Creation {
  std::string name;
  ListCreated list;
  Answered answered;
  AsOf asked;
  Snowflake newest_before;
  backend::Errand errand;
};

std::optional<json::Value> find_made(App& app, const Creation& creation) {
  for (const Created& one : creation.list(app))
    if (creation.newest_before < one.id && one.name == creation.name) return json::object({{"id", one.id}});
  return {};
}

// Mostly the gateway has told of it already, or does so as soon as it is back. Whoever is cut off for longer hears of a
// failure.
void look_for(App& app, const Creation& creation, const ApiError& error, std::chrono::seconds after) {
  constexpr std::chrono::seconds LONGEST{20};
  const auto look = [=](App& app, ApiResult<json::Value>&&) {
    if (auto made = find_made(app, creation)) return creation.answered(app, std::move(*made), creation.asked);
    if (after == LONGEST) return creation.answered(app, std::unexpected(error), creation.asked);
    look_for(app, creation, error, LONGEST);
  };
  send_command(app.link(), commands::CatchUp{answer_key(app, look), after});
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
  const Snowflake newest_before = newest(list(app));
  const Creation creation{std::move(name),          std::move(list), std::move(answered),
                          AsOf::asked(app.store()), newest_before,   app.link().errand()};
  const auto take = [=](App& app, ApiResult<json::Value>&& answer) { take_answer(app, creation, std::move(answer)); };
  return {take, creation.answered.afterwards};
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
