#include "ui/guild_menu/menu_items.h"

#include "app/toasts.h"
#include "toolkit/context.h"
#include "ui/widgets/icons.h"

namespace ui::guild_menu {

MenuItem copy_id_item(const char* label, const char* notice, Snowflake id) {
  const auto copy = [=](App& app) {
    app.ctx().copy_text(to_string(id));
    app::toast(app, notice);
  };
  return {.label = label, .action = copy, .icon = icons::COPY_ID};
}

}
