#include <cassert>
#include <map>

#include "app/requests.h"
#include "app/toasts.h"
#include "backend/events/requests.h"
#include "backend/link.h"
#include "base/text/characters.h"
#include "toolkit/context.h"

namespace app {
namespace {

using commands::HttpRequest;
using discord::http::Method;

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
  std::visit(Sender{app, answer_key(app, answered ? std::move(answered) : [](App&, Answer) {})}, std::move(request));
}

bool failed(App& app, const Answer& answer, const char* english) {
  if (answer) return false;
  const std::string& error = answer.error().text;
  toast_error(app, i18n::translate_format(english, {{"e", error}, {"error", error}}));
  return true;
}

void forget(App&, std::string_view) {}

}
