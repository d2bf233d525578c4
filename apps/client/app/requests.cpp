#include "app/requests.h"

#include <algorithm>
#include <deque>
#include <map>
#include <vector>

#include "app/demo_notice.h"
#include "app/toasts.h"
#include "app/unanswered_changes.h"
#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "backend/link.h"
#include "discord/api/form.h"
#include "discord/routes/gone.h"
#include "toolkit/context.h"

namespace app {
namespace {

using discord::http::Method;
using routes::Call;

// Gives every request, change and load a number of its own.
struct Counter {
  uint64_t last = 0;
  static constexpr auto lives = Lives::Program;
};

uint64_t next_number(App& app) {
  return ++app.state<Counter>().last;
}

struct Question {
  Answered answered;
  AsOf asked;
  std::optional<Call> call;        // none: a command that isn't a route
  std::optional<uint32_t> change;  // the store's number for it
};

// They end with the account, so a late answer finds nobody.
struct Awaited {
  std::map<std::string, Question> by_key;
};

std::string await(App& app, Answered answered, std::optional<Call> call = {}, std::optional<uint32_t> change = {}) {
  std::string key = "request:" + std::to_string(next_number(app));
  app.state<Awaited>().by_key.emplace(key,
                                      Question{std::move(answered), AsOf::asked(app.store()), std::move(call), change});
  return key;
}

// It says how something shall be, so it may be repeated, and its answer stands until the gateway has caught up. What is
// created isn't told of before it exists.
bool is_change(const Call& call) {
  return call.method != Method::Get && call.method != Method::Post;
}

std::string await_answer(App& app, const Call& call, Answered answered) {
  return await(app, std::move(answered), call,
               is_change(call) ? std::optional(store::begin_change(app.store())) : std::nullopt);
}

enum class Tries : uint8_t { One, UntilAnswered };

void send(App&, const Call&, std::string key, Tries = Tries::One);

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

// Changes that are shown early.

struct Change {
  uint32_t number = 0;       // the store's
  std::string subject;       // the path, and the names of the body's fields
  std::vector<Action> undo;  // its own, then those of earlier changes that were refused while this one hid them
};

struct Changes {
  std::vector<Change> unanswered;  // oldest first
};

std::string field_names(const json::Value& body) {
  std::string names;
  for (const auto& [key, value] : body.members()) names += " " + key + "(" + field_names(value) + ")";
  return names;
}

void settle_change(App& app, uint32_t number, bool is_taken) {
  auto& changes = app.state<Changes>().unanswered;
  const auto found = std::ranges::find(changes, number, &Change::number);
  const Change settled = std::move(*found);
  changes.erase(found);
  for (Change& other : changes) {
    if (other.subject != settled.subject) continue;
    if (is_taken && other.number < number) other.undo.clear();
    if (!is_taken && other.number > number) {
      other.undo.insert(other.undo.end(), settled.undo.begin(), settled.undo.end());
      return;
    }
  }
  if (!is_taken)
    for (const Action& undo : settled.undo) undo(app);
}

// What the server has taken stands until the gateway tells of it, too.
void end_change(App& app, uint32_t change, bool is_taken) {
  constexpr std::chrono::seconds LONGEST{20};
  const auto end = [=](App& app) { store::end_change(app.store(), change); };
  if (!is_taken || !store::has_written(app.store(), change)) return end(app);
  send_command(app.link(), commands::CatchUp{answer_key(app, [=](App& app, auto&&) { end(app); }), LONGEST});
}

// Each may be null.
Answered toast_for(const char* failure, const char* success) {
  return [=](App& app, const ApiResult<json::Value>& answer) {
    if (!answer && failure) toast_failure(app, failure, answer.error());
    if (answer && success) toast(app, success);
  };
}

// Has `apply` and `undo` done when it is time, and `answered` hear of either end.
void send_change(App& app, const Call& call, const Callback<>& apply, Callback<> undo, Answered answered) {
  const uint32_t number = store::begin_change(app.store());
  if (apply) apply(app, AsOf::mine());
  std::string subject = call.path + (call.body ? field_names(*call.body) : "");
  const auto take_back = [undo = std::move(undo), number](App& app) {
    if (undo) undo(app, AsOf::taken_back(number));
  };
  app.state<Changes>().unanswered.push_back({number, std::move(subject), {take_back}});
  const auto settle = [=](App& app, ApiResult<json::Value>&& answer, AsOf as_of) {
    settle_change(app, number, answer.has_value());
    answered(app, std::move(answer), as_of);
  };
  send(app, call, await(app, settle, call, number), Tries::UntilAnswered);
}

// Pages that load.

struct PageKey {
  std::string path, body;  // some searches are a POST
  const char* type = nullptr;
  auto operator<=>(const PageKey&) const = default;
};

struct Page {
  std::optional<AnyAnswer> answer;
  bool has_failed = false;  // the latest request: an older answer may still be there
  uint64_t request = 0;     // the number of the latest; answers to older ones are dropped
  uint64_t version = 0;
  bool again = true;
  uint64_t used_in_pass = 0;
  double used_at = 0;  // seconds of the toolkit's clock

