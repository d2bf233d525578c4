#include "platform/pipewire_module.h"

extern "C" [[gnu::visibility("default")]] const capture::PipewireModule talverno_pipewire;

const capture::PipewireModule talverno_pipewire{capture::pipewire::list_cameras, capture::pipewire::open_camera,
                                                capture::pipewire::pick_screen};
