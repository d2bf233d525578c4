#include "ui/chat/channel_view.h"

#include "app/awaited_channels.h"
#include "app/navigation.h"
#include "store/channels.h"
#include "style/palette.h"
#include "ui/chat/footer.h"
#include "ui/chat/header/channel_header.h"
#include "ui/chat/list/message_list.h"
#include "ui/chat/list/selection.h"
#include "ui/chat/side_panels.h"
#include "ui/chat/view_notices.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::chat {
namespace {

void fill_rest(Ui& ui, Body body) {
  CentralPanel{.frame = Frame{.fill = panel_fill(palette::current(), palette::current().bg_primary)}}.show(ui, body);
}

void draw_channel(App& app, Ui& ui, const Channel& channel, AboveMessages draw_above) {
  copy_selected_messages(app, ui.ctx(), channel.id);
  measure_room(app, ui);
  draw_channel_header(app, ui, channel);
  draw_side_panel(app, ui, channel);
  if (draw_above) draw_above(app, ui, channel);
  if (!holds_messages(channel.type)) {
    fill_rest(ui, [&](Ui& ui) { draw_unsupported_channel_notice(ui, channel.type); });
    return;
  }
  draw_footer(app, ui, channel);
  fill_rest(ui, [&](Ui& ui) { draw_message_list(app, ui, channel); });
}

}

void draw_channel_view(App& app, Ui& ui, AboveMessages draw_above) {
  const app::Place& place = app::place(app);
  if (!place.channel) return fill_rest(ui, draw_no_channel_notice);
  const Channel* channel = store::channel(app.store(), *place.channel);
  if (!channel) channel = app::awaited_channel(app, *place.channel);
  if (channel) draw_channel(app, ui, *channel, draw_above);
}

}
