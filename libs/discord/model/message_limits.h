#pragma once

namespace discord::model {

struct Message;

// A message is laid out whole, so it keeps no more than the service allows, with room to spare. One whose text was cut
// says so, also when it comes back from the disk.
void keep_within_limits(Message&);

}
