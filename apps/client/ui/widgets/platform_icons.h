#pragma once

#include <string_view>
#include <vector>

#include "discord/model/activity.h"
#include "ui/widgets/names.h"

// Where somebody is online: on the desktop, a phone, the web or a console.
namespace ui {

enum class Device : uint8_t { Desktop, Mobile, Web, Console };

struct ClientPlatform {
  Device device;
  std::string_view name, status;
};
std::vector<ClientPlatform> client_platforms(const ClientStatus&);  // without those that are offline

// Icons in the colour of each status, or all muted; a tooltip names them. Returns the width.
float paint_platforms(Ui&, Vec2 left_center, const ClientStatus&, bool coloured);
void platforms(Ui&, const ClientStatus&, bool coloured);  // in a row

}
