#pragma once

namespace base {

// Static objects stay as they are, since threads that nobody waits for may use them to the very last.
[[noreturn]] void end_program(int status);

}
