#pragma once

#include <deque>

#include "web/view.h"

namespace testing {

// In place of the helper process: notes what the client asks of its pages, and lets a test speak for them.
class WebViews {
 public:
  struct Page {
    platform::WebSettings settings;  // with the page that was loaded last
    std::optional<platform::WebPlace> place{};
    std::vector<platform::WebEvent> events{};
    bool is_open = true;

    std::string capability() const;  // as its script was given it
    void post(std::string text) { events.push_back({platform::WebEvent::Message, settings.page.address, text}); }
  };

  explicit WebViews(app::App&);

  size_t opened() const { return pages_->size(); }
  Page& last() { return pages_->at(opened() - 1); }

 private:
  std::shared_ptr<std::deque<Page>> pages_ = std::make_shared<std::deque<Page>>();
};

}
