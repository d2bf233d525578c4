#include "app/saves.h"

#include <algorithm>
#include <deque>
#include <functional>
#include <map>
#include <vector>

#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "backend/link.h"
#include "base/log.h"
#include "discord/gateway/report.h"
#include "discord/routes/lost_changes.h"

namespace app {
namespace {

using routes::Call, routes::LaidOver;

struct Save {
  Call call;
  std::string key;
  int restorings = 0;                   // of what this save and those before it took back
  int rounds = 0;                       // of asking and writing
  std::shared_ptr<LaidOver> written{};  // in the last one
};

// Those of one path go one after the other, since each has to see what the one before it did.
struct Saves {
  struct Heard {
    std::string path;
    std::weak_ptr<LaidOver> save;
  };
  std::map<std::string, std::deque<Save>> waiting;  // by path; the first is on its way
  std::vector<Heard> heard;                         // the gateway's words are noted for them
  std::deque<Save> untold;                          // carried out, and the gateway is still to tell of it
};

void begin_first(App&, const std::string& path);

void add(App& app, Save save) {
  const std::string path = save.call.rebase->path;
  auto& waiting = app.state<Saves>().waiting[path];
  waiting.push_back(std::move(save));
  if (waiting.size() == 1) begin_first(app, path);
}

void end_first(App& app, const std::string& path, ApiResult<json::Value>&& answer) {
  auto& waiting = app.state<Saves>().waiting[path];
  const std::string key = std::move(waiting.front().key);
  waiting.pop_front();
  waiting.empty() ? void(app.state<Saves>().waiting.erase(path)) : begin_first(app, path);
  request_done(app, {key, std::move(answer)});
}

// The last to write puts back what it took from the others, so clients don't fight.
void restore_others(App& app, const Save& save) {
  constexpr int MOST = 5;
  const char* const FAILURE = "Somebody else saved this at the same time, and their change was lost: {e}";
  auto restoring = routes::restoring(*save.call.rebase, *save.written);
  if (!restoring) return;
  const auto told = [=](App& app, const ApiResult<json::Value>& answer) {
    const bool is_gone = !answer && answer.error().status == 404;
    if (!answer && !is_gone) toast_failure(app, FAILURE, answer.error());
  };
  if (save.restorings == MOST) return toast_failure(app, FAILURE, {"others keep changing it"});
  log::info("talverno::app", "{} was saved by two at once", save.call.rebase->path);
  Call call = save.call;
  call.rebase = std::make_shared<routes::Rebase>(std::move(*restoring));
  add(app, {std::move(call), answer_key(app, told), save.restorings + 1});
}

void look_back(App& app) {
  auto& untold = app.state<Saves>().untold;
  const auto is_told = [](const Save& save) { return routes::is_told(*save.call.rebase, *save.written); };
  const auto told = std::ranges::stable_partition(untold, std::not_fn(is_told));
  const std::vector<Save> saves(told.begin(), told.end());
  untold.erase(told.begin(), told.end());
  for (const Save& save : saves) restore_others(app, save);
}

// Once the gateway has caught up. Some of its words may come later still.
void will_look_back(App& app, const Save& save) {
  constexpr std::chrono::minutes LONGEST{5};
  constexpr size_t MOST = 10;
  const auto caught_up = [save](App& app, auto&&) {
    auto& untold = app.state<Saves>().untold;
    untold.push_back(save);
    look_back(app);
    if (untold.size() > MOST) untold.pop_front();
  };
  send_command(app.link(), commands::CatchUp{answer_key(app, caught_up), LONGEST});
}

void answer_first(App& app, const std::string& path, ApiResult<json::Value>&& answer) {
  constexpr int MOST_ROUNDS = 12;
  const Save& save = app.state<Saves>().waiting[path].front();
  const bool is_open = !answer && answer.error().leaves_open();
  const bool was_outrun = answer && (*answer)["out_of_date"].truth();  // by another client, so nothing was changed
  if (is_open || (answer && !was_outrun)) will_look_back(app, save);
  // What may have been carried out isn't repeated as it was: others may have changed it since.
  if ((is_open || was_outrun) && save.rounds < MOST_ROUNDS) return begin_first(app, path);
  if (was_outrun) answer = std::unexpected(ApiError({"another client changed the settings at the same time"}, 409));
  end_first(app, path, std::move(answer));
}

void write_first(App& app, const std::string& path, ApiResult<json::Value>&& newest) {
  // Where a server doesn't tell it, the change is laid over what its user saw.
  if (!newest && newest.error().status != 404) return end_first(app, path, std::move(newest));
  const Save& save = app.state<Saves>().waiting[path].front();
  const routes::Rebase& rebase = *save.call.rebase;
  save.written->newest = newest ? *newest : json::Value();
  save.written->sent = rebase.body(save.written->newest);
  if (routes::is_so_already(rebase, *save.written)) return end_first(app, path, std::move(newest));
  Call call = save.call;
  call.rebase = {};
  call.body = std::make_shared<json::Value>(save.written->sent);
  const auto answered = [path](App& app, ApiResult<json::Value>&& answer) {
    answer_first(app, path, std::move(answer));
  };
  send(app, call, answer_key(app, answered), Tries::OneAndPause);
}

void begin_first(App& app, const std::string& path) {
  Saves& saves = app.state<Saves>();
  Save& save = saves.waiting[path].front();
  ++save.rounds;
  save.written = std::make_shared<LaidOver>();
  saves.heard.push_back({path, save.written});
  const auto told = [path](App& app, ApiResult<json::Value>&& newest) { write_first(app, path, std::move(newest)); };
  send(app, {.method = discord::http::Method::Get, .path = path}, answer_key(app, told), Tries::UntilAnswered);
}

}

void send_save(App& app, const Call& call, std::string key) {
  add(app, {call, std::move(key)});
}

void hear_saved(App& app, const discord::gateway::Dispatch& dispatch) {
  auto& heard = app.state<Saves>().heard;
  std::erase_if(heard, [](const Saves::Heard& one) { return one.save.expired(); });
  if (heard.empty()) return;
  if (dispatch.name == "READY_SUPPLEMENTAL") {  // what was told in between is missing
    heard.clear();
    return app.state<Saves>().untold.clear();
  }
  for (const auto& [path, record] : routes::told_records(dispatch.name, dispatch.data))
    for (const Saves::Heard& one : heard)
      if (const auto save = one.save.lock(); save && one.path == path) save->told.push_back(record);
  look_back(app);
}

}
