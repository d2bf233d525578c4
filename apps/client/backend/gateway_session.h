#pragma once

#include <string>

#include "backend/task_context.h"

namespace presence {
class Presence;
}

namespace backend {

net::Task<> run_gateway_session(TaskContext, presence::Presence&, std::string token);

}
