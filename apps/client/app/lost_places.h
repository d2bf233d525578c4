#pragma once

#include "app/app.h"
#include "base/result.h"
#include "discord/model/snowflake.h"

namespace discord::routes {
struct Call;
}

// Notices of loss. When a server, channel or thread that the user is in is taken from them, one line says what
// happened. Whatever they were writing there, open or not, is kept in that notice, which comes back at every start
// until they close it or are let in again. There is no notice for an outage, which ends by itself, nor for places that
// they left or deleted themselves, unless a message of theirs didn't get there.
namespace app {

// Notes a place that the user is in beside the open view, since its settings or its call are open. Call it in every
// frame.
void stand_in(App&, discord::model::Snowflake place);

void tell_lost_places(App&, toolkit::Context&);  // in every frame, once the view has left what is gone

// Something written there was refused. If the place has been lost meanwhile, its notice says so and keeps the words.
void toast_refused_words(App&, discord::model::Snowflake channel, const char* failure, const base::Error&);

// Called with all that the user asks of the service, to note which places they leave or delete; and with what it
// refused.
void note_place_left(App&, const discord::routes::Call&);
void take_back_place_left(App&, const discord::routes::Call&);

}