  bool has_error() const { return answer && !*answer; }
};

struct Pages {
  uint64_t gateway_returns = 0;
  std::map<PageKey, Page> by_key;
};

PageKey key_of(const Call& call, const char* type) {
  return {call.path, call.body ? to_text(*call.body) : "", type};
}

bool is_same_but_for_query(std::string_view path, std::string_view other) {
  return path.substr(0, path.find('?')) == other.substr(0, other.find('?'));
}

bool is_on_screen(App& app, const Page& page) {
  return app.ctx().frame_nr() <= page.used_in_pass + 1;
}

void drop_unused_pages(App& app) {
  constexpr double KEPT_FOR = 5 * 60;
  const double now = app.ctx().input().time;
  std::erase_if(app.state<Pages>().by_key, [&](const auto& entry) {
    return now - entry.second.used_at > KEPT_FOR && !is_on_screen(app, entry.second);
  });
}

void ask(App& app, const Call& call, const PageKey& key, Page& page) {
  if (page.has_error()) page.answer.reset();
  page.again = page.has_failed = false;
  page.request = next_number(app);
  request_any(app, call, [key, request = page.request](App& app, AnyAnswer& answer) {
    auto& pages = app.state<Pages>().by_key;
    const auto page = pages.find(key);
    if (page == pages.end() || page->second.request != request) return;
    page->second.has_failed = !answer;
    const bool keeps_old = !answer && answer.error().leaves_open() && page->second.answer;
    if (!keeps_old) page->second.answer = std::move(answer);
  });
}

}

commands::HttpRequest command_for(const Call& call, std::string key) {
  return {.key = std::move(key),
          .method = call.method,
          .path = call.path,
          .body = call.body ? std::optional(*call.body) : std::nullopt,
          .reason = call.reason,
          .context = call.context};
}

void request_any(App& app, const Call& call, Callback<AnyAnswer&> answered) {
  auto read = [read = call.read_answer, answered = std::move(answered)](App& app, ApiResult<json::Value>&& body,
                                                                        AsOf as_of) {
    AnyAnswer answer;
    if (!body)
      answer = std::unexpected(std::move(body.error()));
    else if (read)
      answer = read(*body);
    answered(app, answer, as_of);
  };
  send(app, call, await_answer(app, call, std::move(read)), is_change(call) ? Tries::UntilAnswered : Tries::One);
}

void request(App& app, const Call& call, const char* failure, const char* success) {
  if (!is_change(call)) return send(app, call, answer_key(app, toast_for(failure, success)));
  send_change(app, call, {}, {}, toast_for(failure, success));
}

void toast_failure(App& app, const char* failure, const base::Error& error) {
  if (tell_demo_notice(app, error)) return;
  toast_error(app, i18n::translate_format(failure, {{"e", error.text}, {"error", error.text}}));
}

void change(App& app, const Call& call, const Callback<>& apply, Callback<> undo, const char* failure,
            const char* success) {
  send_change(app, call, apply, std::move(undo), toast_for(failure, success));
}

void change(App& app, const Call& call, const Callback<>& apply, Callback<> undo, Refused refused) {
  send_change(app, call, apply, std::move(undo), [refused](App& app, const ApiResult<json::Value>& answer) {
    if (!answer) refused(app, answer.error());
  });
}

AnyLoaded load_any(App& app, const Call& call, const char* type, uint64_t version) {
  auto& pages = app.state<Pages>().by_key;
  const PageKey key = key_of(call, type);
  if (!pages.contains(key)) drop_unused_pages(app);
  Page& page = pages[key];
  const bool is_reopened_after_failure = page.has_failed && !is_on_screen(app, page);
  if (page.again || page.version != version || is_reopened_after_failure) ask(app, call, key, page);
  page.version = version;
  page.used_in_pass = app.ctx().frame_nr();
  page.used_at = app.ctx().input().time;
  if (!page.answer) return {};
  if (page.has_error()) return {.error = &page.answer->error(), .again = &page.again};
  return {.value = page.answer->value().get(), .again = &page.again};
}

std::vector<void*> find_any(App& app, const Call& call, const char* type, bool whatever_query) {
  const PageKey wanted = key_of(call, type);
  std::vector<void*> found;
  for (auto& [key, page] : app.state<Pages>().by_key) {
    const bool is_it = whatever_query ? key.type == type && is_same_but_for_query(key.path, call.path) : key == wanted;
    if (!is_it || !page.answer || !*page.answer) continue;
    page.used_at = app.ctx().input().time;
    found.push_back((*page.answer)->get());
  }
  return found;
}

void reload(App& app, const Call& call) {
  for (auto& [key, page] : app.state<Pages>().by_key) {
    if (!is_same_but_for_query(key.path, call.path)) continue;
    page.again = true;
    if (is_on_screen(app, page)) app.ctx().request_redraw();
  }
}

void forget(App& app, const Call& call) {
  app.later([path = call.path](App& app) {
    std::erase_if(app.state<Pages>().by_key,
                  [&](const auto& entry) { return is_same_but_for_query(entry.first.path, path); });
  });
}

void gateway_returned(App& app) {
  for (auto& [key, page] : app.state<Pages>().by_key) page.again |= page.has_failed;
  ++app.state<Pages>().gateway_returns;
}

uint64_t gateway_returns(App& app) {
  return app.state<Pages>().gateway_returns;
}

std::string answer_key(App& app, Answered answered) {
  return await(app, std::move(answered));
}

bool has_unanswered_changes(App& app) {
  return !app.state<Changes>().unanswered.empty();
}

void request_done(App& app, events::RequestDone&& event) {
  const auto question = app.state<Awaited>().by_key.extract(event.key);
  if (!question) return;
  const auto& [answered, asked, call, change] = question.mapped();
  if (!event.result && call && routes::is_gone_already(*call, event.result.error())) event.result = json::Value();
  const bool is_taken = event.result.has_value();
  answered(app, std::move(event.result), change ? AsOf::taken(app.store(), *change) : asked);
  if (change) end_change(app, *change, is_taken);
}

}
