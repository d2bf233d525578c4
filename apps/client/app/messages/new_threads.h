#pragma once

#include <functional>
#include <string>

#include "app/app.h"
#include "local/drafts.h"

namespace toolkit {
class Context;
}

// New threads and forum posts, between their form and the service. What was sent stays in the parent channel's draft
// until the thread is made, even if the account changes, and so does what was typed in a form that Escape has closed.
// The next form begins with what wasn't made. The form itself only shows all that.
namespace app {

using discord::model::Snowflake, drafts::NewThread;

std::string name_of(App&, Snowflake parent, const NewThread&);  // the name that it will get

// The thread that the form has sent and still waits for; null: none.
NewThread* thread_on_its_way(App&, Snowflake parent);

// Sends what the form holds, and empties the form. A user who is still waiting there is taken to the new thread, and
// finds there what they have typed since. `made` is only called in the same session.
using Ask = std::function<void(App&, std::string key)>;  // sends the request that is answered under that key
using ThreadMade = std::function<void(App&, Snowflake thread, const NewThread& sent)>;
void create_thread(App&, Snowflake parent, const Ask&, const char* failure, ThreadMade made = {});

void take_up_thread(App&, Snowflake parent);  // an empty form goes on with the last one that was closed or refused

// In every frame. Finds threads that were made though the answer was lost, and puts their first message into their
// message box.
void find_made_threads(App&, toolkit::Context&);

}
