/*
 * Sorts the sounds into sections and draws these as a grid of tiles. sections() gathers the
 * guilds' sounds, puts the default ones among them, picks the frequently used from all of these,
 * and only then applies the search. The sections point into the lists they were built from, so
 * those must not change before drawing is done. draw_section lays out the tiles and passes over
 * those out of reach; a tile's click sends the sound, its small button only previews it.
 */
#include "ui/soundboard/sections.h"

#include <algorithm>
#include <utility>

#include "base/text/search_text.h"
#include "calls/voice_call.h"
#include "media/image_addresses.h"
#include "store/guilds.h"
#include "store/nitro.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/alphabet.h"
#include "ui/soundboard/sounds.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/tooltips.h"

namespace ui::soundboard {
namespace {

constexpr size_t MOST_FREQUENT = 6, COLUMNS = 3;
// ROW is TILE plus GAP, so a change to either of these has to change it too.
constexpr float HEADER = 30, ROW = 40, TILE = 32, GAP = 8, PICTURE = 18;

// Empty without a call, and also in a call that belongs to no guild.
std::optional<Snowflake> call_guild(App& app) {
  const voice_call::VoiceCall* call = voice_call::current(app);
  return call ? call->guild : std::nullopt;
}

// The call's guild first, then by name.
std::vector<const Guild*> guilds_with_sounds(App& app) {
  std::vector<const Guild*> guilds;
  // Guilds the store doesn't know are passed over, as are those with an empty list.
  for (const auto& [id, sounds] : app.state<GuildSounds>().lists)
    if (const Guild* guild = store::guild(app.store(), id); guild && !sounds.empty()) guilds.push_back(guild);
  // False sorts before true, which puts the call's guild first. Without such a guild the first
  // half is true for all, and the alphabet alone decides.
  std::ranges::stable_sort(guilds, {}, [here = call_guild(app)](const Guild* guild) {
    return std::pair(guild->id != here, i18n::place_in_alphabet(guild->name));
  });
  return guilds;
}

// Stores addresses only, so the sounds must outlive the section.
Section with_sounds(Section section, std::span<const SoundboardSound> sounds) {
  for (const SoundboardSound& sound : sounds) section.sounds.push_back(&sound);
  return section;
}

// Looks only at sounds that are listed now. One that was used often but has since been deleted
// doesn't take up a place.
Section frequently_used(const SoundUses& counted, std::span<const Section> all) {
  std::vector<std::pair<int64_t, const SoundboardSound*>> used;
  for (const Section& section : all)
    for (const SoundboardSound* sound : section.sounds)
      if (const auto uses = counted.find(to_string(sound->id)); uses != counted.end())
        used.emplace_back(uses->second, sound);
  // The negated count puts the most used first, and the name settles ties. The counts are held as
  // int64_t because negating an unsigned one would wrap round.
  std::ranges::stable_sort(used, {},
                           [](const auto& use) { return std::pair(-use.first, std::string_view(use.second->name)); });
  Section frequent{"Frequently Used", Id::of("frequent"), icons::CLOCK};
  for (size_t i = 0; i < std::min(used.size(), MOST_FREQUENT); ++i) frequent.sounds.push_back(used[i].second);
  return frequent;
}

void paint_picture(Ui& ui, Vec2 left_center, const std::string& address) {
  Image{.uri = address}.paint(ui, Rect::from_size(left_center - Vec2{0, PICTURE / 2}, {PICTURE, PICTURE}));
}

void paint_header(Ui& ui, const Rect& row, const Section& section) {
  const Colour ink = palette::current().text_muted;
  Vec2 at{row.min.x + 4, row.center().y};
  // Picture or icon, with the picture preferred; the title moves right by 24 or 22 to make room.
  // The icon is tested by its first character, so it must be an empty string, not null, where
  // there is none.
  if (!section.picture.empty()) {
    paint_picture(ui, at, section.picture);
    at.x += 24;
  } else if (*section.icon) {
    paint_icon(ui.painter(), at + Vec2{8, 0}, section.icon, 14, ink);
    at.x += 22;
  }
  paint_line(ui, at, section.title.shown(), fonts::bold(13), ink, row.max.x - at.x);
}

// Null: the sound can be used.
const char* why_unusable(App& app, const SoundboardSound& sound) {
  // Checked first, as Nitro doesn't help with an unavailable sound. The default sounds have no
  // guild and pass the next line, as do those of the call's own guild.
  if (!sound.available) return "This sound is unavailable because its server has lost boosts";
  if (!sound.guild || sound.guild == call_guild(app) || store::has_nitro(app.store())) return nullptr;
  return "Get Nitro to use sounds from other servers";
}

void draw_preview_button(App& app, Ui& ui, const Rect& tile, Id id, const SoundboardSound& sound) {
  const Rect rect = Rect::around({tile.max.x - 16, tile.center().y}, {22, 22});
  if (icon_button_at(ui, rect, id, icons::AUDIO, {.glyph = 13, .tooltip = "Play a Preview", .fill = NO_FILL}).clicked())
    app.later([id = sound.id, volume = sound.volume](App& app) { play_sound(app, id, volume); });
}

void draw_tile(App& app, Ui& ui, const Rect& rect, Id id, const SoundboardSound& sound) {
  const auto& colours = palette::current();
  const char* const unusable = why_unusable(app, sound);
  // An unusable tile still senses the pointer, as its tooltip gives the reason, but it can't be
  // clicked.
  const Response tile = ui.interact(rect, id, unusable ? Sense::hover() : Sense::clicks());
  const Id preview = id.with("preview");
  // The preview button exists only while the tile is lit. Its own focus has to count as well, or
  // it would vanish as soon as Tab reached it.
  const bool lit = !unusable && (tile.contains_pointer() || tile.has_focus() || ui.ctx().has_focus(preview));
  tile.describe(WidgetNode::Button, sound.name);
  tooltip(unusable ? tile : tile.hand(), unusable ? Caption(unusable) : Caption(sound.name));
  // Captures a copy of the sound, as the guild's list may be replaced before the action runs.
  if (tile.clicked()) app.later([sound](App& app) { send_sound(app, sound); });

  ui.painter().rect(rect, CornerRadii::same(8), palette::faint(lit ? 61 : 31));
  Vec2 at{rect.min.x + 10, rect.center().y};
  if (const auto emoji = emoji_image_url(sound.emoji_id, sound.emoji_name, false)) {
    paint_picture(ui, at, *emoji);
    at.x += 24;
  }
  // On a lit tile the name stops 32 before the edge instead of 6, as the preview button covers 27
  // to 5 before it.
  paint_line(ui, at, sound.name, fonts::bold(13.5f), unusable ? colours.text_muted : colours.header_primary,
             rect.max.x - (lit ? 32 : 6) - at.x);
  if (lit) draw_preview_button(app, ui, rect, preview, sound);
}

}

std::vector<Section> sections(App& app, std::span<const SoundboardSound> defaults, const SoundUses& uses,
                              std::string_view search) {
  const std::vector<const Guild*> guilds = guilds_with_sounds(app);
  std::vector<Section> all;
  for (const Guild* guild : guilds)
    all.push_back(with_sounds({guild->name, Id::of(guild->id), "", media::guild_icon_url(*guild, 64)},
                              app.state<GuildSounds>().lists[guild->id]));

  // The service's own sounds come after the last guild whose sounds the user may play.
  const size_t playable =
      store::has_nitro(app.store()) ? guilds.size() : !guilds.empty() && guilds[0]->id == call_guild(app);
  // Relies on the sections still matching the guilds one to one, with the call's guild first. With
  // three guilds, a call in one of them and no Nitro, playable is 1: the call's guild, the default
  // sounds, then the other two.
  all.insert(all.begin() + ptrdiff_t(playable),
             with_sounds({std::string_view("Discord"), Id::of("defaults"), icons::DEFAULT_SOUNDS}, defaults));
  // Comes after the default sounds are in, so that they can be among the frequent ones, and before
  // the search, which thus narrows down the top six rather than refilling them.
  all.insert(all.begin(), frequently_used(uses, all));

  if (const text::SearchText sought(search); !sought.empty())
    for (Section& section : all)
      std::erase_if(section.sounds, [&](const auto* sound) { return !sought.is_in(sound->name); });
  // Done without a search too: "Frequently Used" is absent until a listed sound has been used.
  std::erase_if(all, [](const Section& section) { return section.sounds.empty(); });
  return all;
}

void draw_section(App& app, Ui& ui, const Section& section) {
  // Rounds up: seven sounds take three rows, which makes the section 30 + 120 + 6 = 156 high.
  const size_t rows = (section.sounds.size() + COLUMNS - 1) / COLUMNS;
  // The full height is allocated even if nothing gets drawn, so that the scroll length stays
  // right.
  const Rect all = ui.allocate({ui.available_width(), HEADER + ROW * float(rows) + 6}).rect;
  const Rect reach = ui.clip_rect().grown(0, HEADER + ROW);  // the next row too, so that Tab can scroll on
  if (all.max.y < reach.min.y || all.min.y > reach.max.y) return;
  paint_header(ui, Rect::from_size(all.min, {all.width(), HEADER}), section);

  // A width of 484 gives tiles of 156 at 0, 164 and 328. The fifth sound (i = 4) is then at 164
  // across and 70 down.
  const float width = (all.width() - GAP * (COLUMNS - 1)) / COLUMNS;
  for (size_t i = 0; i < section.sounds.size(); ++i) {
    const Vec2 corner = all.min + Vec2{float(i % COLUMNS) * (width + GAP), HEADER + float(i / COLUMNS) * ROW};
    if (corner.y + TILE < reach.min.y || corner.y > reach.max.y) continue;
    const SoundboardSound& sound = *section.sounds[i];
    // The section's id is part of the tile's, since a frequently used sound is also listed in its
    // own section and the two tiles need different ids.
    draw_tile(app, ui, Rect::from_size(corner, {width, TILE}), section.id.with("sound", sound.id), sound);
  }
}

}
