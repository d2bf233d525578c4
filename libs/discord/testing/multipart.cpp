#include "discord/testing/multipart.h"

#include "base/json/parse.h"
#include "discord/testing/world.h"
#include "net/headers.h"

namespace discord::testing {
namespace {

// A parameter of a Content-Disposition header: form-data; name="file"; filename="cake.png"
std::string parameter(std::string_view header, std::string_view name) {
  const std::string opening = " " + std::string(name) + "=\"";
  const size_t start = header.find(opening);
  if (start == header.npos) return {};
  header.remove_prefix(start + opening.size());
  return std::string(header.substr(0, header.find('"')));
}

}

MultipartForm read_multipart(std::string_view body) {
  MultipartForm form;
  const std::string boundary = "\r\n" + std::string(body.substr(0, body.find("\r\n")));
  for (size_t end; (end = body.find(boundary)) != body.npos; body.remove_prefix(end + 2)) {
    std::string part(body.substr(0, end));
    const auto head = net::take_head(part);
    if (!head) continue;
    const std::string_view disposition = net::find_header(head->headers, "content-disposition").value_or("");
    const std::string field = parameter(disposition, "name"), file_name = parameter(disposition, "filename");
    const std::string type(net::find_header(head->headers, "content-type").value_or(""));
    if (!file_name.empty())
      form.files.push_back({field, file_name, type, std::move(part)});
    else if (field == "payload_json")
      form.fields = merged(form.fields, json::parse(part).value_or(json::Value()));
    else
      form.fields.set(field, std::move(part));
  }
  return form;
}

}
