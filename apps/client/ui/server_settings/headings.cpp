/*
 * Draws a heading and, if there is one, a small note 8 to its right. The note is painted directly
 * at the height of the heading's middle and takes no space in the layout.
 */
#include "ui/server_settings/headings.h"

#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/widgets/label.h"

namespace ui::server_settings {

void subsection_title(Ui& ui, const Caption& title, const Caption& note) {
  const palette::Palette& colours = palette::current();
  const Rect words = label(ui, title, fonts::bold(16), colours.header_primary).rect;
  if (!note.empty())
    ui.painter().text({words.max.x + 8, words.center().y}, LEFT_CENTER, note.shown(), fonts::plain(11),
                      colours.text_muted);
  name_next(ui, title.shown());
  ui.space(6);
}

}
