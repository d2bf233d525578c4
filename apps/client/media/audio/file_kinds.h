#pragma once

#include <string_view>

namespace audio {

// Whether an attachment is a sound that plays in place.
bool is_audio_file(std::string_view name, std::string_view content_type = {});

}
