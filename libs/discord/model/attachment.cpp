#include "discord/model/attachment.h"

#include "base/json/record.h"
#include "base/text/strings.h"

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
};

bool is_image(const Attachment& attachment) {
  if (!attachment.content_type.empty()) return attachment.content_type.starts_with("image/");
  constexpr std::string_view ENDINGS[] = {".png", ".jpg", ".jpeg", ".gif", ".webp"};
  return text::has_ending(attachment.filename, ENDINGS);
}

const json::Table Attachment::table = json::table<attachment_fields>;

}
