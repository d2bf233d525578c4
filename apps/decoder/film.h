#pragma once

#include "media/decoding/wire.h"

// Reads one film, or one sound, for as long as the client wants more of it (media/decoding/film.h).
void serve_film(decoding::Wire&);
