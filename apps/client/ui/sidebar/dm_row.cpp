/*
 * Draws one row of the conversation list and acts on its clicks. A Row lives for a single
 * draw_dm_row call: its constructor reads the store, registers the row's interaction and works out
 * the hover and button flags, then draw() paints from back to front and finally handles the
 * response. The person_ pointer picks the look: when set, the row shows a person with presence and
 * activity; when null, a group with its member count.
 */
#include "ui/sidebar/dm_row.h"

#include <string>

#include "app/navigation.h"
#include "app/settings/plugin_effects.h"
#include "local/prefs/applied.h"
#include "media/image_addresses.h"
#include "store/names.h"
#include "store/presences.h"
#include "store/read_states.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/rows.h"
#include "ui/group_dm/leave_dialog.h"
#include "ui/sidebar/channel_rows.h"
#include "ui/sidebar/dm_list.h"
#include "ui/sidebar/dm_menu.h"
#include "ui/sidebar/open_on_click.h"
#include "ui/widgets/activity_summary.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/nameplate.h"
#include "ui/widgets/platform_icons.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/spoken_marks.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::sidebar {
namespace {

// Horizontal measures within inside_. The avatar is centred 24 from the left, so it covers 8 to 40
// and the text starts 12 after it. A 24 wide close button centred FROM_END from the right covers 4
// to 28, which fits in END_ROOM.
constexpr float AVATAR = 32, TEXT_LEFT = 52, FROM_END = 16, END_ROOM = 30;

class Row {
 public:
  // Members initialise in the order of their declaration, so store_ must stay declared before
  // name_, mentions_, unread_ and pinned_, which read through it.
  Row(App& app, Ui& ui, const Rect& rect, const Channel& channel)
      : app_(app),
        store_(app.store()),
        ui_(ui),
        channel_(channel),
        inside_(rect.grown(-8, -1)),
        name_(store::channel_display_name(store_, channel)),
        mentions_(store::mention_count(store_, channel.id)),
        selected_(!app::place(app).home && app::place(app).channel == channel.id),
        unread_(store::channel_unread(store_, channel.id)),
        pinned_(dm_menu::is_pinned(store_, channel.id)),
        row_(ui.interact(rect, channel_row_id(channel.id), Sense::clicks())) {
    // Points into the channel's recipients, so the channel must outlive the row. A Dm without
    // recipients leaves it null and takes the group's look.
    if (channel.type == ChannelType::Dm && !channel.recipients.empty()) person_ = &channel.recipients.front();
    // Keyboard focus counts like the pointer, so the close button can also be reached without a
    // mouse.
    has_buttons_ = selected_ || row_.contains_pointer() || holds_focus(ui.ctx(), row_.id);
    lit_ = is_lit(row_);
  }

  void draw() {
    row_.hand().describe(WidgetNode::Button, name_, spoken_marks(unread_, mentions_));
    // The nameplate is painted first, so that the fill, picture and texts lie on top of it.
    if (person_)
      paint_nameplate(ui_, inside_, 8, *person_,
                      {.row = NameplateLook::Conversation, .hovered = lit_, .selected = selected_});
    ui_.painter().rect(inside_, CornerRadii::same(8), fill());
    draw_picture();
    draw_texts();
    draw_end();
    use();
  }

 private:
  Colour fill() const {
    const auto& colours = palette::current();
    return selected_ ? colours.bg_selected : lit_ ? colours.bg_hover : Colour{};
  }

  void draw_picture() {
    const Rect avatar = Rect::around({inside_.min.x + 24, inside_.center().y}, {AVATAR, AVATAR});
    if (!person_) return paint_avatar(ui_, avatar, media::group_icon_url(channel_, 64), name_);
    const auto& colours = palette::current();
    paint_avatar(ui_, avatar, *person_, {.moving = lit_});
    paint_avatar_decoration(ui_, avatar, *person_, lit_);
    const Vec2 dot = avatar.max - Vec2{4, 4};
    // The dot is handed the colour that it stands on: the row's fill laid over the theme's surface
    // at that very point, since a gradient can make the surface differ from row to row.
    const Colour ground = theme_surface_colour(ui_.ctx(), dot, Pane::Base, colours.bg_secondary);
    paint_presence_dot(ui_.painter(), dot, 5, store::status_with_mobile(store_, person_->id),
                       colour_math::over(fill(), ground));
  }

