#include "app/sending.h"

#include <deque>
#include <map>

#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "backend/link.h"
#include "discord/api/form.h"

namespace app {
namespace {

using routes::Call;

// Saves that are laid over what the service has by then. Those of one path go one after the other, since each has to
// see what the one before it did.
struct Rebasing {
  Call call;
  std::string key;
  Tries tries;
  int rounds = 0;
};
struct RebasingByPath {
  std::map<std::string, std::deque<Rebasing>> waiting;  // the first is on its way
};

void send_first_rebased(App&, const std::string& path);

void end_rebased(App& app, const std::string& path, ApiResult<json::Value>&& answer) {
  auto& waiting = app.state<RebasingByPath>().waiting;
  const std::string key = std::move(waiting[path].front().key);
  waiting[path].pop_front();
  waiting[path].empty() ? void(waiting.erase(path)) : send_first_rebased(app, path);
  request_done(app, {key, std::move(answer)});
}

void send_first_rebased(App& app, const std::string& path) {
  const Rebasing& first = app.state<RebasingByPath>().waiting[path].front();
  const auto told = [path](App& app, ApiResult<json::Value>&& newest) {
    // Where a server doesn't tell it, the change is laid over what its user saw.
    if (!newest && newest.error().status != 404) return end_rebased(app, path, std::move(newest));
    Rebasing& next = app.state<RebasingByPath>().waiting[path].front();
    Call call = next.call;
    call.body = std::make_shared<json::Value>(std::exchange(call.rebase, {})->body(newest ? *newest : json::Value()));
    ++next.rounds;
    const auto answered = [path](App& app, ApiResult<json::Value>&& answer) {
      constexpr int MOST_ROUNDS = 5;
      const bool was_outrun = answer && (*answer)["out_of_date"].truth();  // by another client, so nothing was changed
      const int rounds = app.state<RebasingByPath>().waiting[path].front().rounds;
      if (was_outrun && rounds < MOST_ROUNDS) return send_first_rebased(app, path);
      if (was_outrun) answer = std::unexpected(ApiError({"another client changed the settings at the same time"}, 409));
      end_rebased(app, path, std::move(answer));
    };
    send(app, call, answer_key(app, answered), next.tries);
  };
  send(app, {.method = discord::http::Method::Get, .path = first.call.rebase->path}, answer_key(app, told),
       first.tries);
}

}

void send(App& app, const Call& call, std::string key, Tries tries) {
  if (call.rebase) {
    auto& waiting = app.state<RebasingByPath>().waiting[call.rebase->path];
    waiting.emplace_back(call, std::move(key), tries);
    if (waiting.size() == 1) send_first_rebased(app, std::string(call.rebase->path));
    return;
  }
  if (const discord::http::Form* form = call.form.get()) {
    commands::FormFile file{form->file_name, form->file, form->content_type};
    return send_command(app.link(), commands::MultipartUpload{key, call.path, form->fields, std::move(file)});
  }
  commands::HttpRequest request = command_for(call, std::move(key));
  request.is_repeated = tries == Tries::UntilAnswered;
  send_command(app.link(), std::move(request));
}

commands::HttpRequest command_for(const Call& call, std::string key) {
  return {.key = std::move(key),
          .method = call.method,
          .path = call.path,
          .body = call.body ? std::optional(*call.body) : std::nullopt,
          .reason = call.reason,
          .context = call.context};
}

}
