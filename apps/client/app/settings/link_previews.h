#pragma once

namespace app {

// The account's choice whether links show a card of what they lead to: app.state<LinkPreviews>().
struct LinkPreviews {
  bool shown = true;
};

}
