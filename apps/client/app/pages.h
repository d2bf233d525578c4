#pragma once

#include "app/requests.h"
#include "base/loaded.h"

namespace app {

template <class T> using Loaded = base::Loaded<T, ApiError>;

// For pages, called in every frame that shows them: the first call asks, later ones find the answer. It asks anew when
// `version` differs from the last call's, and after a failure when the page is opened again or the gateway returns.
// Meanwhile what was there stays, and so it does when nobody can be reached. An answer that nobody has asked for in
// five minutes is dropped. What is returned is good until the next frame.
template <class T> Loaded<T> load(App&, const routes::Route<T>&, uint64_t version = 0);

// To edit the loaded copy after a change succeeded; null: not there.
template <class T> T* find_loaded(App&, const routes::Route<T>&);
template <class T> std::vector<T*> all_loaded(App&, const routes::Route<T>&);  // of that path, whatever their queries

// Both concern every answer of the route's path, whatever its query: all pages of a list, all searches.
void reload(App&, const routes::Call&);  // the next load asks anew, and shows the old answer meanwhile
void forget(App&, const routes::Call&);  // the same with nothing to show meanwhile; acts at the end of this pass

void gateway_returned(App&);     // what has failed is tried again
uint64_t gateway_returns(App&);  // how often, for those who try again by themselves

// The same without types, for the templates below.
struct AnyLoaded {
  void* value = nullptr;
  const ApiError* error = nullptr;
  bool* again = nullptr;
};
AnyLoaded load_any(App&, const routes::Call&, const char* type, uint64_t version);
std::vector<void*> find_any(App&, const routes::Call&, const char* type, bool whatever_query);

template <class T> Loaded<T> load(App& app, const routes::Route<T>& route, uint64_t version) {
  const AnyLoaded found = load_any(app, route, &base::type_key<T>, version);
  return {static_cast<T*>(found.value), found.error, found.again};
}

template <class T> T* find_loaded(App& app, const routes::Route<T>& route) {
  const auto found = find_any(app, route, &base::type_key<T>, false);
  return found.empty() ? nullptr : static_cast<T*>(found.front());
}

template <class T> std::vector<T*> all_loaded(App& app, const routes::Route<T>& route) {
  std::vector<T*> all;
  for (void* found : find_any(app, route, &base::type_key<T>, true)) all.push_back(static_cast<T*>(found));
  return all;
}

}
