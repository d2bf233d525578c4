#include "app/toasts.h"

#include <algorithm>

#include "app/account/session.h"
#include "toolkit/context.h"

namespace app {
namespace {

void push(App& app, Toast toast) {
  app.state<Toasts>().list.push_back(std::move(toast));
  app.ctx().request_redraw();
}

}

void toast(App& app, i18n::Caption text) {
  push(app, {.text = std::move(text)});
}

void toast_error(App& app, i18n::Caption text) {
  push(app, {.text = std::move(text), .error = true});
}

void toast_until_closed(App& app, i18n::Caption text) {
  close_toast(app, text);
  push(app, {.text = std::move(text), .error = true, .stays = true});
}

void toast_with_words(App& app, i18n::Caption text, std::string words) {
  const auto owner = app.state<Session>().account;
  auto& list = app.state<Toasts>().list;
  const auto same = std::ranges::find_if(
      list, [&](const Toast& toast) { return toast.owner == owner && toast.text.shown() == text.shown(); });
  if (same != list.end()) {  // of another place with that name
    words.insert(0, same->words + (same->words.empty() || words.empty() ? "" : "\n"));
    list.erase(same);
  }
  push(app, {.text = std::move(text), .stays = true, .words = std::move(words), .owner = owner});
}

void close_toast(App& app, const i18n::Caption& text) {
  std::erase_if(app.state<Toasts>().list, [&](const Toast& toast) { return toast.text.shown() == text.shown(); });
}

}
