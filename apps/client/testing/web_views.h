#pragma once

#include <deque>

#include "web/view.h"

namespace testing {

// Replaces the helper process for web pages: records what the client asks of its pages, and lets a test send their
// messages.
class WebViews {
 public:
  struct Page {
    platform::WebSettings settings;  // also holds the page that was loaded last
    std::optional<platform::WebPlace> place{};
    std::vector<platform::WebEvent> events{};
    bool is_open = true;

    std::string capability() const;  // the secret that the page's script was given
    void post(std::string text) { events.push_back({platform::WebEvent::Message, settings.page.address, text}); }
  };

  explicit WebViews(app::App&);

  size_t opened() const { return pages_->size(); }
  Page& last() { return pages_->at(opened() - 1); }

 private:
  std::shared_ptr<std::deque<Page>> pages_ = std::make_shared<std::deque<Page>>();
};

}
