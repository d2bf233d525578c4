#include "app/events/captcha_events.h"

#include "app/events/message_events.h"
#include "app/toasts.h"
#include "text/i18n.h"

namespace app {
namespace {

void friend_failed(App& app) {
  toast_error(app, i18n::translate_format("Couldn't add friend: {error}",
                                          {{"error", i18n::translate("Discord wanted a captcha")}}));
}

}

void message_wants_captcha(App& app, const events::MessageCaptcha& event) {
  const std::string_view why = i18n::translate(
      "Discord wants a captcha for this message, and TalVerno couldn't complete it. Try again, or send it once from "
      "Discord itself.");
  send_failed(app, {event.message.channel_id, event.message.nonce, std::string(why)});
}

void friend_wants_captcha(App& app, const events::FriendRequestCaptcha&) {
  friend_failed(app);
}

void named_friend_wants_captcha(App& app, const events::FriendRequestByNameCaptcha&) {
  friend_failed(app);
}

}
