#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

// A server's events: one popup that either lists them or asks for a new one. It closes when another server is opened.
namespace ui::server_events {

void open_wizard(App&, Snowflake guild);  // users who may not create events get the list
void open_list(App&, Snowflake guild);

void draw(App&, Context&);

// The gateway's dispatches.
void event_changed(App&, json::Reader&);  // or created
void event_deleted(App&, json::Reader&);

}
