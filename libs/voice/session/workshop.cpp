#include "voice/session/workshop.h"

namespace voice {

video::DecoderSetup Workshop::decoder_setup() const {
  return {.open_hardware =
              [&controls = controls, &sources = sources](std::stop_token) {
                return controls.hardware_video ? sources.open_hardware_decoder() : nullptr;
              },
          .open_software = controls.open_decoder_process.load()};
}

std::shared_ptr<share::Capture> Workshop::hold(share::Capture capture) const {
  return {new share::Capture(std::move(capture)), [threads = threads](share::Capture* ended) {
            if (!threads.start("talverno-close", [ended] { delete ended; })) delete ended;
          }};
}

}
