#include "voice/share/vaapi.h"

extern "C" [[gnu::visibility("default")]] const voice::share::VaapiModule talverno_vaapi;

const voice::share::VaapiModule talverno_vaapi{voice::share::vaapi::open_encoder, voice::share::vaapi::open_decoder};
