#pragma once

#include "store/guilds.h"
#include "ui/settings_frame/page.h"

namespace ui::server_settings {

// The name of the guild whose settings show, for the gap in a question.
inline std::string_view server_name(App& app) {
  const Guild* guild = store::guild(app.store(), settings_frame::target(app));
  return guild ? std::string_view(guild->name) : i18n::translate("this server");
}

}
