#pragma once

#include "backend/task_context.h"

namespace backend {

// For a change that the interface shows already. It must be one that may be repeated: as long as nobody knows whether
// the service took it, it is sent again, for as long as there is no connection. Those of one path go in their order.
net::Task<ApiResult<void>> carry_out(TaskContext, discord::http::Request);

// Without an answer, or with one that says nothing about the request.
bool may_be_carried_out(const discord::http::ApiError&);

}
