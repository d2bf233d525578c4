#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/requests.h"
#include "ui/settings_frame/page.h"

namespace ui::settings_frame {

// Takes the space of all rows and calls `draw_row` for those in view. True: the end of the list is in view.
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
  std::optional<Snowflake> (*id)(const Item&);           // none: counted, but not shown
  bool (*matches)(std::string_view query, const Item&);  // the query is trimmed and in lower case
  float row_height;
  void (*draw_row)(App&, Ui&, const Item&);
  ListTexts texts;
};

// What PagedList does whatever its items are.
struct ListPaging {
  std::string search;
  std::optional<std::vector<size_t>> found;  // the rows, as places among the items; none: to be searched anew
  std::optional<Snowflake> last;             // the next page begins behind it
  std::optional<base::Error> error;
  bool has_page = false, is_loading = false, is_complete = false;

  void page_arrived(std::optional<Snowflake> last_id, bool is_full);
  // True: the next page is to be asked for.
  bool draw(Ui&, const ListTexts&, size_t count, float row_height, FunctionRef<bool(std::string_view, size_t)> matches,
            FunctionRef<void(Ui&, size_t)> draw_item);
};

// A search field above a list that the service hands out in pages; the next one is asked for when the end of the list
// comes into view. It belongs into a settings_frame::state.
template <class Item> class PagedList {
 public:
  explicit PagedList(const ListKind<Item>& kind) : kind_(kind) {}

  void draw(App& app, Ui& ui) {
    if (const uint64_t count = app::gateway_returns(app); std::exchange(gateway_returns_, count) != count)
      loaded_->paging.error.reset();
    const std::vector<Item>& items = loaded_->items;
    const auto matches = [&](std::string_view query, size_t i) {
      return kind_.id(items[i]) && kind_.matches(query, items[i]);
    };
    const auto draw_item = [&](Ui& ui, size_t i) { kind_.draw_row(app, ui, items[i]); };
    if (loaded_->paging.draw(ui, kind_.texts, items.size(), kind_.row_height, matches, draw_item)) load_page(app);
  }

  void remove(Snowflake id) {  // not while drawing
    std::erase_if(loaded_->items, [&](const Item& item) { return kind_.id(item) == id; });
    loaded_->paging.found.reset();
  }

  void forget() {  // not while drawing; it is loaded anew, and the search stays
    const auto old = std::exchange(loaded_, std::make_shared<Loaded>());
    loaded_->paging.search = old->paging.search;
  }

 private:
  struct Loaded {
    std::vector<Item> items;
    ListPaging paging;
  };

  void load_page(App& app) {
    const auto answered = [&kind = kind_, list = std::weak_ptr(loaded_)](App&, ApiResult<std::vector<Item>> page) {
      const auto loaded = list.lock();
      if (!loaded) return;
      loaded->paging.is_loading = false;
      if (!page) return void(loaded->paging.error = page.error());
      std::optional<Snowflake> last;
      for (Item& item : *page) {
        if (const auto id = kind.id(item)) last = id;
        loaded->items.push_back(std::move(item));
      }
      loaded->paging.page_arrived(last, page->size() >= kind.page_size);
    };
    app::request(app, kind_.page(target(app), loaded_->paging.last), answered);
  }

  const ListKind<Item>& kind_;
  uint64_t gateway_returns_ = 0;
  std::shared_ptr<Loaded> loaded_ = std::make_shared<Loaded>();  // shared, since an answer may outlive the window
};

}
