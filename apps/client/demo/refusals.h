#pragma once

#include <string>

#include "backend/commands/media.h"
#include "backend/commands/music.h"
#include "backend/commands/requests.h"
#include "backend/commands/servers.h"
#include "backend/commands/shop.h"
#include "backend/commands/voice.h"
#include "backend/events/requests.h"
#include "demo/world.h"

// What only a real account has, and what would change something at the service.
namespace demo {

namespace commands = backend::commands;

std::string nothing_changed();
std::string needs_account();

template <class Command> void change_nothing(const WorldRef& world, Command&&) {
  world->events.send(backend::events::InfoToast{nothing_changed()});
}

void change_no_role(const WorldRef&, commands::ChangeMemberRole&&);  // it stays as the interface shows it

void refuse_raw_request(const WorldRef&, commands::HttpRequestRaw&&);
void refuse_request_with_reason(const WorldRef&, commands::HttpRequestWithReason&&);
void refuse_request_with_mfa(const WorldRef&, commands::HttpRequestWithMfa&&);
void refuse_upload(const WorldRef&, commands::MultipartUpload&&);
void refuse_attachments(const WorldRef&, commands::UploadAttachments&&);

void refuse_gifs(const WorldRef&, commands::FetchGifs&&);
void refuse_quests(const WorldRef&, commands::FetchQuests&&);
void refuse_shop(const WorldRef&, commands::FetchShop&&);
void show_no_subscriptions(const WorldRef&, commands::FetchSubscriptions&&);
void refuse_voice(const WorldRef&, commands::UpdateVoiceState&&);
void refuse_listening_along(const WorldRef&, commands::ListenAlong&&);

}
