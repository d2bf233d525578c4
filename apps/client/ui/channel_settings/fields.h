#pragma once

#include "discord/routes/channel_settings.h"
#include "ui/widgets/names.h"

// The fields that several kinds of channel have on their Overview tab.
namespace ui::channel_settings {

using discord::routes::ChannelEdit;

inline constexpr char TOPIC_HINT[] = "Let everyone know how to use this channel!";

void begin_field(Ui&, const Caption& title, const Caption& text = {});  // below a line
void field_hint(Ui&, const Caption&);

void slowmode_box(Ui&, Id, uint32_t& seconds);
void draw_content_visibility(Ui&, ChannelEdit&);
void draw_archive_duration(Ui&, ChannelEdit&, const Caption& hint);

}
