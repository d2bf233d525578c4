#pragma once

#include "app/requests.h"
#include "base/loaded.h"

namespace app {

template <class T> using Loaded = base::Loaded<T, ApiError>;

// For pages, called in every frame that shows them: the first call asks, later ones find the answer. It asks anew when
// `version` differs from the last call's, and after a failure when the page is opened again or the gateway returns;
// once a second if that never ends. Where two places show one page, the first in a frame decides. Meanwhile what was
// there stays. So it does when nobody can be reached, which is tried again every few seconds. An answer that nobody has
// asked for in five minutes is dropped. What is returned is good until the next frame.
template <class T> Loaded<T> load(App&, const routes::Route<T>&, uint64_t version = 0);

// Loads an answer that goes to the store, or of which the page keeps something else: `take` makes that of each answer
// that counts, as (App&, T&&, AsOf) -> ApiResult<Kept>.
template <class T, class Take>
  requires std::invocable<const Take&, App&, T&&, AsOf>
auto load(App&, const routes::Route<T>&, Take take, uint64_t version = 0);

// To edit the loaded copy after a change succeeded; null: not there.
template <class T> T* find_loaded(App&, const routes::Route<T>&);
template <class Kept> Kept* find_kept(App&, const routes::Call&);              // what a `take` has made
template <class T> std::vector<T*> all_loaded(App&, const routes::Route<T>&);  // of that path, whatever their queries

// Both concern every answer of the route's path, whatever its query: all pages of a list, all searches.
void reload(App&, const routes::Call&);  // the next load asks anew, and shows the old answer meanwhile
void forget(App&, const routes::Call&);  // the next load asks anew, with nothing to show meanwhile

bool was_refused(App&, const routes::Call&);  // so whoever only loads ahead needn't ask again

void gateway_returned(App&);     // what has failed is tried again
uint64_t gateway_returns(App&);  // how often, for those who try again by themselves

// A loaded answer without its type, for the templates below.
struct AnyLoaded {
  void* value = nullptr;
  const ApiError* error = nullptr;
  bool* again = nullptr;
};
AnyLoaded load_any(App&, const routes::Call&, const char* type, uint64_t version,
                   const Callback<AnyAnswer&>& take = {});
std::vector<void*> find_any(App&, const routes::Call&, const char* type, bool whatever_query);

template <class T> Loaded<T> load(App& app, const routes::Route<T>& route, uint64_t version) {
  const AnyLoaded found = load_any(app, route, &base::type_key<T>, version);
  return {static_cast<T*>(found.value), found.error, found.again};
}

template <class T, class Take>
  requires std::invocable<const Take&, App&, T&&, AsOf>
auto load(App& app, const routes::Route<T>& route, Take take, uint64_t version) {
  using Kept = std::invoke_result_t<const Take&, App&, T&&, AsOf>::value_type;
  const auto take_any = [take = std::move(take)](App& app, AnyAnswer& answer, AsOf as_of) {
    if (!answer) return;
    if (auto kept = take(app, std::move(*static_cast<T*>(answer->get())), as_of))
      answer = std::make_shared<Kept>(std::move(*kept));
    else
      answer = std::unexpected(std::move(kept.error()));
  };
  const AnyLoaded found = load_any(app, route, &base::type_key<Kept>, version, take_any);
  return Loaded<Kept>{static_cast<Kept*>(found.value), found.error, found.again};
}

template <class Kept> Kept* find_kept(App& app, const routes::Call& route) {
  const auto found = find_any(app, route, &base::type_key<Kept>, false);
  return found.empty() ? nullptr : static_cast<Kept*>(found.front());
}

template <class T> T* find_loaded(App& app, const routes::Route<T>& route) {
  return find_kept<T>(app, route);
}

template <class T> std::vector<T*> all_loaded(App& app, const routes::Route<T>& route) {
  std::vector<T*> all;
  for (void* found : find_any(app, route, &base::type_key<T>, true)) all.push_back(static_cast<T*>(found));
  return all;
}

}
