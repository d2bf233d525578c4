/*
 * Checks how open_user_popout toggles the slot and when it goes to the member menu instead.
 */
#include <doctest/doctest.h>

#include "store/store.h"
#include "testing/client.h"
#include "ui/moderation/member_menu.h"
#include "ui/moderation/popout_slot.h"

TEST_CASE("a second click closes the popout, and a server's member gets the member menu instead") {
  using namespace ui::moderation::popout_slot;
  using discord::model::Snowflake;
  ::testing::Client client;
  // A reference, so the checks below see what each call did to the slot.
  const auto& slot = client.app.state<PopoutSlot>();
  const PopoutTarget stranger{.user = Snowflake{987654}, .channel = Snowflake{12}};
  open_user_popout(client.app, stranger, {});
  open_user_popout(client.app, {.user = client.app.store()->me->id, .channel = Snowflake{12}}, {});
  CHECK(ui::moderation::member_menu::is_open(client.app));
  // The member menu returns before the slot is touched, so the stranger's popout is still there.
  CHECK(bool(slot.target == stranger));
  open_user_popout(client.app, stranger, {});
  CHECK_FALSE(slot.target.has_value());
}