  void draw_texts() {
    // The same conditions as in draw_end() must stand here, or the text would run under what is
    // painted there. With inside_ 224 wide, the text gets 224 - 52 - 30 = 142, or 168 when the end
    // is empty.
    const bool has_end = has_buttons_ || mentions_ > 0 || pinned_;
    const Rect room{{inside_.min.x + TEXT_LEFT, inside_.min.y},
                    {inside_.max.x - (has_end ? END_ROOM : 4), inside_.max.y}};
    ui_.child({.rect = room}, [&](Ui& ui) {
      ui.set_clip_rect(ui.clip_rect().intersect(room));
      // The second line goes first because its result places the name: 7 above the middle when
      // there are two lines, on the middle when there is one.
      const bool two_lines = draw_second_line(ui, {room.min.x, room.center().y + 9}, room.width());
      draw_name(ui, {room.min.x, room.center().y - (two_lines ? 7 : 0)}, room.width());
    });
  }

  void draw_name(Ui& ui, Vec2 at, float width) {
    const auto& colours = palette::current();
    const Colour colour = lit_ || selected_ || unread_ ? colours.header_primary : colours.text_muted;
    const FontSpec font = unread_ ? fonts::bold(16) : fonts::medium(16);
    if (!person_) {
      paint_line(ui, at, name_, font, colour, width);
      return;
    }
    // From here x is the right edge of what has been painted so far, and each mark that is present
    // moves it on. The name may take the whole width, in which case the clip rectangle set in
    // draw_texts() cuts off the marks behind it.
    float x = paint_person_name(ui, at, name_, font, *person_, colour, width).max.x + 6;
    const auto devices = app::device_icons(app_, "list");
    if (const auto* presence = store::presence(store_, person_->id); presence && devices != app::DeviceIcons::None)
      x += paint_platforms(ui, {x, at.y}, presence->client_status, devices == app::DeviceIcons::Coloured) + 4;
    if (person_->system) x = paint_bot_tag(ui, {x, at.y}, *person_) + 4;
    paint_worn_tag(ui, {x, at.y}, *person_, at.x + width);
  }

  bool draw_second_line(Ui& ui, Vec2 at, float width) {
    const Colour colour = palette::current().text_muted;
    if (!person_) {
      // The recipients leave out the user, hence the one more: three recipients give "4 Members".
      const std::string members = i18n::translate_format("{n} Members", {{"n", channel_.recipients.size() + 1}});
      ui.painter().text(at, LEFT_CENTER, members, fonts::medium(12), colour);
      return true;
    }
    const auto summary = activity_summary(store::activities(store_, person_->id));
    if (!summary.empty()) paint_presence_line(ui, at, summary, colour, width);
    return !summary.empty();
  }

  // The row's right end shows one of three: the mention count, the close button or the pin.
  void draw_end() {
    const auto& colours = palette::current();
    const Vec2 center{inside_.max.x - FROM_END, inside_.center().y};
    if (mentions_ > 0) return paint_mention_pill(ui_.painter(), center, mentions_);
    if (has_buttons_) return draw_close_button(center);
    if (pinned_) paint_icon(ui_.painter(), center, icons::PIN, 14, colours.interactive_normal);
  }

  void draw_close_button(Vec2 center) {
    // Goes by the type and not by person_, so a Dm without recipients is still closed and not
    // left.
    const bool group = channel_.type == ChannelType::GroupDm;
    const IconLook look{.glyph = 12, .tooltip = group ? "Leave Group" : "Close DM", .fill = NO_FILL};
    if (!close_button_at(ui_, Rect::around(center, {24, 24}), Id::of("close_conversation", channel_.id), look)
             .clicked())
      return;
    // The id is copied because the row and its channel reference may be gone when this runs.
    // Leaving a group asks first; a direct conversation closes at once.
    app_.later([group, id = channel_.id](App& app) { group ? group_dm::ask_to_leave(app, id) : close_dm(app, id); });
  }

  void use() {
    const Snowflake id = channel_.id;
    open_on_click(app_, row_, id, selected_);
    // The menu opens at the pointer, or in the middle of the row when there is no pointer
    // position.
    if (row_.secondary_clicked()) dm_menu::open(app_, id, row_.pointer_pos().value_or(row_.rect.center()));
  }

  App& app_;
  const store::Store& store_;
  Ui& ui_;
  const Channel& channel_;
  const Rect inside_;
  const std::string name_;
  const uint32_t mentions_;
  const bool selected_, unread_, pinned_;
  const Response row_;
  const User* person_ = nullptr;  // none: a group
  bool has_buttons_ = false;
  bool lit_ = false;
};

}

float dm_row_height() {
  // Indexed by the density setting, so there must be one height for each of its values, in the
  // same order.
  constexpr float HEIGHTS[] = {38, 44, 50};
  return HEIGHTS[size_t(prefs::applied().appearance.ui_density)];
}

void draw_dm_row(App& app, Ui& ui, const Rect& rect, const Channel& channel) {
  Row(app, ui, rect, channel).draw();
}

}
