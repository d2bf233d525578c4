#include "app/pages.h"

#include <map>

#include "base/json/value.h"
#include "toolkit/context.h"

namespace app {
namespace {

using routes::Call;

struct PageKey {
  std::string path, body;  // some searches are a POST
  const char* type = nullptr;
  auto operator<=>(const PageKey&) const = default;
};

struct Page {
  std::optional<AnyAnswer> answer;
  bool has_failed = false;  // the latest request: an older answer may still be there
  uint64_t request = 0;     // the number of the latest; answers to older ones are dropped
  uint64_t version = 0;
  bool again = true;
  uint64_t used_in_pass = 0;
  double used_at = 0;  // seconds of the toolkit's clock

  bool has_error() const { return answer && !*answer; }
};

struct Pages {
  uint64_t requests = 0;
  uint64_t gateway_returns = 0;
  std::map<PageKey, Page> by_key;
};

PageKey key_of(const Call& call, const char* type) {
  return {call.path, call.body ? to_text(*call.body) : "", type};
}

bool is_same_but_for_query(std::string_view path, std::string_view other) {
  return path.substr(0, path.find('?')) == other.substr(0, other.find('?'));
}

bool is_on_screen(App& app, const Page& page) {
  return app.ctx().frame_nr() <= page.used_in_pass + 1;
}

void drop_unused_pages(App& app) {
  constexpr double KEPT_FOR = 5 * 60;
  const double now = app.ctx().input().time;
  std::erase_if(app.state<Pages>().by_key, [&](const auto& entry) {
    return now - entry.second.used_at > KEPT_FOR && !is_on_screen(app, entry.second);
  });
}

void ask(App& app, const Call& call, const PageKey& key, Page& page) {
  if (page.has_error()) page.answer.reset();
  page.again = page.has_failed = false;
  page.request = ++app.state<Pages>().requests;
  request_any(app, call, [key, request = page.request](App& app, AnyAnswer& answer) {
    auto& pages = app.state<Pages>().by_key;
    const auto page = pages.find(key);
    if (page == pages.end() || page->second.request != request) return;
    page->second.has_failed = !answer;
    const bool keeps_old = !answer && answer.error().leaves_open() && page->second.answer;
    if (!keeps_old) page->second.answer = std::move(answer);
  });
}

}

AnyLoaded load_any(App& app, const Call& call, const char* type, uint64_t version) {
  auto& pages = app.state<Pages>().by_key;
  const PageKey key = key_of(call, type);
  if (!pages.contains(key)) drop_unused_pages(app);
  Page& page = pages[key];
  const bool is_reopened_after_failure = page.has_failed && !is_on_screen(app, page);
  if (page.again || page.version != version || is_reopened_after_failure) ask(app, call, key, page);
  page.version = version;
  page.used_in_pass = app.ctx().frame_nr();
  page.used_at = app.ctx().input().time;
  if (!page.answer) return {};
  if (page.has_error()) return {.error = &page.answer->error(), .again = &page.again};
  return {.value = page.answer->value().get(), .again = &page.again};
}

std::vector<void*> find_any(App& app, const Call& call, const char* type, bool whatever_query) {
  const PageKey wanted = key_of(call, type);
  std::vector<void*> found;
  for (auto& [key, page] : app.state<Pages>().by_key) {
    const bool is_it = whatever_query ? key.type == type && is_same_but_for_query(key.path, call.path) : key == wanted;
    if (!is_it || !page.answer || !*page.answer) continue;
    page.used_at = app.ctx().input().time;
    found.push_back((*page.answer)->get());
  }
  return found;
}

void reload(App& app, const Call& call) {
  for (auto& [key, page] : app.state<Pages>().by_key) {
    if (!is_same_but_for_query(key.path, call.path)) continue;
    page.again = true;
    if (is_on_screen(app, page)) app.ctx().request_redraw();
  }
}

void forget(App& app, const Call& call) {
  app.later([path = call.path](App& app) {
    std::erase_if(app.state<Pages>().by_key,
                  [&](const auto& entry) { return is_same_but_for_query(entry.first.path, path); });
  });
}

void gateway_returned(App& app) {
  for (auto& [key, page] : app.state<Pages>().by_key) page.again |= page.has_failed;
  ++app.state<Pages>().gateway_returns;
}

uint64_t gateway_returns(App& app) {
  return app.state<Pages>().gateway_returns;
}

}
