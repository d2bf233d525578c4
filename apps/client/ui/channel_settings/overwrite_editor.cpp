/*
 * Draws a row for each permission that fits the kind of channel, with a switch of three segments:
 * deny, inherit, allow. draw_overwrite_rows walks the permission catalogue and puts a draw_ruling
 * into each row, which edits the caller's overwrite in place. No state is kept between frames: the
 * current ruling is read from the allow and deny sets each time, and a click writes to both.
 * Nothing is sent from here; saving is up to the caller.
 */
#include "ui/channel_settings/overwrite_editor.h"

#include "style/palette.h"
#include "ui/server_settings/permission_catalogue.h"
#include "ui/server_settings/role_column.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/shades.h"

namespace ui::channel_settings {
namespace {

using server_settings::PermissionEntry, server_settings::PermissionGroup, server_settings::PermissionScope;

constexpr Vec2 SEGMENT{32, 26};
constexpr Colour ALLOWED{36, 128, 70, 255};

// The values are also positions: times the segment's width of 32, they put Deny at 0, Inherit at
// 32 and Allow at 64. Reordering them moves the segments.
enum class Ruling : uint8_t { Deny, Inherit, Allow };

struct Segment {
  Ruling ruling;
  const char* name;
  CornerRadii corners;
};
// The names are translated as a whole, with {permission} filled in, so the braces have to stay.
// Only the outer corners are rounded, which makes the three look like one control.
constexpr Segment SEGMENTS[] = {{Ruling::Deny, "Deny {permission}", {.nw = 6, .sw = 6}},
                                {Ruling::Inherit, "Inherit {permission}", {}},
                                {Ruling::Allow, "Allow {permission}", {.ne = 6, .se = 6}}};

// Neither bit set means that the ruling is inherited. If both were set, Allow would win.
Ruling ruling_of(const PermissionOverwrite& edit, Permission permission) {
  return edit.allow.has(permission) ? Ruling::Allow : edit.deny.has(permission) ? Ruling::Deny : Ruling::Inherit;
}

void paint_segment(Painter& painter, const Response& button, const Segment& segment, bool is_current) {
  const palette::Palette& colours = palette::current();
  const Vec2 middle = button.rect.center();
  if (!is_current && is_lit(button)) painter.rect(button.rect, segment.corners, palette::faint(31));
  // Inherit has no icon: it is a slash from the lower left to the upper right, and its fill is
  // neutral.
  if (segment.ruling == Ruling::Inherit) {
    if (is_current) painter.rect(button.rect, segment.corners, palette::faint(77));
    painter.segment(middle + Vec2{-3, 6}, middle + Vec2{3, -6},
                    {2, is_current ? colours.header_primary : colours.interactive_normal});
    return;
  }
  const bool allows = segment.ruling == Ruling::Allow;
  const Colour colour = allows ? ALLOWED : colours.danger;
  if (is_current) painter.rect(button.rect, segment.corners, colour);
  paint_icon(painter, middle, allows ? icons::CHECK : icons::CLOSE, 12, is_current ? palette::WHITE : colour);
}

void draw_ruling(Ui& ui, PermissionOverwrite& edit, Permission permission, const char* label) {
  const Rect whole = ui.allocate({3 * SEGMENT.x, SEGMENT.y}).rect;
  // Read once before the loop, so all three segments are painted from the same state. A click
  // shows in the next frame.
  const Ruling current = ruling_of(edit, permission);
  for (const Segment& segment : SEGMENTS) {
    const Rect rect = Rect::from_size(whole.min + Vec2{float(segment.ruling) * SEGMENT.x, 0}, SEGMENT);
    const Response button = ui.interact(rect, Id::of("overwrite_ruling", permission, segment.ruling), Sense::clicks());
    const bool is_current = segment.ruling == current;
    const std::string name = i18n::translate_format(segment.name, {{"permission", i18n::translate(label)}});
    button.hand().describe(WidgetNode::Radio, name, is_current ? "on" : "off");
    if (ui.is_visible(rect)) paint_segment(ui.painter(), button, segment, is_current);
    // Clicking the current segment changes nothing; there is no toggling back to Inherit.
    if (!button.clicked() || is_current) continue;
    // Both sets are written on each change, so a permission never ends up in both. Allow gives
    // (true, false), Deny gives (false, true), and Inherit clears both.
    server_settings::set_permission(edit.allow, permission, segment.ruling == Ruling::Allow);
    server_settings::set_permission(edit.deny, permission, segment.ruling == Ruling::Deny);
  }
  // Drawn after the segments, so that the outline lies over their fills.
  ui.painter().rect(whole.grown(-1), CornerRadii::same(5), {}, {1, palette::faint(61)});
}

const char* title_of(const PermissionGroup& group, bool is_category) {
  // The first group is recognised by its address, so permission_groups() has to return the same
  // list on each call, not a copy.
  if (&group != &server_settings::permission_groups().front()) return group.title;
  return is_category ? "General Category Permissions" : "General Channel Permissions";
}

}

void draw_overwrite_rows(Ui& ui, PermissionOverwrite& edit, ChannelType type, Permissions mine) {
  const bool is_category = type == ChannelType::Category;
  const PermissionScope scope = is_category      ? PermissionScope::AnyChannel
                                : is_voice(type) ? PermissionScope::VoiceOnly
                                                 : PermissionScope::TextOnly;
  const PermissionGroup* titled = nullptr;
  for (const PermissionGroup& group : server_settings::permission_groups()) {
    for (const PermissionEntry& entry : group.entries) {
      if (!entry.applies_to(scope)) continue;
      // The title is drawn with the first entry that applies, not at the start of the group. A
      // group with no fitting entry therefore leaves no empty heading.
      if (std::exchange(titled, &group) != &group) {
        ui.space(20);
        field_label(ui, title_of(group, is_category));
        ui.space(2);
      }
      const char* label = is_category && entry.permission != MANAGE_ROLES ? entry.label : entry.channel_label;
      setting_row(ui, label, entry.description, [&](Ui& ui) {
        // A permission that the user lacks still shows its ruling, but the switch is disabled.
        ui.enabled_if(mine.has(entry.permission), [&](Ui& ui) { draw_ruling(ui, edit, entry.permission, label); });
      });
      server_settings::line_below_row(ui);
    }
  }
}

}
