#include "app/requests.h"

#include <cassert>
#include <map>

#include "app/toasts.h"
#include "backend/events/requests.h"
#include "backend/link.h"
#include "base/text/characters.h"
#include "toolkit/context.h"

namespace app {
namespace {

using commands::HttpRequest;
using discord::http::Method;

// They end with the account, so a late answer finds nobody.
struct Awaited {
  std::map<std::string, std::function<void(App&, Answer)>, std::less<>> by_key;
};

struct KeyCounter {
  uint64_t next = 0;
  static constexpr auto lives = Lives::Program;
};

struct Page {
  const char* type = nullptr;
  ReadAnswer read = nullptr;
  std::optional<Result<std::shared_ptr<void>>> answer;
  bool again = false;
};

struct Pages {
  std::map<std::string, Page, std::less<>> by_key;
};

constexpr Method method_of(const Post&) {
  return Method::Post;
}
constexpr Method method_of(const Put&) {
  return Method::Put;
}
constexpr Method method_of(const Patch&) {
  return Method::Patch;
}
constexpr Method method_of(const Delete&) {
  return Method::Delete;
}

struct Sender {
  App& app;
  std::string key;

  void operator()(Get&& get) {
    send_command(app.link(), HttpRequest{std::move(key), Method::Get, std::move(get.path), {}});
  }

  void operator()(Upload&& upload) {
    send_command(app.link(), commands::MultipartUpload{std::move(key), std::move(upload.path), std::move(upload.fields),
                                                       std::move(upload.file)});
  }

  void operator()(auto&& change) {
    HttpRequest request{std::move(key), method_of(change), std::move(change.path), std::move(change.body)};
    if (std::string reason(text::trim(change.reason)); reason.empty())
      send_command(app.link(), std::move(request));
    else
      send_command(app.link(), commands::HttpRequestWithReason{std::move(request), std::move(reason)});
  }
};

}

void request(App& app, Request request, std::function<void(App&, Answer)> answered) {
  std::visit(Sender{app, answer_key(app, std::move(answered))}, std::move(request));
}

bool failed(App& app, const Answer& answer, const char* english) {
  if (answer) return false;
  const std::string& error = answer.error().text;
  toast_error(app, i18n::translate_format(english, {{"e", error}, {"error", error}}));
  return true;
}

std::string answer_key(App& app, std::function<void(App&, Answer)> answered) {
  std::string key = "request:" + std::to_string(++app.state<KeyCounter>().next);
  if (answered) app.state<Awaited>().by_key.emplace(key, std::move(answered));
  return key;
}

AnyLoaded load_any(App& app, std::string_view key, std::string path, const char* type, ReadAnswer read) {
  auto& pages = app.state<Pages>().by_key;
  auto found = pages.find(key);
  if (found == pages.end() || found->second.again) {
    found = pages.insert_or_assign(std::string(key), Page{type, read, {}}).first;
    send_command(app.link(), HttpRequest{std::string(key), Method::Get, std::move(path), {}});
  }
  Page& page = found->second;
  assert(page.type == type);
  if (!page.answer) return {};
  if (!*page.answer) return {.error = &page.answer->error(), .again = &page.again};
  return {.value = page.answer->value().get(), .again = &page.again};
}

void* find_any(App& app, std::string_view key, const char* type) {
  auto& pages = app.state<Pages>().by_key;
  const auto found = pages.find(key);
  if (found == pages.end() || !found->second.answer || !*found->second.answer) return nullptr;
  assert(found->second.type == type);
  return found->second.answer->value().get();
}

void forget(App& app, std::string_view key) {
  app.later([key = std::string(key)](App& app) { app.state<Pages>().by_key.erase(key); });
}

void request_done(App& app, events::RequestDone&& event) {
  auto& awaited = app.state<Awaited>().by_key;
  if (auto waiting = awaited.extract(event.key)) {
    waiting.mapped()(app, std::move(event.result));
    return;
  }
  auto& pages = app.state<Pages>().by_key;
  if (const auto page = pages.find(event.key); page != pages.end())
    page->second.answer = event.result ? page->second.read(*event.result) : std::unexpected(event.result.error());
}

}
