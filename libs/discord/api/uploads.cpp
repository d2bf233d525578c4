#include "discord/api/uploads.h"

#include <algorithm>
#include <chrono>
#include <filesystem>

#include <fmt/format.h>

#include "base/text/url.h"
#include "discord/api/send_route.h"
#include "discord/api/server.h"
#include "discord/model/error_code.h"
#include "discord/routes/messages.h"
#include "net/http_client.h"

namespace discord::http {
namespace {

using std::filesystem::path;

ApiResult<json::Value> upload_slot_entries(const std::vector<model::FileUpload>& files) {
  json::Value entries = json::list();
  for (size_t i = 0; i < files.size(); ++i) {
    const auto size = size_of(files[i]);
    if (!size) return failed(fmt::format("can't read {}", files[i].name));
    entries.push(json::object(
        {{"id", std::to_string(i)}, {"filename", files[i].name}, {"file_size", *size}, {"is_clip", false}}));
  }
  return entries;
}

ApiError worded(ApiError error) {
  if (error.status == 413 || error.code == model::error_code::FILE_TOO_BIG)
    error.text = fmt::format("Discord won't take a file this big from you here ({})", error.text);
  else if (error.text.starts_with("rate limited too many times"))
    error.text = "rate limited too many times while uploading";
  return error;
}

// The user's files must not be sent unencrypted, except to the server that the client uses.
bool is_safe(std::string_view address) {
  const auto url = text::parse_url(address);
  const auto own = text::parse_url(server::base_url());
  return url && (url->scheme == "https" || (own && origin(*url) == origin(*own)));
}

net::Task<ApiResult<void>> put_file(ApiClient api, model::FileUpload file, std::string address, Again again) {
  if (address.empty()) co_return failed(fmt::format("Discord didn't say where to upload {}", file.name));
  if (!is_safe(address))
    co_return failed(fmt::format("Discord's upload address for {} isn't secure (https)", file.name));
  net::HttpRequest request{.method = "PUT",
                           .url = std::move(address),
                           .headers = {{"Content-Type", "application/octet-stream"}},
                           .time_limit = std::chrono::milliseconds(0),
                           .longest_silence = std::chrono::seconds(120)};
  if (const auto* place = std::get_if<path>(&file.source))
    request.file = *place;
  else
    request.body = std::get<std::shared_ptr<const std::string>>(file.source);
  while (true) {
    const auto answer = co_await api.plain().send(request);
    const bool is_success = answer && answer->status >= 200 && answer->status <= 299;
    if (is_success && !is_web_page(answer->body)) co_return ApiResult<void>();
    const int status = answer && !is_success ? answer->status : 0;  // a web page isn't the storage's answer
    bool is_worth_it = status == 0 || status >= 500;
    if (!answer) co_await net::run_blocking([&] { is_worth_it = size_of(file).has_value(); });
    if (is_worth_it && co_await again({{}, status})) continue;
    if (answer) co_return failed("Discord didn't accept the upload");
    co_return failed(fmt::format("uploading {} failed ({})", file.name, answer.error().text));
  }
}

}

net::Task<ApiResult<json::Value>> upload_attachments(ApiClient api, model::Snowflake channel,
                                                     std::vector<model::FileUpload> files, Again again) {
  ApiResult<json::Value> entries;
  co_await net::run_blocking([&] { entries = upload_slot_entries(files); });  // the disk may be slow
  if (!entries) co_return std::unexpected(entries.error());
  auto slots = co_await send(api, routes::upload_slots(channel, *entries));
  while (!slots && slots.error().leaves_open() && co_await again(slots.error()))
    slots = co_await send(api, routes::upload_slots(channel, *entries));
  if (!slots) co_return std::unexpected(worded(slots.error()));
  const auto places = (*slots)["attachments"].items();
  json::Value uploaded = json::list();
  for (size_t i = 0; i < files.size(); ++i) {
    const json::Value slot = i < places.size() ? places[i] : json::Value();
    const std::string name = files[i].name;
    const auto sent = co_await put_file(api, std::move(files[i]), std::string(slot["upload_url"].text()), again);
    if (!sent) co_return std::unexpected(sent.error());
    uploaded.push(
        json::object({{"id", std::to_string(i)}, {"filename", name}, {"uploaded_filename", slot["upload_filename"]}}));
  }
  co_return uploaded;
}

}
