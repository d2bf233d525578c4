/*
 * Draws the parts that the dialogs for stickers and sounds are put together from. The fields write
 * typed text straight into the caller's string and report Enter or a click as their result; what
 * follows from that is up to the caller. The custom emoji are looked up anew from the guild whose
 * settings are open.
 */
#include "ui/server_settings/expression/form_widgets.h"

#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings {

// The span points into the store's guild and owns nothing, so fetch it again rather than keeping
// it across changes of the store. It is empty when the guild is gone.
CustomEmoji custom_emoji(App& app) {
  const Guild* guild = store::guild(app.store(), settings_frame::target(app));
  return guild ? CustomEmoji(guild->emojis) : CustomEmoji();
}

void paint_inside(Ui& ui, const Rect& rect, std::string_view address) {
  Image{.uri = std::string(address), .size = rect.size(), .fit = Image::Inside}.paint(ui, rect);
}

bool emoji_field(Ui& ui, const Caption& caption, std::string& typed, CustomEmoji custom) {
  // The text field gives up 36 + 12 = 48 of the width, and the square is then placed by hand in
  // that strip.
  constexpr float SQUARE = 36, GAP = 12;
  const FieldAnswer field = text_field(ui, {.text = typed,
                                            .id = Id::of("related_emoji"),
                                            .label = caption,
                                            .hint = "An emoji, like 🔥 or :fire:",
                                            .limit = 64,
                                            .width = ui.available_width() - SQUARE - GAP});
  const Rect& input = field.response.rect;
  const Rect square = Rect::around({input.max.x + GAP + SQUARE / 2, input.center().y}, {SQUARE, SQUARE});
  // Stays empty while the text names no emoji, for instance halfway through a shortcode; the muted
  // icon is drawn then.
  const auto picture = parse_emoji_input(typed, custom).and_then([](const ReactionEmoji& emoji) {
    return emoji_image_url(emoji.id, emoji.name, emoji.animated);
  });
  ui.painter().rect(square, CornerRadii::same(8), palette::faint(15));
  if (picture)
    paint_inside(ui, square.grown(-6), *picture);
  else
    paint_icon(ui.painter(), square.center(), icons::EMOJI, 16, palette::current().interactive_muted);
  return field.submitted;
}

bool file_field(Ui& ui, const std::optional<media::ExpressionUpload>& picked, const Caption& hint) {
  const palette::Palette& colours = palette::current();
  field_label(ui, "File*");
  const float width = ui.available_width();
  const Response browse = button(ui, "Browse", {.kind = ButtonKind::Neutral});
  // The file name is painted beside the button, in the width that the button and the gap of 12
  // leave over.
  paint_line(ui, {browse.rect.max.x + 12, browse.rect.center().y},
             picked ? picked->file_name : i18n::translate("No file chosen"), fonts::plain(14),
             picked ? colours.text_normal : colours.text_muted, width - browse.rect.width() - 12);
  ui.space(6);
  description(ui, hint);
  ui.space(16);
  return browse.clicked();
}

}
