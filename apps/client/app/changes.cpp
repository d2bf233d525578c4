#include "app/changes.h"

#include <algorithm>
#include <ranges>
#include <vector>

#include "app/sending.h"
#include "base/json/value.h"
#include "store/date.h"

namespace app {
namespace {

using routes::Call;

struct Change {
  uint32_t number = 0;  // the store's
  std::string subject;  // the path, and the names of the body's fields
  Call call;
  Show show;  // empty: nothing shows, or a later change has taken its place
  Action take_back = {};
  bool is_taken = false;  // by the server, but the gateway hasn't reported it yet
};

// Each change shows on top of the earlier ones.
struct Changes {
  std::vector<Change> open;  // oldest first
};

std::string field_names(const json::Value& body) {
  std::string names;
  for (const auto& [key, value] : body.members()) names += " " + key + "(" + field_names(value) + ")";
  return names;
}

std::string subject_of(const Call& call) {
  return call.path + (call.body ? field_names(*call.body) : "");
}

// Takes that change and the later ones back, newest first, runs `replace`, and shows again what is left of them.
void replace_beneath(App& app, size_t first, const std::function<void()>& replace) {
  auto& open = app.state<Changes>().open;
  for (size_t i = open.size(); i-- > first;)
    if (open[i].take_back) open[i].take_back(app);
  replace();
  for (size_t i = first; i < open.size(); ++i)
    if (open[i].show) store::show_again(app.store(), open[i].number, [&] { open[i].take_back = open[i].show(app); });
}

// Whether a click is repeated while the first one is on its way.
bool is_asked_already(App& app, const Call& call) {
  const auto newest_first = app.state<Changes>().open | std::views::reverse;
  const auto last = std::ranges::find(newest_first, subject_of(call), &Change::subject);
  if (last == newest_first.end() || last->is_taken || last->call.method != call.method ||
      last->call.reason != call.reason || call.rebase)
    return false;
  const auto &body = call.body, &earlier = last->call.body;
  return body == earlier || (body && earlier && *body == *earlier);
}

void change_answered(App& app, uint32_t number, bool is_taken) {
  auto& open = app.state<Changes>().open;
  const auto change = std::ranges::find(open, number, &Change::number);
  if (!is_taken) return replace_beneath(app, size_t(change - open.begin()), [&] { open.erase(change); });
  change->is_taken = true;
  for (auto earlier = open.begin(); earlier != change; ++earlier)
    if (earlier->subject == change->subject) {
      earlier->show = {};
      earlier->take_back = {};
    }
}

}

void send_change(App& app, const Call& call, Show show, Answered answered) {
  const uint32_t number = store::begin_change(app.store());
  Change change{.number = number, .subject = subject_of(call), .call = call, .show = std::move(show)};
  if (change.show) change.take_back = change.show(app);
  app.state<Changes>().open.push_back(std::move(change));
  const auto settle = [answered, number](App& app, ApiResult<json::Value>&& answer, AsOf as_of) {
    change_answered(app, number, answer.has_value());
    answered(app, std::move(answer), as_of);
  };
  send(app, call, answer_key(app, {settle, std::move(answered.afterwards)}, call, number), Tries::UntilAnswered);
}

void change(App& app, const Call& call, const char* failure, const char* success) {
  if (!is_asked_already(app, call)) send_change(app, call, {}, toast_for(failure, success));
}

Answered told_to(Refused refused) {
  return [refused = std::move(refused)](App& app, const ApiResult<json::Value>& answer) {
    if (!answer) refused(app, answer.error());
  };
}

bool has_unanswered_changes(App& app) {
  return std::ranges::count(app.state<Changes>().open, false, &Change::is_taken) > 0;
}

void replace_beneath_changes(App& app, const std::function<void()>& replace) {
  replace_beneath(app, 0, replace);
}

void replace_account(App& app, const std::function<void()>& replace) {
  replace_beneath(app, 0, [&] {
    store::set_my_changes_aside(app.store(), true);
    replace();
    store::set_my_changes_aside(app.store(), false);
  });
}

void account_asked_for(App& app) {
  std::erase_if(app.state<Changes>().open, std::mem_fn(&Change::is_taken));
}

void change_ended(App& app, uint32_t number) {
  std::erase_if(app.state<Changes>().open, [&](const Change& change) { return change.number == number; });
}

}
