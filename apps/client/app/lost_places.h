#pragma once

#include "app/app.h"
#include "base/result.h"
#include "discord/model/snowflake.h"

namespace discord::routes {
struct Call;
}

// Notices of loss. Whoever stands in a server, a channel or a thread that is taken from them is told in one line where
// it went. What they were writing in such a place, open or not, is in that notice, which comes back at every start
// until they have closed it or are let in again. Nobody is told of what they have left or deleted themselves, as far as
// this client knows, unless a message of theirs didn't get there, nor of an outage, which ends by itself.
namespace app {

// Beside the open view: its settings or its call are open. To be said in every frame.
void stand_in(App&, discord::model::Snowflake place);

void tell_lost_places(App&, toolkit::Context&);  // in every frame, once the view has left what is gone

// Something written there was refused. Of a place that was lost meanwhile, that notice tells, and has the words.
void toast_refused_words(App&, discord::model::Snowflake channel, const char* failure, const base::Error&);

// Whatever the user asks of the service, and what it has refused.
void note_parting(App&, const discord::routes::Call&);
void take_back_parting(App&, const discord::routes::Call&);

}
