#include "ui/profile/message_field.h"

#include "style/fonts.h"
#include "ui/profile/popout_host.h"
#include "ui/widgets/input_queries.h"

namespace ui::profile {

Id message_field_id(Snowflake user) {
  return Id::of("profile_dm", user);
}

void draw_message_field(App& app, Ui& ui, const ShownPerson& shown, std::string& text, bool answered) {
  constexpr float SIDE = 15;
  const Id id = message_field_id(shown.id());
  const float height = shown.theme ? 44 : 46;
  const Rect box = ui.allocate({ui.available_width(), height}).rect;
  if (shown.theme)
    ui.painter().rect(box, CornerRadii::same(8), {31, 31, 31, 31});
  else
    ui.painter().rect(box.grown(-0.5f), CornerRadii::same(8), palette::black(31), {1, palette::current().border});

  if (ui.ctx().has_focus(id) && consume_plain_enter(ui.input())) app.later(send_popout_message);
  const std::string hint =
      i18n::translate_format(answered ? "Reply to {name}'s status" : "Message @{name}", {{"name", shown.name()}});
  const Rect inside{{box.min.x + SIDE, box.min.y + 1}, {box.max.x - SIDE, box.max.y - 1}};
  ui.child({.rect = inside, .layout = Layout::row()}, [&](Ui& ui) {
    const TextEdit field{.text = text,
                         .id = id,
                         .width = inside.width(),
                         .font = fonts::plain(14),
                         .colour = shown.colours.text_normal,
                         .hint = Text(hint).colour(shown.colours.text_muted),
                         .frame = false,
                         .margin = {}};
    field.show(ui);
  });
}

}
