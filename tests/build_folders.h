#pragma once

// Full paths without a closing slash; the build defines them.
extern const char BuiltDataFolder[];
extern const char SourceFolder[];
