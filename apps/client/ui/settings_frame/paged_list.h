#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/pages.h"
#include "base/text/search_text.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/load_placeholder.h"

namespace ui::settings_frame {

// Takes up the space of all rows, and calls `draw_row` for the visible ones. True: the end of the list is in view.
bool visible_rows(Ui&, size_t count, float row_height, FunctionRef<void(Ui&, size_t row)> draw_row);

struct ListTexts {
  const char* search_hint;
  const char* count;  // "BANS — {n}"
  const char *empty_title, *empty_text;
  const char* no_match;
};

template <class Item> struct ListKind {
  routes::Route<std::vector<Item>> (*page)(Snowflake target, std::optional<Snowflake> after);
  size_t page_size;
  std::optional<Snowflake> (*id)(const Item&);  // none: counted, but not shown
  bool (*matches)(const text::SearchText&, const Item&);
  float row_height;
  void (*draw_row)(App&, Ui&, const Item&);
  ListTexts texts;
};

// The part of PagedList that doesn't depend on the type of its items.
class ListPaging {
 protected:
  // True: the end of the list is in view, so one more page is wanted.
  bool draw(Ui&, const ListTexts&, size_t count, bool is_complete, float row_height,
            FunctionRef<bool(const text::SearchText&, size_t)> matches, FunctionRef<void(Ui&, size_t)> draw_item);

  size_t pages_ = 1;  // how many to load

 private:
  std::string search_;
};

// A search field above a list that the service sends in pages. The next page is requested when the end of the list
// comes into view. Keep it in a settings_frame::state.
template <class Item> class PagedList : ListPaging {
 public:
  explicit PagedList(const ListKind<Item>& kind) : kind_(kind) {}

  void draw(App& app, Ui& ui) {
    std::vector<const Item*> items;
    std::optional<Snowflake> last;
    app::Loaded<std::vector<Item>> page;
    bool is_complete = false;
    for (size_t i = 0; i < pages_ && !is_complete; ++i) {
      page = settings_frame::load(app, kind_.page(target(app), last));
      if (!page) break;
      const auto before = last;
      for (const Item& item : *page) {
        const auto id = kind_.id(item);
        if (id) last = id;
        items.push_back(&item);
      }
      is_complete = page->size() < kind_.page_size || last == before;
    }
    const auto matches = [&](const text::SearchText& query, size_t i) {
      return kind_.id(*items[i]) && kind_.matches(query, *items[i]);
    };
    const auto draw_item = [&](Ui& ui, size_t i) { kind_.draw_row(app, ui, *items[i]); };
    if (!ListPaging::draw(ui, kind_.texts, items.size(), is_complete, kind_.row_height, matches, draw_item)) return;
    if (not_loaded(ui, page)) return;
    ++pages_;
    ui.ctx().request_redraw();
  }

  void forget(App& app) {  // the list is loaded anew; the search text stays
    app::forget(app, kind_.page(target(app), {}));
    pages_ = 1;
  }

 private:
  const ListKind<Item>& kind_;
};

}
