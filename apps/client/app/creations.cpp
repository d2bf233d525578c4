#include "app/creations.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "backend/commands/requests.h"
#include "backend/link.h"
#include "base/json/reader.h"
#include "store/channels.h"
#include "store/users.h"
#include "text/format/local_time.h"

namespace app {
namespace {

using discord::model::Snowflake;

// Those without an answer. What the user has changed since is something else.
struct Tries {
  std::map<std::pair<std::string, std::string>, Snowflake> newest_before;  // by path and body
  std::set<Snowflake> found;                     // each was made by one of them: the next of that name isn't it
  static constexpr auto lives = Lives::Program;  // a reload drops answers, too
};

// Each try gives a poll another nonce, and uploads a post's files to another place.
std::pair<std::string, std::string> subject_of(const routes::Call& call) {
  json::Value body = *call.body, message = body["message"], files = json::list({});
  for (json::Value file : message["attachments"].items()) {
    file.remove("uploaded_filename");
    files.push(std::move(file));
  }
  if (!files.items().empty()) {
    message.set("attachments", std::move(files));
    body.set("message", std::move(message));
  }
  body.set("nonce", {});
  return {call.path, to_text(body)};
}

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
  std::pair<std::string, std::string> subject;
  std::string name;
  ListCreated list;
  Answered answered;
  AsOf asked;
  Snowflake newest_before;
  backend::Errand errand;
};

std::optional<json::Value> find_made(App& app, const Creation& creation) {
  const auto& found = app.state<Tries>().found;
  for (const Created& one : creation.list(app))
    if (creation.newest_before < one.id && one.name == creation.name && !found.contains(one.id))
      return json::object({{"id", one.id}});
  return {};
}

void finish(App& app, const Creation& creation, ApiResult<json::Value> outcome) {
  if (outcome || is_refused(outcome.error())) app.state<Tries>().newest_before.erase(creation.subject);
  if (const auto made = outcome ? discord::model::id_from((*outcome)["id"]) : std::nullopt)
    app.state<Tries>().found.insert(*made);
  creation.answered(app, std::move(outcome), creation.asked);
}

// Mostly the gateway has told of it already, or does so as soon as it is back. Whoever is cut off for longer hears of a
// failure.
void look_for(App& app, const Creation& creation, const ApiError& error, std::chrono::seconds after) {
  constexpr std::chrono::seconds LONGEST{20};
  const auto look = [=](App& app, ApiResult<json::Value>&&) {
    if (auto made = find_made(app, creation)) return finish(app, creation, std::move(*made));
    if (after == LONGEST) return finish(app, creation, std::unexpected(error));
    look_for(app, creation, error, LONGEST);
  };
  send_command(app.link(), commands::CatchUp{answer_key(app, look), after});
}

void take_answer(App& app, const Creation& creation, ApiResult<json::Value>&& answer) {
  constexpr std::chrono::seconds SOON{1};
  if (answer && !discord::model::id_from((*answer)["id"]))
    answer = std::unexpected(ApiError({"the answer can't be read"}));
  if (answer || is_refused(answer.error())) return finish(app, creation, std::move(answer));
  look_for(app, creation, answer.error(), SOON);
}

}

void create(App& app, const routes::Call& call, std::string name, ListCreated list, Answered answered) {
  Creation creation{subject_of(call),    std::move(name),          std::move(list),
                    std::move(answered), AsOf::asked(app.store()), {},
                    app.link().errand()};
  const auto [earlier, is_first] =
      app.state<Tries>().newest_before.try_emplace(creation.subject, newest(creation.list(app)));
  creation.newest_before = earlier->second;
  if (auto made = is_first ? std::nullopt : find_made(app, creation)) return finish(app, creation, std::move(*made));
  const auto take = [=](App& app, ApiResult<json::Value>&& answer) { take_answer(app, creation, std::move(answer)); };
  send_command(app.link(),
               commands::HttpRequest{
                   .key = answer_key(app, take), .method = call.method, .path = call.path, .body = *call.body});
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
