#include "app/saves.h"

#include <deque>
#include <map>

#include "backend/events/requests.h"
#include "backend/link.h"

namespace app {
namespace {

using routes::Call;

struct Save {
  Call call;
  std::string key;
  backend::Errand errand;  // also while it asks
  int rounds = 0;          // of asking and writing
};

// Those of one path go one after the other, since each has to see what the one before it did.
struct Saves {
  std::map<std::string, std::deque<Save>> waiting;  // by path; the first is on its way
};

void begin_first(App&, const std::string& path);

void end_first(App& app, const std::string& path, ApiResult<json::Value>&& answer) {
  auto& waiting = app.state<Saves>().waiting[path];
  const std::string key = std::move(waiting.front().key);
  waiting.pop_front();
  waiting.empty() ? void(app.state<Saves>().waiting.erase(path)) : begin_first(app, path);
  request_done(app, {key, std::move(answer)});
}

void answer_first(App& app, const std::string& path, ApiResult<json::Value>&& answer) {
  constexpr int MOST_ROUNDS = 12;
  const bool is_open = !answer && answer.error().leaves_open();
  const bool was_outrun = answer && (*answer)["out_of_date"].truth();  // by another client, so nothing was changed
  // What may have been carried out isn't repeated as it was: others may have changed it since.
  if ((is_open || was_outrun) && app.state<Saves>().waiting[path].front().rounds < MOST_ROUNDS)
    return begin_first(app, path);
  if (was_outrun) answer = std::unexpected(ApiError({"another client changed the settings at the same time"}, 409));
  end_first(app, path, std::move(answer));
}

void write_first(App& app, const std::string& path, ApiResult<json::Value>&& newest) {
  // Where a server doesn't tell it, the change is laid over what its user saw.
  if (!newest && newest.error().status != 404) return end_first(app, path, std::move(newest));
  Call call = app.state<Saves>().waiting[path].front().call;
  const auto rebase = std::exchange(call.rebase, {});
  call.body = std::make_shared<json::Value>(rebase->body(newest ? *newest : json::Value()));
  const auto answered = [path](App& app, ApiResult<json::Value>&& answer) {
    answer_first(app, path, std::move(answer));
  };
  send(app, call, answer_key(app, answered), Tries::OneAndPause);
}

void begin_first(App& app, const std::string& path) {
  ++app.state<Saves>().waiting[path].front().rounds;
  const auto told = [path](App& app, ApiResult<json::Value>&& newest) { write_first(app, path, std::move(newest)); };
  send(app, {.method = discord::http::Method::Get, .path = path}, answer_key(app, told), Tries::UntilAnswered);
}

}

void send_save(App& app, const Call& call, std::string key) {
  const std::string path = call.rebase->path;
  auto& waiting = app.state<Saves>().waiting[path];
  waiting.push_back({call, std::move(key), app.link().errand()});
  if (waiting.size() == 1) begin_first(app, path);
}

}
