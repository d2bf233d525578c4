#pragma once

#include <cstdint>
#include <optional>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

// The small popouts around a call share one slot, so that at most one of them is open.
namespace ui::moderation::popout_slot {

struct PopoutTarget {
  enum Kind : uint8_t { CallControls, User, Stream } kind = User;
  discord::model::Snowflake user{}, channel{};  // as far as the kind has them
  bool operator==(const PopoutTarget&) const = default;
};

struct PopoutSlot {
  std::optional<PopoutTarget> target;  // none: closed
  toolkit::Rect anchor{};
  uint64_t opened_in = 0;  // the frame, whose click must not close it again
};

// The same target again closes it. A known user in a server's channel gets the member menu instead.
void open_user_popout(App&, const PopoutTarget&, const toolkit::Rect& anchor);

}
