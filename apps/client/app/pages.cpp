#include "app/pages.h"

#include <map>

#include "app/changes.h"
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
  bool is_asked = false;    // it is on its way
  bool was_outrun = false;  // its answer didn't count
  double paid_until = 0;    // seconds of the toolkit's clock, as `used_at`: each request adds one
  uint64_t version = 0;
  bool again = true;
  bool is_forgotten = false;  // the old answer must not show any more
  std::optional<uint64_t> used_in_pass;
  double used_at = 0;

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
  return page.used_in_pass && app.ctx().frame_nr() <= *page.used_in_pass + 1;
}

// The pages of that path, whatever their queries. Those on the screen are drawn anew.
std::vector<Page*> pages_of(App& app, const Call& call) {
  std::vector<Page*> found;
  for (auto& [key, page] : app.state<Pages>().by_key) {
    if (!is_same_but_for_query(key.path, call.path)) continue;
    if (is_on_screen(app, page)) app.ctx().request_redraw();
    found.push_back(&page);
  }
  return found;
}

void drop_unused_pages(App& app) {
  constexpr double KEPT_FOR = 5 * 60;
  const double now = app.ctx().input().time;
  std::erase_if(app.state<Pages>().by_key, [&](const auto& entry) {
    return now - entry.second.used_at > KEPT_FOR && !is_on_screen(app, entry.second);
  });
}

void take_answer(App& app, Page& page, AnyAnswer& answer, const Callback<AnyAnswer&>& take, AsOf as_of) {
  page.is_asked = false;
  // Something has changed since it was asked for. Where that never ends, every second answer counts.
  page.was_outrun = page.again && page.answer && !page.was_outrun;
  if (page.was_outrun) return;
  if (take) take(app, answer, as_of);
  page.has_failed = !answer;
  const bool keeps_old = !answer && answer.error().is_temporary() && page.answer;
  if (!keeps_old) page.answer = std::move(answer);
}

// A few requests may follow each other at once. Where something changes all the time, as in a raid or under a message
// that everybody reacts to, the service is asked once a second.
bool rests(App& app, const Page& page) {
  constexpr double AT_ONCE = 4;
  const double rest = page.paid_until - AT_ONCE - app.ctx().input().time;
  if (rest > 0) app.ctx().request_redraw_after(rest);
  return rest > 0;
}

void ask(App& app, const Call& call, const PageKey& key, Page& page, const Callback<AnyAnswer&>& take) {
  if (page.has_error() || page.is_forgotten) page.answer.reset();
  page.again = page.has_failed = page.is_forgotten = false;
  page.is_asked = true;
  page.paid_until = std::max(page.paid_until, app.ctx().input().time) + 1;
  page.request = ++app.state<Pages>().requests;
  request_any(app, call, [key, take, request = page.request](App& app, AnyAnswer& answer, AsOf as_of) {
    auto& pages = app.state<Pages>().by_key;
    const auto page = pages.find(key);
    if (page == pages.end() || page->second.request != request) return;
    replace_beneath_changes(app, [&] { take_answer(app, page->second, answer, take, as_of); });
  });
}

}

AnyLoaded load_any(App& app, const Call& call, const char* type, uint64_t version, const Callback<AnyAnswer&>& take) {
  auto& pages = app.state<Pages>().by_key;
  const PageKey key = key_of(call, type);
  if (!pages.contains(key)) drop_unused_pages(app);
  Page& page = pages[key];
  if (page.again && page.has_failed)  // so "Try Again" means the whole list
    for (Page* other : pages_of(app, call)) other->again |= other->has_failed;
  if (page.used_in_pass != app.ctx().frame_nr()) {  // the first caller in a pass decides for all
    constexpr double PAUSE = 10;                    // an old answer shows no "Try Again", so it is renewed by itself
    const bool is_due = !page.has_error() && app.ctx().input().time > page.paid_until + PAUSE;
    const bool is_tried_again = page.has_failed && (is_due || !is_on_screen(app, page));
    page.again |= std::exchange(page.version, version) != version || is_tried_again;
    if (page.again && !page.is_asked && !rests(app, page)) ask(app, call, key, page, take);
  }
  page.used_in_pass = app.ctx().frame_nr();
  page.used_at = app.ctx().input().time;
  if (!page.answer || page.is_forgotten) return {};
  if (page.has_error()) return {.error = &page.answer->error(), .again = &page.again};
  return {.value = page.answer->value().get(), .again = &page.again};
}

std::vector<void*> find_any(App& app, const Call& call, const char* type, bool whatever_query) {
  const PageKey wanted = key_of(call, type);
  std::vector<void*> found;
  for (auto& [key, page] : app.state<Pages>().by_key) {
    const bool is_it = whatever_query ? key.type == type && is_same_but_for_query(key.path, call.path) : key == wanted;
    if (!is_it || page.is_forgotten || !page.answer || !*page.answer) continue;
    page.used_at = app.ctx().input().time;
    found.push_back((*page.answer)->get());
  }
  return found;
}

void reload(App& app, const Call& call) {
  for (Page* page : pages_of(app, call)) page->again = true;
}

void forget(App& app, const Call& call) {
  for (Page* page : pages_of(app, call)) {
    page->again = page->is_forgotten = true;
    page->is_asked = false;  // an answer that is on its way doesn't count any more
  }
}

bool was_refused(App& app, const Call& call) {
  return std::ranges::any_of(
      pages_of(app, call), [](const Page* page) { return page->has_error() && !page->answer->error().is_temporary(); });
}

void gateway_returned(App& app) {
  for (auto& [key, page] : app.state<Pages>().by_key) page.again |= page.has_failed;
  ++app.state<Pages>().gateway_returns;
}

uint64_t gateway_returns(App& app) {
  return app.state<Pages>().gateway_returns;
}

}
