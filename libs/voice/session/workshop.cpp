#include "voice/session/workshop.h"

namespace voice {

video::DecoderSetup Workshop::decoder_setup() const {
  return {.open_hardware = [&controls = controls, &sources = sources] {
    return controls.hardware_video ? sources.open_hardware_decoder() : nullptr;
  }};
}

std::shared_ptr<share::Capture> Workshop::hold(share::Capture capture) const {
  return {new share::Capture(std::move(capture)), [threads = threads](share::Capture* ended) {
            if (!threads.start("talverno-close", [ended] { delete ended; })) delete ended;
          }};
}

}
