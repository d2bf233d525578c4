#include "ui/main_frame/home_pages.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "app/messages/chat_orders.h"
#include "app/navigation.h"
#include "toolkit/groups.h"
#include "ui/chat/view_notices.h"
#include "ui/friends/friends_home.h"
#include "ui/message_requests/message_requests.h"
#include "ui/shop/pages.h"
#include "ui/widgets/names.h"

namespace ui::main_frame {
namespace {

struct Page {
  app::HomePage page;
  const char* name;
  void (*draw)(App&, Ui&);
};
// clang-format off: one line each, or branches that add some side by side won't merge
constexpr Page PAGES[] = {
    {app::HomePage::Friends, "Friends", friends::draw_friends_home},
    {app::HomePage::MessageRequests, "Message Requests", message_requests::draw_message_requests},
    {app::HomePage::Nitro, "Nitro", shop::draw_nitro_page},
    {app::HomePage::Shop, "Shop", shop::draw_shop_page},
    {app::HomePage::Quests, "Quests", shop::draw_quests_page},
};
// clang-format on

}

void draw_home_page(App& app, Ui& ui) {
  const auto page = std::ranges::find(PAGES, app::place(app).page, &Page::page);
  if (page == std::end(PAGES)) return chat::draw_no_channel_notice(ui);
  const std::string_view name = i18n::translate(page->name);
  const Landmark landmark(ui, name);
  // A message box would take the keyboard, and say where the user is. Here the page's name is spoken instead.
  if (std::exchange(app.state<app::ComposerOrders>().focus, false)) speak(ui.ctx(), name);
  page->draw(app, ui);
}

}
