#pragma once

// The names under which this program is known to the system. The uninstaller uses them, too.
namespace product {

inline constexpr char NAME[] = "TalVerno";
inline constexpr char FOLDER[] = "talverno";  // in the folders for settings, caches and data
inline constexpr char PROGRAM[] = "talverno";
inline constexpr char UNINSTALLER[] = "talverno-uninstall";
inline constexpr char SECRETS[] = "talverno";  // service name in the credential store
inline constexpr char VERSION[] = "0.4.47";

}
