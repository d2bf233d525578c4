#pragma once

#include <deque>
#include <vector>

#include "calls/voice_call.h"
#include "ui/widgets/names.h"

// The last five minutes of a call's ping.
namespace ui::call {

using PingHistory = std::deque<voice_call::PingSample>;

uint32_t ping_chart_scale(const PingHistory&);  // the milliseconds at the top
std::vector<Vec2> ping_chart_points(const PingHistory&, voice_call::Time now, const Rect& plot, uint32_t scale);

void draw_ping_chart(Ui&, const PingHistory&);

}
