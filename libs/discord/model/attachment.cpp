#include "discord/model/attachment.h"

#include <algorithm>

#include "base/json/record.h"
#include "base/text/strings.h"
#include "discord/model/flags.h"

namespace discord::model {

constexpr json::Fields attachment_fields{
    json::field<&Attachment::id>("id"),
    json::field<&Attachment::filename>("filename"),
    json::field<&Attachment::url>("url"),
    json::field<&Attachment::proxy_url>("proxy_url"),
    json::nullable<&Attachment::content_type>("content_type"),
    json::field<&Attachment::width>("width"),
    json::field<&Attachment::height>("height"),
    json::field<&Attachment::size>("size"),
    json::nullable<&Attachment::placeholder>("placeholder"),
    json::nullable<&Attachment::description>("description"),
    json::nullable<&Attachment::title>("title"),
    json::field<&Attachment::flags>("flags"),
};

std::string name_of(const Attachment& attachment) {
  if (attachment.title.empty()) return attachment.filename;
  const size_t ending = std::min(attachment.filename.rfind('.'), attachment.filename.size());
  return attachment.title + attachment.filename.substr(ending);
}

bool is_image(const Attachment& attachment) {
  if (!attachment.content_type.empty()) return attachment.content_type.starts_with("image/");
  constexpr std::string_view ENDINGS[] = {".png", ".jpg", ".jpeg", ".gif", ".webp"};
  return text::has_ending(attachment.filename, ENDINGS);
}

bool is_spoiler(const Attachment& attachment) {
  return (attachment.flags & attachment_flag::SPOILER) || attachment.filename.starts_with("SPOILER_");
}

const json::Table Attachment::table = json::table<attachment_fields>;

}
