#pragma once

namespace crash_report {

// A crash leaves its reason and a backtrace in the log. After run_log::start.
void install();

}
