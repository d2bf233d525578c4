#pragma once

#include "base/json/value.h"

// What the other channels lack: files, a poll, a reply, system lines, an application's own layout. Each adds to a
// plain message; `previous` is the one above it.
namespace demo::meetup {

void join(json::Value& message, const json::Value& previous);
void boost(json::Value& message, const json::Value& previous);
void pin_previous(json::Value& message, const json::Value& previous);
void answer_previous(json::Value& message, const json::Value& previous);

void add_files(json::Value& message, const json::Value& previous);
void add_poll(json::Value& message, const json::Value& previous);
void add_sign_up(json::Value& message, const json::Value& previous);

}
