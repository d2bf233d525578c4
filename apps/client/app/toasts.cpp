#include "app/toasts.h"

#include <algorithm>

#include "app/account/session.h"
#include "app/frame.h"
#include "local/prefs/appearance.h"
#include "toolkit/context.h"

namespace app {
namespace {

using toolkit::Id;

bool is_for_user(App& app, const Toast& toast, Id about) {
  return toast.about == about && (!toast.owner || toast.owner == app.state<Session>().account);
}

Toast* find(App& app, Id about) {
  auto& list = app.state<Toasts>().list;
  const auto found = std::ranges::find_if(list, [&](const Toast& toast) { return is_for_user(app, toast, about); });
  return found == list.end() ? nullptr : &*found;
}

void show(App& app, Toast toast) {
  Toast* told = toast.about.value ? find(app, toast.about) : nullptr;
  if (!told) {
    told = &app.state<Toasts>().list.emplace_back();
    app.ctx().request_redraw();
  }
  *told = std::move(toast);
}

}

void toast(App& app, i18n::Caption text, Id about) {
  show(app, {.text = std::move(text), .about = about});
}

void toast_error(App& app, i18n::Caption text, Id about) {
  show(app, {.text = std::move(text), .about = about, .error = true});
}

void toast_until_closed(App& app, i18n::Caption text, Id about) {
  show(app, {.text = std::move(text), .about = about, .error = true, .stays = true});
}

void toast_with_words(App& app, i18n::Caption text, std::string words, Id about) {
  const auto owner = app.state<Session>().account;
  show(app, {.text = std::move(text), .about = about, .stays = true, .words = std::move(words), .owner = owner});
}

void close_toast(App& app, Id about) {
  std::erase_if(app.state<Toasts>().list, [&](const Toast& toast) { return is_for_user(app, toast, about); });
}

bool is_told(App& app, Id about) {
  return find(app, about);
}

void drop_old_toasts(App& app, toolkit::Context&) {
  constexpr uint32_t SHORTEST = 5, LONGEST = 60;
  const std::chrono::seconds shown(std::clamp(app.state<prefs::Appearance>().toast_seconds, SHORTEST, LONGEST));
  const auto now = std::chrono::steady_clock::now();
  std::erase_if(app.state<Toasts>().list,
                [=](const Toast& toast) { return !toast.stays && now - toast.since >= shown; });
}

}
