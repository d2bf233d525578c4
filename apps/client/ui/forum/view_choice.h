#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "local/prefs/chat.h"

// How the user wants a forum shown. It is kept on this machine; the forum's defaults hold for what they haven't chosen.
namespace ui::forum {

struct View {
  bool by_creation = false, gallery = false, match_all = false;
};
View view_of(App&, const discord::model::Channel& forum);

void choose_view(App&, discord::model::Snowflake forum, std::optional<bool> prefs::ForumView::* choice, bool value);
void reset_view(App&, discord::model::Snowflake forum);

}
