/*
 * Replaces real web views by records: opening one through web::Host adds a Page to a shared list,
 * and its NotingView writes there what it is asked and hands over the events that a test has put
 * in.
 */
#include "testing/web_views.h"

#include <utility>

namespace testing {
namespace {

struct NotingView : platform::WebView {
  explicit NotingView(std::shared_ptr<WebViews::Page> page) : page(std::move(page)) {}
  ~NotingView() override { page->is_open = false; }

  void place(const std::optional<platform::WebPlace>& place) override { page->place = place; }
  void load(const platform::WebPage& next) override { page->settings.page = next; }
  void release_keyboard() override {}
  std::vector<platform::WebEvent> take_events() override { return std::exchange(page->events, {}); }

  std::shared_ptr<WebViews::Page> page;
};

}

std::string WebViews::Page::capability() const {
  // Takes the last match, up to the next quote: "capability":"k7" gives k7.
  constexpr std::string_view KEY = R"("capability":")";
  const size_t start = settings.script.rfind(KEY) + KEY.size();
  return settings.script.substr(start, settings.script.find('"', start) - start);
}

WebViews::WebViews(app::App& app) {
  app.state<web::Host>().open = [pages = pages_](const platform::WebSettings& settings, auto) {
    // This pointer shares ownership of the whole list, so a view can outlive WebViews; a deque
    // keeps its elements in place when more are added at the end.
    return std::make_unique<NotingView>(std::shared_ptr<Page>(pages, &pages->emplace_back(Page{settings})));
  };
}

}
