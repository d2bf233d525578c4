#include "app/changes.h"

#include <algorithm>
#include <vector>

#include "app/sending.h"
#include "base/json/value.h"

namespace app {
namespace {

using routes::Call;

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
  send(app, call, answer_key(app, settle, call, number), Tries::UntilAnswered);
}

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

bool has_unanswered_changes(App& app) {
  return !app.state<Changes>().unanswered.empty();
}

}
