#include "media_files/module.h"

extern "C" [[gnu::visibility("default")]] const media_files::MediaModule talverno_media;

const media_files::MediaModule talverno_media{
    media_files::in_module::open_video, media_files::in_module::open_video_from, media_files::in_module::open_sound,
    media_files::in_module::open_sound_from};
