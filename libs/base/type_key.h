#pragma once

namespace base {

// Its address names the type: typeid takes unnamed types of two files for one.
template <class T> inline char type_key;

}
