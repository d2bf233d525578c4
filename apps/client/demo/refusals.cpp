/*
 * Turns down commands that the demo can't carry out. Commands with a key get a RequestDone that
 * holds an error, so whoever waits for that key still gets an answer. Voice and Listen Along show
 * an error toast instead. Nothing in World changes.
 */
#include "demo/refusals.h"

#include "text/i18n.h"

namespace demo {
namespace {

namespace events = backend::events;

using i18n::translate;

// Takes the key out of the command; the handlers are handed the command as an rvalue and don't use
// it afterwards.
void refuse(const World& world, std::string&& key) {
  world.events.send(events::RequestDone{std::move(key), std::unexpected(base::Error{needs_account()})});
}

}

std::string nothing_changed() {
  return std::string(translate(events::DEMO_CHANGES_NOTHING));
}

// refuse sends this text, and request_answers.cpp uses it for requests that only ask for
// something.
std::string needs_account() {
  return std::string(translate("Needs a real account (this is the demo)."));
}

void refuse_raw_request(const WorldRef& world, commands::HttpRequestRaw&& command) {
  refuse(*world, std::move(command.request.key));
}

void refuse_request_with_mfa(const WorldRef& world, commands::HttpRequestWithMfa&& command) {
  refuse(*world, std::move(command.request.key));
}

void refuse_upload(const WorldRef& world, commands::MultipartUpload&& command) {
  refuse(*world, std::move(command.key));
}

void refuse_attachments(const WorldRef& world, commands::UploadAttachments&& command) {
  refuse(*world, std::move(command.key));
}

void refuse_voice(const WorldRef& world, commands::UpdateVoiceState&&) {
  world->events.send(events::ErrorToast{std::string(translate("Voice needs a real account (this is the demo)."))});
}

void refuse_listening_along(const WorldRef& world, commands::ListenAlong&&) {
  world->events.send(
      events::ErrorToast{std::string(translate("Listen Along needs a real account (this is the demo)."))});
}

}
