#pragma once

#include <array>
#include <optional>
#include <string_view>

#include "ui/server_settings/rights.h"
#include "ui/settings_frame/page.h"

// How many emoji, stickers and sounds the guild of the open settings may have, and who may change them.
namespace ui::server_settings {

struct Slots {
  std::array<size_t, 4> by_level;  // of boosts
  std::string_view feature;        // a server that has it
  size_t with_feature;             // has that many
};

inline constexpr Slots EMOJI_SLOTS{{50, 100, 150, 250}, "MORE_EMOJI", 200};  // as many again for animated ones
inline constexpr Slots STICKER_SLOTS{{5, 15, 30, 60}, "MORE_STICKERS", 60};
inline constexpr Slots SOUND_SLOTS{{8, 24, 36, 48}, "MORE_SOUNDBOARD", 96};

bool may_upload_expressions(const store::Store&, Snowflake guild);
bool may_manage(App&, const std::optional<User>& uploader);

uint8_t boost_level(App&);
size_t all_slots(App&, const Slots&);
size_t free_slots(App&, const Slots&, size_t used);

// The level, its free slots and the button to upload. True: the button was clicked.
bool draw_slots_header(App&, Ui&, const Slots&, size_t used, const char* upload, bool is_uploading);

// A row for each higher level. `gain` has the gaps {more} and {total}.
void draw_boost_levels(App&, Ui&, const Slots&, const char* gain);

// Asks, and runs `confirmed` after a yes.
void ask_to_delete(App&, const char* title, std::string_view name, app::Action confirmed);

}
