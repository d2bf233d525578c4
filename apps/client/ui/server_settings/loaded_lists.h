#pragma once

#include <algorithm>

#include "app/pages.h"

// Keeping a list of records with ids in step with what the server has just answered.
namespace ui::server_settings {

inline constexpr char EDITED_IS_DELETED[] = "Somebody has deleted what you were editing.";

// The item takes the place of the one with its id, or else comes last. Neither does anything while the list isn't
// loaded.
template <class List> void put_loaded(App& app, const routes::Route<List>& list,
                                      const typename List::value_type& item) {
  List* items = app::find_loaded(app, list);
  if (!items) return;
  const auto place = std::ranges::find(*items, item.id, &List::value_type::id);
  if (place == items->end())
    items->push_back(item);
  else
    *place = item;
}

template <class List> void remove_loaded(App& app, const routes::Route<List>& list, routes::Snowflake id) {
  if (List* items = app::find_loaded(app, list)) std::erase_if(*items, [&](const auto& item) { return item.id == id; });
}

}
