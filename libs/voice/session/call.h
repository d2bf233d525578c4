/*
 * Makes calls, and the camera feeds that a call takes, behind their interfaces.
 */
#pragma once

#include <memory>

#include "voice/call/engine.h"
#include "voice/session/workshop.h"

namespace voice {

std::unique_ptr<VoiceCall> make_call(const Workshop&, CallSettings, Redraw);
std::shared_ptr<CameraFeed> make_camera_feed(std::shared_ptr<share::Capture>);

}
