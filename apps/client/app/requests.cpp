#include "app/requests.h"

#include <map>

#include "app/account/login_state.h"
#include "app/changes.h"
#include "app/demo_notice.h"
#include "app/lost_places.h"
#include "app/sending.h"
#include "app/toasts.h"
#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "backend/link.h"
#include "base/log.h"
#include "text/format/service_labels.h"

namespace app {
namespace {

using discord::http::Method;
using routes::Call;

// Gives every request a number of its own.
struct Counter {
  uint64_t last = 0;
  static constexpr auto lives = Lives::Program;
};

struct Question {
  Answered answered;
  AsOf asked;
  std::optional<Call> call;        // none: a command that isn't a route
  std::optional<uint32_t> change;  // the store's number for it
};

struct Awaited {
  std::map<std::string, Question> by_key;
};

// What is left of the questions once their account isn't in use any more.
struct LeftQuestion {
  discord::model::AccountId asked;
  Afterwards afterwards;
};
struct LeftQuestions {
  std::map<std::string, LeftQuestion> by_key;
  static constexpr auto lives = Lives::Program;
};

// A change says how something should be, so it can be repeated, and its answer stands until the gateway has caught up.
// A POST makes something new, which the gateway can't have reported before.
bool is_change(const Call& call) {
  return call.method != Method::Get && call.method != Method::Post;
}

std::string await_answer(App& app, const Call& call, Answered answered) {
  return answer_key(app, std::move(answered), call,
                    is_change(call) ? std::optional(store::begin_change(app.store())) : std::nullopt);
}

Afterwards afterwards_of(const Question& question) {
  if (question.answered.afterwards || !question.change) return question.answered.afterwards;
  return toast_for(CHANGE_FAILURE, nullptr).afterwards;
}

void answer_left(App& app, const events::RequestDone& event) {
  const auto left = app.state<LeftQuestions>().by_key.extract(event.key);
  if (left) left.mapped().afterwards(app, left.mapped().asked, event.result ? nullptr : &event.result.error());
}

// A change that the server has accepted stands until the gateway has reported it, too.
void end_change(App& app, uint32_t change, bool is_taken) {
  constexpr std::chrono::seconds LONGEST{20};
  const auto end = [=](App& app) {
    store::end_change(app.store(), change);
    change_ended(app, change);
  };
  if (!is_taken || !store::has_written(app.store(), change)) return end(app);
  send_command(app.link(), commands::CatchUp{answer_key(app, [=](App& app, auto&&) { end(app); }), LONGEST});
}

}

void request_any(App& app, const Call& call, Callback<AnyAnswer&> answered) {
  const auto read = [read = call.read_answer, answered](App& app, ApiResult<json::Value>&& body, AsOf as_of) {
    AnyAnswer answer;
    if (!body)
      answer = std::unexpected(std::move(body.error()));
    else if (read)
      answer = read(*body);
    answered(app, answer, as_of);
  };
  send(app, call, await_answer(app, call, {read, std::move(answered.afterwards)}),
       is_change(call) ? Tries::UntilAnswered : Tries::One);
}

void request(App& app, const Call& call, const char* failure, const char* success) {
  if (is_change(call)) return change(app, call, failure, success);
  send(app, call, answer_key(app, toast_for(failure, success)));
}

void toast_failure(App& app, const char* failure, const base::Error& error) {
  if (tell_demo_notice(app, error)) return;
  log::warn("talverno::app", "request: {}", error.text);
  const std::string cause = format::cause(error.text);
  toast_error(app, i18n::translate_format(failure, {{"e", cause}, {"error", cause}}));
}

Answered toast_for(const char* failure, const char* success) {
  return for_any_account([=](App& app, const ApiError* refusal) {
    if (refusal && failure) toast_failure(app, failure, *refusal);
    if (!refusal && success) toast(app, success);
  });
}

Answered for_any_account(std::function<void(App&, const ApiError* refusal)> tell) {
  return {[=](App& app, const ApiResult<json::Value>& answer) { tell(app, answer ? nullptr : &answer.error()); },
          [=](App& app, const AccountId&, const ApiError* refusal) { tell(app, refusal); }};
}

std::string answer_key(App& app, Answered answered, std::optional<Call> call, std::optional<uint32_t> change) {
  std::string key = "request:" + std::to_string(++app.state<Counter>().last);
  if (call) note_place_left(app, *call);
  app.state<Awaited>().by_key.emplace(key,
                                      Question{std::move(answered), AsOf::asked(app.store()), std::move(call), change});
  return key;
}

void request_done(App& app, events::RequestDone&& event) {
  const auto question = app.state<Awaited>().by_key.extract(event.key);
  if (!question) return answer_left(app, event);
  const auto& [answered, asked, call, change] = question.mapped();
  const bool is_taken = event.result.has_value();
  if (call && !is_taken) take_back_place_left(app, *call);
  answered(app, std::move(event.result), change ? AsOf::taken(app.store(), *change) : asked);
  if (change) end_change(app, *change, is_taken);
}

void leave_questions(App& app) {
  const AccountId account = account_in_use(app);
  for (const auto& [key, question] : app.state<Awaited>().by_key)
    if (auto afterwards = afterwards_of(question))
      app.state<LeftQuestions>().by_key.emplace(key, LeftQuestion{account, std::move(afterwards)});
}

void forget_questions(App& app, const AccountId& account) {
  std::erase_if(app.state<LeftQuestions>().by_key, [&](const auto& entry) { return entry.second.asked == account; });
}

}
