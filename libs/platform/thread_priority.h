#pragma once

namespace thread_priority {

enum class Kind { Audio, Video };

// Lets the calling thread go before ordinary ones for the rest of its life. May wait for the system's answer.
// Not real time: a thread that overruns that class's limit has its whole process killed. A refusal is logged once.
bool raise(Kind, const char* thread_name);

}
