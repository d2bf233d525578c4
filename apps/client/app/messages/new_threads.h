#pragma once

#include <functional>
#include <string>

#include "app/app.h"
#include "local/drafts.h"

namespace toolkit {
class Context;
}

// New threads and forum posts between their form and the service. What was sent waits among the drafts of its parent
// until it is there, whatever account is on by then, and so does what Escape has closed. The next form goes on with
// what wasn't made. A form only shows all that.
namespace app {

using discord::model::Snowflake, drafts::NewThread;

std::string name_of(App&, Snowflake parent, const NewThread&);  // the one that it gets

// What the form has sent and still waits for; null: nothing.
NewThread* thread_on_its_way(App&, Snowflake parent);

// Asks the service for what the form holds, and empties that. Whoever still waits at the form is taken to the new
// thread, and finds there what they have typed since. `made` is called in the same session alone.
using Ask = std::function<void(App&, std::string key)>;  // sends what is answered under that key
using ThreadMade = std::function<void(App&, Snowflake thread, const NewThread& sent)>;
void create_thread(App&, Snowflake parent, const Ask&, const char* failure, ThreadMade made = {});

void take_up_thread(App&, Snowflake parent);  // an empty form goes on with the last one that was closed or refused

// What was made while nobody heard the answer: its first message waits in the thread's message box. In every frame.
void find_made_threads(App&, toolkit::Context&);

}
