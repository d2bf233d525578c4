#include "app/messages/picture_copy.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fstream>
#include <memory>

#include "app/file_choice.h"
#include "app/mailbox.h"
#include "app/toasts.h"
#include "base/log.h"
#include "base/result.h"
#include "base/text/encodings.h"
#include "base/text/strings.h"
#include "base/text/utf8.h"
#include "imaging/decode.h"
#include "imaging/encode.h"
#include "media/decoding/helper.h"
#include "platform/clipboard.h"
#include "toolkit/context.h"

namespace app {
namespace {

using Bytes = std::shared_ptr<const std::string>;

struct PictureCopy {
  std::string address;  // empty: nothing to do
  bool to_file = false;
  static constexpr auto lives = Lives::Program;
};

void run_and_tell(App& app, std::function<Result<void>()> work, const char* success, const char* failure) {
  run_for_anybody(app, "talverno-copy", [=](const Mailbox& post) {
    post([=, outcome = work()](App& app) {
      if (outcome) return toast(app, success);
      toast_error(app, i18n::translate_format(failure, {{"e", outcome.error().text}}));
    });
  });
}

// On a full disk an existing file of that name stays, and no half of the new one is left. A link stays a link.
Result<void> write_file(const std::filesystem::path& chosen, const std::string& bytes) {
  std::error_code is_new;
  auto path = std::filesystem::canonical(chosen, is_new);
  if (is_new) path = chosen;
  const auto unfinished = path.parent_path() / (".talverno-" + text::random_hex(8));
  std::ofstream file(unfinished, std::ios::binary);
  file << bytes;
  file.close();
  std::error_code error, ignored;
  if (file)
    std::filesystem::rename(unfinished, path, error);
  else
    error = {errno, std::generic_category()};
  if (!error) return {};
  std::filesystem::remove(unfinished, ignored);
  return std::unexpected(base::Error{std::strerror(error.value())});
}

void save(App& app, std::string_view address, Bytes bytes) {
  const auto write = [=](App& app, const std::filesystem::path& chosen) {
    run_and_tell(app, [=] { return write_file(chosen, *bytes); }, "Image saved.", "Couldn't save that image: {e}");
  };
  choose_place(app, "Save Image", picture_file_name(address, *bytes), write);
}

Result<void> to_clipboard(const std::string& bytes) {
  const auto picture = decoding::shared_helper()->picture(bytes);
  if (!picture) return std::unexpected(picture.error());
  auto png = imaging::encode_png(*picture);
  if (!png) return std::unexpected(base::Error{clipboard::NOT_CONVERTED});
  return clipboard::copy_picture(std::move(*png));
}

void ask(App& app, std::string_view address, bool to_file) {
  auto& copy = app.state<PictureCopy>();
  copy.address = address.substr(0, address.find('#'));
  copy.to_file = to_file;
}

// No decoder of ours knows this format, but it can be saved.
bool is_avif(std::string_view bytes) {
  constexpr size_t BOX_SIZE = 4;
  bytes.remove_prefix(std::min(bytes.size(), BOX_SIZE));
  return bytes.starts_with("ftypavif") || bytes.starts_with("ftypavis");
}

std::string_view without_query(std::string_view address) {
  return address.substr(0, address.find_first_of("?#"));
}

// The last part of an address as people read it: "%20" is a space. Characters that no file name may hold become "_".
std::string readable_name(std::string_view address) {
  address = without_query(address);
  std::string name = text::make_utf8(text::percent_decode(address.substr(address.rfind('/') + 1)));
  std::ranges::replace_if(name, [](unsigned char letter) { return letter < ' ' || letter == '/'; }, '_');
  return name;
}

}

void copy_picture(App& app, std::string_view address) {
  ask(app, address, false);
}

void save_picture(App& app, std::string_view address) {
  ask(app, address, true);
}

void finish_picture_copies(App& app, toolkit::Context& ctx) {
  auto& copy = app.state<PictureCopy>();
  if (copy.address.empty()) return;
  const toolkit::BytesLoad load = ctx.load_bytes(copy.address);
  if (std::holds_alternative<toolkit::Pending>(load)) return ctx.request_redraw_after(0.1);
  const std::string address = std::exchange(copy.address, {});
  const auto* loaded = std::get_if<toolkit::Bytes>(&load);
  if (!loaded) {
    const auto* failure = std::get_if<toolkit::LoadFailed>(&load);
    log::debug("talverno::media_copy", "media copy: {}: {}", without_query(address), failure ? failure->text : "");
    return toast_error(app, "Couldn't load that image.");
  }
  if (copy.to_file) return save(app, address, loaded->data);
  run_and_tell(
      app, [bytes = loaded->data] { return to_clipboard(*bytes); }, "Image copied.", "Couldn't copy that image: {e}");
}

std::string picture_file_name(std::string_view address, std::string_view bytes) {
  const std::string name = readable_name(address);
  const std::string stem = name.empty() ? "image" : name.substr(0, name.rfind('.'));
  switch (imaging::format_of(bytes)) {
  case imaging::Format::Jpeg:
    return stem + ".jpg";
  case imaging::Format::Gif:
    return stem + ".gif";
  case imaging::Format::WebP:
    return stem + ".webp";
  default:
    return stem + (is_avif(bytes) ? ".avif" : ".png");
  }
}

}
