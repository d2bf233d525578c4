#include "imaging/drawings.h"

extern "C" [[gnu::visibility("default")]] imaging::RenderLottie* const talverno_lottie;

imaging::RenderLottie* const talverno_lottie = imaging::in_module::render;
