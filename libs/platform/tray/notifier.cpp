#include <algorithm>
#include <utility>

#include "base/log.h"
#include "base/text/utf8.h"
#include "platform/product.h"
#include "platform/tray/bus_objects.h"

namespace tray {
namespace {

using Texts = std::vector<std::string>;

constexpr char CLICK[] = "default";  // the action of a click on the notification itself

// Leaves out zeros and noncharacters, since the bus refuses a message that has one.
std::string first_characters(std::string_view whole, size_t count) {
  std::string start;
  while (count-- > 0 && !whole.empty()) {
    const char32_t character = text::take_character(whole);
    const bool is_refused =
        !character || (character & 0xFFFE) == 0xFFFE || (character >= 0xFDD0 && character <= 0xFDEF);
    text::append_utf8(start, is_refused ? U'\uFFFD' : character);
  }
  return start;
}

// Escapes the text, so that a message can't contain links or pictures.
std::string as_markup(std::string_view plain) {
  std::string markup;
  for (const char& letter : plain)
    markup += letter == '&' ? "&amp;" : letter == '<' ? "&lt;" : letter == '>' ? "&gt;" : std::string_view(&letter, 1);
  return markup;
}

Properties hints_for(const Icon& icon) {
  constexpr int32_t BITS = 8, CHANNELS = 4;
  const auto side = int32_t(icon.side);
  return {
      {"category", sdbus::Variant(std::string("im.received"))},
      {"desktop-entry", sdbus::Variant(std::string(product::PROGRAM))},
      {"suppress-sound", sdbus::Variant(true)},  // the client plays its own
      {"image-data", sdbus::Variant(sdbus::make_struct(side, side, side * CHANNELS, true, BITS, CHANNELS, icon.rgba))}};
}

}

Notifier::Notifier(sdbus::IConnection& bus, Report report)
    : report_(std::move(report)),
      service_(sdbus::createProxy(bus, bus::Name(NOTIFIER), sdbus::ObjectPath(NOTIFIER_PATH))) {
  service_->uponSignal("ActionInvoked").onInterface(NOTIFIER).call([this](uint32_t id, const std::string& action) {
    const auto tag = action == CLICK && id == shown_ ? seen_tag() : std::nullopt;
    if (tag) report_({Event::NotificationClicked, *tag});
  });
  service_->uponSignal("NotificationClosed").onInterface(NOTIFIER).call([this](uint32_t id, uint32_t) {
    if (id == shown_) shown_ = 0;
  });
  bus::listen(*service_);
}

void Notifier::show(Notification notification) {
  next_ = std::move(notification);
  ends_ = false;
  if (!is_busy_) show_next();
}

void Notifier::end() {
  next_.reset();
  is_busy_ ? void(ends_ = true) : close();
}

void Notifier::close() {
  if (!shown_) return;
  service_->callMethodAsync("CloseNotification")
      .onInterface(NOTIFIER)
      .withArguments(std::exchange(shown_, 0))
      .uponReplyInvoke([](bus::Failure) {});
}

// Asks the service each time, since it may have been replaced by another one.
void Notifier::show_next() {
  is_busy_ = true;
  service_->callMethodAsync("GetCapabilities")
      .onInterface(NOTIFIER)
      .uponReplyInvoke([this](bus::Failure error, const Texts& able_to) {
        if (!next_) return end_turn();
        const Notification notification = *std::exchange(next_, {});
        if (!error) return send(notification, std::ranges::count(able_to, "body-markup") > 0);
        log::debug("talverno::tray", "tray: nothing shows notifications: {}", error->getMessage());
        end_turn();
      });
}

void Notifier::send(const Notification& notification, bool reads_markup) {
  constexpr int32_t USUAL_TIME = -1;
  const std::string text = first_characters(notification.text, Notification::LONGEST_TEXT);
  service_->callMethodAsync("Notify")
      .onInterface(NOTIFIER)
      .withArguments(std::string(product::NAME), shown_, std::string(),
                     first_characters(notification.title, Notification::LONGEST_TITLE),
                     reads_markup ? as_markup(text) : text, Texts{CLICK, notification.button},
                     hints_for(notification.icon), USUAL_TIME)
      .uponReplyInvoke([this, tag = notification.tag](bus::Failure error, uint32_t id) {
        if (error) log::debug("talverno::tray", "tray: a notification was refused: {}", error->getMessage());
        note_shown(error ? 0 : id, tag);
        end_turn();
      });
}

void Notifier::note_shown(uint32_t id, uint64_t tag) {
  if (id != shown_)
    tag_before_.reset();
  else if (const auto seen = seen_tag())
    tag_before_ = seen;
  shown_ = id;
  tag_ = tag;
  since_ = Clock::now();
}

// The notification that a click was meant for. One that appeared just now can't have been meant.
std::optional<uint64_t> Notifier::seen_tag() const {
  constexpr std::chrono::milliseconds TIME_TO_SEE(300);
  return Clock::now() - since_ < TIME_TO_SEE ? tag_before_ : std::optional(tag_);
}

void Notifier::end_turn() {
  is_busy_ = false;
  const bool ends = std::exchange(ends_, false);
  if (next_)
    show_next();
  else if (ends)
    close();
}

}
