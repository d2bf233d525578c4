#pragma once

namespace crash_report {

// From now on a crash writes its reason and a backtrace to the log. Call this after run_log::start.
void install();

}
