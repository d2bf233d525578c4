#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "toolkit/types.h"

namespace toolkit {
class Ui;
}

namespace ui::call {

inline constexpr toolkit::Id JOIN_BUTTON = toolkit::Id::of("dm_call_join");
inline constexpr toolkit::Id DECLINE_BUTTON = toolkit::Id::of("dm_call_decline");

// Takes the upper part of the region while a call runs in that conversation.
void draw_dm_call_panel(App&, toolkit::Ui&, const discord::model::Channel&);

}
