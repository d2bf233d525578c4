#pragma once

namespace base {

// The address of this variable identifies the type. typeid would take unnamed types of two files for the same one.
template <class T> inline char type_key;

}
