#include "demo/refusals.h"

#include "backend/events/media.h"
#include "backend/events/shop.h"
#include "text/i18n.h"

namespace demo {
namespace {

namespace events = backend::events;

using i18n::translate;

std::unexpected<base::Error> refusal(std::string_view text) {
  return std::unexpected(base::Error{std::string(text)});
}

void refuse_change(const World& world, std::string&& key) {
  world.events.send(events::RequestDone{std::move(key), refusal(nothing_changed())});
}

}

std::string nothing_changed() {
  return std::string(translate(events::DEMO_CHANGES_NOTHING));
}

std::string needs_account() {
  return std::string(translate("Needs a real account (this is the demo)."));
}

void change_no_role(const WorldRef& world, commands::ChangeMemberRole&& change) {
  world->events.send(events::InfoToast{nothing_changed()});
  world->events.send(events::RequestDone{std::move(change.key), {}});
}

void refuse_raw_request(const WorldRef& world, commands::HttpRequestRaw&& command) {
  refuse_change(*world, std::move(command.request.key));
}

void refuse_request_with_reason(const WorldRef& world, commands::HttpRequestWithReason&& command) {
  refuse_change(*world, std::move(command.request.key));
}

void refuse_request_with_mfa(const WorldRef& world, commands::HttpRequestWithMfa&& command) {
  refuse_change(*world, std::move(command.request.key));
}

void refuse_upload(const WorldRef& world, commands::MultipartUpload&& command) {
  refuse_change(*world, std::move(command.key));
}

void refuse_attachments(const WorldRef& world, commands::UploadAttachments&& command) {
  refuse_change(*world, std::move(command.key));
}

void refuse_gifs(const WorldRef& world, commands::FetchGifs&& asked) {
  world->events.send(events::GifsLoaded{
      std::move(asked.query),
      refusal(translate("GIFs come from Discord, so they need a real account (this is the demo)."))});
}

void refuse_quests(const WorldRef& world, commands::FetchQuests&&) {
  world->events.send(events::QuestsLoaded{
      refusal(translate("Quests come from Discord, so they need a real account (this is the demo)."))});
}

void refuse_shop(const WorldRef& world, commands::FetchShop&&) {
  world->events.send(events::ShopLoaded{
      refusal(translate("The Shop comes from Discord, so it needs a real account (this is the demo)."))});
}

void show_no_subscriptions(const WorldRef& world, commands::FetchSubscriptions&&) {
  world->events.send(events::SubscriptionsLoaded{});
}

void refuse_voice(const WorldRef& world, commands::UpdateVoiceState&&) {
  world->events.send(events::ErrorToast{std::string(translate("Voice needs a real account (this is the demo)."))});
}

void refuse_listening_along(const WorldRef& world, commands::ListenAlong&&) {
  world->events.send(
      events::ErrorToast{std::string(translate("Listen Along needs a real account (this is the demo)."))});
}

}
