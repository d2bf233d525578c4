#pragma once

#include <cstdint>
#include <string_view>

#include "discord/model/snowflake.h"

// Fair queues. Who caused a file to be loaded. Many files of one owner hold up that owner's other files, but nobody
// else's.
namespace media {

enum class Owner : uint64_t { Me };

Owner owner_of(discord::model::Snowflake person);

// The person who posted what is being drawn; otherwise the person or thing that an address of the service names, or the
// host of any other address. For the interface thread.
Owner owner_of(std::string_view address);

// While it lives, every file that is asked for counts as this person's.
class PostedBy {
 public:
  explicit PostedBy(discord::model::Snowflake person);
  ~PostedBy();
  PostedBy(const PostedBy&) = delete;

 private:
  const Owner before_;
};

}
