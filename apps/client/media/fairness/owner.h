#pragma once

#include <cstdint>
#include <string_view>

#include "discord/model/snowflake.h"

// Fair queues. By whose doing a file is loaded. Whatever waits for a place waits only for what the same owner has asked
// of us.
namespace media {

enum class Owner : uint64_t { Me };

Owner owner_of(discord::model::Snowflake person);

// Whoever posted what is being drawn; else whom an address of the service names, or another address's host. For the
// interface thread.
Owner owner_of(std::string_view address);

// While it lives, all that is asked for is this person's doing.
class PostedBy {
 public:
  explicit PostedBy(discord::model::Snowflake person);
  ~PostedBy();
  PostedBy(const PostedBy&) = delete;

 private:
  const Owner before_;
};

}
