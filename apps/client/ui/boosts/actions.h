#pragma once

#include <cstddef>
#include <cstdint>

#include "app/forms.h"
#include "ui/boosts/catalogue.h"

// What the boosts page does, and which of its dialogs is open.
namespace ui::boosts {

enum class Dialog : uint8_t { None, Level, Perk, BadgePacks, Disable, Enabled, NotEnough, Apply };

struct BoostDialog {
  Snowflake guild;  // of the page
  Dialog kind = Dialog::None;
  Snowflake sku{};
  size_t level = 0;  // the index
  Opening opening{};
};

// Kept when the page closes, so that opening it again can't spend boosts twice.
struct PendingRequests {
  bool is_toggling = false, is_applying = false;
};

void show_dialog(App&, Dialog, Snowflake sku = {});
void show_level_dialog(App&, size_t index);

// Buttons call these functions, which act at the end of the frame.
void enable_perk(App&, const BoostCatalogue&, const PowerUp&);  // or says that there aren't enough boosts
void disable_perk(App&, const BoostCatalogue&, const PowerUp&);
void open_perk_settings(App&, Snowflake guild, Snowflake sku);
void open_apply_dialog(App&);
void apply_boost(App&, Snowflake guild, Snowflake slot);

}
