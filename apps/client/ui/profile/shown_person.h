#pragma once

#include <cstdint>
#include <optional>

#include "app/app.h"
#include "base/result.h"
#include "ui/profile/profile_colours.h"
#include "ui/widgets/names.h"

namespace ui::profile {

// Where a profile is shown. Each place has its own sizes and leaves some sections out.
enum class Surface : uint8_t {
  Popout,        // beside a clicked name
  Own,           // above the account panel
  Conversation,  // beside direct messages
  Full,          // the left column of the full profile
};

// The person whom a card shows, and what is known about them. Good for one pass.
struct ShownPerson {
  Surface surface{};
  User user;
  std::optional<Snowflake> guild;
  const UserProfile* profile = nullptr;   // null: not here yet, or failed
  const ProfileMember* member = nullptr;  // in that server
  const base::Error* error = nullptr;
  std::optional<Theme> theme;
  palette::Palette colours;
  Colour behind;  // behind the picture and its dot
  bool is_me = false;

  Snowflake id() const { return user.id; }
  bool is_app() const { return user.bot || user.system; }
  bool is_loading() const { return !profile && !error; }
  std::string_view name() const;
};

// Requests the profile if that wasn't done yet.
ShownPerson look_up(App&, const User&, std::optional<Snowflake> guild, Surface);

}
