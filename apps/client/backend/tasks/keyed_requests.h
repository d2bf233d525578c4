#pragma once

#include "backend/commands/requests.h"
#include "backend/task_context.h"

// Requests with a key: each is answered by one RequestDone with that key, whatever happens.
namespace backend {

net::Task<ApiResult<std::string>> outcome(TaskContext, commands::HttpRequest);  // without the event

net::Task<> http_request_task(TaskContext, commands::HttpRequest);
net::Task<> catch_up_task(TaskContext, commands::CatchUp);
net::Task<> raw_request_task(TaskContext, commands::HttpRequestRaw);
net::Task<> mfa_request_task(TaskContext, commands::HttpRequestWithMfa);
net::Task<> multipart_request_task(TaskContext, commands::MultipartUpload);
net::Task<> upload_attachments_task(TaskContext, commands::UploadAttachments);

}
