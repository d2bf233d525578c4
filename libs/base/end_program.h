#pragma once

namespace base {

// Ends the process without destroying static objects, since threads that nobody waits for may use them to the very end.
[[noreturn]] void end_program(int status);

}
