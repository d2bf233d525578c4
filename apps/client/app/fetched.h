#pragma once

#include <utility>

#include "app/requests.h"

// What a command brings, for the screen that shows it: like `load` it is asked for anew by Try Again, and after an
// error when a lost connection is back.
namespace app {

template <class T> struct Fetched {
  std::optional<ApiResult<T>> answer;  // none: on its way
  uint64_t errors_forgotten = 0;
  bool again = false;

  T* value() { return answer && *answer ? &**answer : nullptr; }
};

// In every frame that shows it; `ask` sends the command.
template <class T> Loaded<T> look_at(App& app, Fetched<T>& fetched, const Action& ask) {
  const uint64_t forgotten = load_errors_forgotten(app);
  const bool is_back = std::exchange(fetched.errors_forgotten, forgotten) != forgotten;
  const bool has_failed = fetched.answer && !*fetched.answer;
  if (has_failed && (std::exchange(fetched.again, false) || is_back)) {
    fetched.answer.reset();
    app.later(ask);
  }
  Loaded<T> loaded = base::loaded(fetched.answer);
  if (loaded.error) loaded.again = &fetched.again;
  return loaded;
}

}
