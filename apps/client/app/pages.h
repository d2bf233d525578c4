#pragma once

#include "app/requests.h"
#include "base/loaded.h"

namespace app {

template <class T> using Loaded = base::Loaded<T, ApiError>;

// Loads the data of a page. Call it in every frame that shows the page: the first call sends the request, later ones
// return the answer, which is good until the next frame. The request is sent again when `version` changes, and after a
// failure when the page is opened again or the gateway returns; at most once a second if that never ends. If two places
// show one page, the first call in a frame decides. The old answer stays until the new one is there. It also stays
// while the service can't be reached, which is tried again every ten seconds or so. An answer that nobody has used for
// five minutes is dropped.
template <class T> Loaded<T> load(App&, const routes::Route<T>&, uint64_t version = 0);

// Loads an answer that goes into the store, or is turned into something else: `take` is called with each answer that
// counts, as (App&, T&&, AsOf) -> ApiResult<Kept>, and the page gets what it returns.
template <class T, class Take>
  requires std::invocable<const Take&, App&, T&&, AsOf>
auto load(App&, const routes::Route<T>&, Take take, uint64_t version = 0);

// To edit the loaded copy after a change succeeded; null: not there.
template <class T> T* find_loaded(App&, const routes::Route<T>&);
template <class Kept> Kept* find_kept(App&, const routes::Call&);              // what a `take` has returned
template <class T> std::vector<T*> all_loaded(App&, const routes::Route<T>&);  // of that path, whatever their queries

// Both concern every answer of the route's path, whatever its query: all pages of a list, all searches.
void reload(App&, const routes::Call&);  // the next load asks anew, and shows the old answer meanwhile
void forget(App&, const routes::Call&);  // the next load asks anew, with nothing to show meanwhile

bool was_refused(App&, const routes::Call&);  // then there is no need to load it ahead

void gateway_returned(App&);     // what has failed is tried again
uint64_t gateway_returns(App&);  // how often, for code that tries again by itself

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
