#pragma once

namespace thread_priority {

enum class Kind { Audio, Video };

// Gives the calling thread priority over ordinary ones, for the rest of its life. May wait for the system's answer. It
// doesn't use real-time scheduling, since a thread that exceeds the limit there gets its whole process killed. A
// refusal is logged once.
bool raise(Kind, const char* thread_name);

}
