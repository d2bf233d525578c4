#include "ui/inbox/inbox_card.h"

#include "media/image_addresses.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/chat/message/preview_rows.h"
#include "ui/chat/message/spoken_message.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/tooltips.h"

namespace ui::inbox {
namespace {

// The authors' pictures and texts are below the channel's icon and name.
constexpr float SIDE = 16, TO_TEXT = SIDE + 40 + 16;

struct Origin {
  const Channel* channel = nullptr;
  const Guild* guild = nullptr;
};

Origin origin_of(const store::Store& store, const Message& message) {
  const auto guild = store::guild_of(store, message);
  return {store::channel(store, message.channel_id), guild ? store::guild(store, *guild) : nullptr};
}

void paint_picture(Ui& ui, const Rect& box, const Origin& origin) {
  if (origin.guild)
    paint_server_icon(ui, box, media::guild_icon_url(*origin.guild, 64), origin.guild->name, IconShape::Rounded);
  else if (origin.channel && !origin.channel->recipients.empty())
    paint_avatar(ui, box, origin.channel->recipients[0]);
  else
    paint_server_icon(ui, box, "", "#", IconShape::Rounded);
}

void draw_origin(App& app, Ui& ui, const Origin& origin) {
  constexpr float SIGN = 18;
  const auto& colours = palette::current();
  const Rect row = ui.allocate({ui.available_width(), 60}).rect;
  paint_picture(ui, Rect::from_size(row.min + Vec2{SIDE, 14}, {32, 32}), origin);
  const float left = row.min.x + TO_TEXT, width = row.max.x - 12 - left;
  const float y = origin.guild ? row.min.y + 22 : row.center().y;
  const float sign = origin.guild && origin.channel ? SIGN : 0;
  if (sign > 0) paint_icon(ui.painter(), {left + 8, y}, icons::TEXT_CHANNEL, 16, colours.text_faint);
  const std::string_view name =
      origin.channel ? store::channel_display_name(app.store(), *origin.channel) : i18n::translate("Unknown channel");
  paint_line(ui, {left + sign, y}, name, fonts::bold(16), colours.header_primary, width - sign);
  if (origin.guild)
    paint_line(ui, {left, row.min.y + 40}, origin.guild->name, fonts::medium(12), colours.text_muted, width);
}

}

std::optional<Snowflake> draw_card(App& app, Ui& ui, std::span<const Message> mentions) {
  const auto& colours = palette::current();
  const Origin origin = origin_of(app.store(), mentions[0]);
  const Frame frame{.inner = Margin::same(12),
                    .corners = CornerRadii::same(8),
                    .fill = colours.bg_floating,
                    .line = {1, colours.border}};
  std::optional<Snowflake> clicked;
  frame.show(ui, [&](Ui& ui) {
    ui.spacing().y = 0;
    for (const Message& message : mentions) {
      const Response row = ui.scope(Id::of("mention", message.id), [&](Ui& ui) {
        if (&message == &mentions.front()) draw_origin(app, ui, origin);
        Frame{.inner = Margin::xy(SIDE, 2)}.show(ui, [&](Ui& ui) { chat::draw_mention(app, ui, message); });
      });
      const Response click = row.interact(Sense::clicks());
      chat::tell_message_with_next(app, ui, message);
      tooltip(click.hand().describe(WidgetNode::Button, i18n::translate("Jump")), "Jump");
      if (click.clicked() && origin.channel) clicked = message.id;
    }
  });
  return clicked;
}

}
