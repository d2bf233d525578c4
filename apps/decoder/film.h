#pragma once

#include "media/decoding/wire.h"

// Decodes one film or one sound, until the client has had enough of it (media/decoding/film.h).
void serve_film(decoding::Wire&);
