#pragma once

#include <algorithm>
#include <vector>

#include "app/pages.h"
#include "app/toasts.h"

// Keeping a list of records with ids in step with what the server has just answered.
namespace ui::server_settings {

inline constexpr char EDITED_IS_DELETED[] = "Somebody has deleted what you were editing.";

// The item takes the place of the one with its id, or else comes last.
template <class Item> void put_by_id(std::vector<Item>& items, const std::type_identity_t<Item>& item) {
  const auto place = std::ranges::find(items, item.id, &Item::id);
  if (place == items.end())
    items.push_back(item);
  else
    *place = item;
}

// Neither does anything while the list isn't loaded.
template <class List> void put_loaded(App& app, const routes::Route<List>& list,
                                      const typename List::value_type& item) {
  if (List* items = app::find_loaded(app, list)) put_by_id(*items, item);
}

template <class List> void remove_loaded(App& app, const routes::Route<List>& list, routes::Snowflake id) {
  if (List* items = app::find_loaded(app, list)) std::erase_if(*items, [&](const auto& item) { return item.id == id; });
}

// For an editor of one of them, in every frame: what somebody else has deleted can't be saved any more.
template <class List> void close_if_deleted(App& app, const List& items, std::optional<routes::Snowflake> edited,
                                            bool is_changed, void (*close)(App&)) {
  if (!edited || std::ranges::any_of(items, [&](const auto& item) { return item.id == edited; })) return;
  if (is_changed) app::toast(app, EDITED_IS_DELETED);
  close(app);
}

}
