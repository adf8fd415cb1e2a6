# What keeps compiling quick: the standard headers are read once, and every clone and worktree shares one cache.

find_program(CCACHE ccache)
if(CCACHE)
  # The cache sees paths below the root as relative ones, and must be told that a precompiled header is harmless.
  # It neither runs the preprocessor a second time nor reads that header's 70 MB anew for every file. What is edited
  # while it is compiled isn't remembered, or the new text would stand for the old program ever after.
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
    CCACHE_INODECACHE=1 CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
endif()

# Only headers from outside, which never change. Sources still include what they use.
set(STANDARD_HEADERS <algorithm> <array> <atomic> <bitset> <cmath> <condition_variable> <cstdint> <cstring> <deque>
  <functional> <list> <map> <memory> <mutex> <optional> <set> <span> <string> <string_view> <thread> <unordered_map>
  <unordered_set> <vector>)

# precompiled(NAME HEADERS headers ... LIBRARIES libraries ...) makes what targets with the same libraries, and so the
# same options, take with "REUSE_FROM NAME".
function(precompiled name)
  cmake_parse_arguments(WITH "" "" "HEADERS;LIBRARIES" ${ARGN})
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/empty.cpp CONTENT "")
  add_library(${name} OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/empty.cpp)
  target_link_libraries(${name} ${WITH_LIBRARIES})
  target_precompile_headers(${name} PRIVATE ${WITH_HEADERS})
endfunction()

# grouped(VARIABLE sources ...) makes sources that each include two dozen files of one room, since reading the headers
# costs more than compiling what stands behind them. So the private names of a room are unique in it, whatever the shelf.
function(grouped variable)
  set(groups "")  # not those of an earlier call
  foreach(source ${ARGN})
    cmake_path(RELATIVE_PATH source BASE_DIRECTORY ${CMAKE_SOURCE_DIR}/src)
    string(REGEX MATCH "^[a-z]+(/view)?" folder ${source})
    string(REPLACE "/" "_" folder "src_${folder}")
    list(APPEND folders ${folder})
    list(APPEND sources_of_${folder} ${source})
  endforeach()
  list(REMOVE_DUPLICATES folders)
  foreach(folder ${folders})
    # A few more in each rather than a small one at the end.
    list(LENGTH sources_of_${folder} count)
    math(EXPR number "1 + (${count} - 7) / 24")
    math(EXPR size "(${count} + ${number} - 1) / ${number}")
    set(number 0)
    while(sources_of_${folder})
      list(SUBLIST sources_of_${folder} 0 ${size} members)
      list(REMOVE_ITEM sources_of_${folder} ${members})
      list(TRANSFORM members REPLACE "(.+)" "#include \"\\1\"\n")
      list(JOIN members "" text)
      math(EXPR number "${number} + 1")
      set(group ${CMAKE_BINARY_DIR}/groups/${folder}_${number}.cpp)
      file(CONFIGURE OUTPUT ${group} CONTENT "${text}")
      list(APPEND groups ${group})
    endwhile()
  endforeach()
  set(${variable} ${groups} PARENT_SCOPE)
endfunction()
