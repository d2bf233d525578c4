#pragma once

#include <functional>

// The newest client wins: it closes the one that runs already. Test windows stay out of this.
namespace single_instance {

void take_over();  // waits up to a few seconds for the other one

// How this one closes when the next one asks; called on another thread. Before that the process just ends.
void on_quit(std::function<void()>);

}
