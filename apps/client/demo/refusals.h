/*
 * Declares handlers that answer a command with a refusal, and the two texts that explain one. The
 * texts are public because other handlers refuse too: add_server sends nothing_changed(), and
 * request_answers.cpp chooses between both by what the request does.
 */
#pragma once

#include <string>

#include "backend/commands/music.h"
#include "backend/commands/requests.h"
#include "backend/commands/voice.h"
#include "backend/events/requests.h"
#include "demo/world.h"

// Refuses commands that need a real account or would change something at the service.
namespace demo {

namespace commands = backend::commands;

std::string nothing_changed();
std::string needs_account();

void refuse_raw_request(const WorldRef&, commands::HttpRequestRaw&&);
void refuse_request_with_mfa(const WorldRef&, commands::HttpRequestWithMfa&&);
void refuse_upload(const WorldRef&, commands::MultipartUpload&&);
void refuse_attachments(const WorldRef&, commands::UploadAttachments&&);

void refuse_voice(const WorldRef&, commands::UpdateVoiceState&&);
void refuse_listening_along(const WorldRef&, commands::ListenAlong&&);

}
