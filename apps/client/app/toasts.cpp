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

bool is_for_user(App& app, const Toast& toast, const i18n::Caption& text) {
  return (!toast.owner || toast.owner == app.state<Session>().account) && toast.text.shown() == text.shown();
}

Toast* find(App& app, const i18n::Caption& text) {
  auto& list = app.state<Toasts>().list;
  const auto found = std::ranges::find_if(list, [&](const Toast& toast) { return is_for_user(app, toast, text); });
  return found == list.end() ? nullptr : &*found;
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
  if (Toast* told = find(app, text); told && told->stays)
    told->words = std::move(words);
  else
    push(app,
         {.text = std::move(text), .stays = true, .words = std::move(words), .owner = app.state<Session>().account});
}

void close_toast(App& app, const i18n::Caption& text) {
  std::erase_if(app.state<Toasts>().list, [&](const Toast& toast) { return is_for_user(app, toast, text); });
}

bool is_told(App& app, const i18n::Caption& text) {
  return find(app, text);
}

}
