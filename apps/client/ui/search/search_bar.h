#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "ui/widgets/names.h"

// The search field of the channel's header, with the suggestions below it.
namespace ui::search {

void draw_search_bar(App&, Ui&, const Channel&);
void focus_search_bar(App&);                          // does nothing in a voice channel
bool is_field_alone(App&);                            // the search field has the keyboard, and there are no suggestions
void take_words(App&, const toolkit::Rect& results);  // what is typed on a result is the next search, not a message

}
