# The data folder that the game reads: data/ as it stands, and what the programs in tools/ make.
# A folder tools/NAME holds a program; its data.cmake, where there is one, calls make_data.

file(GLOB TOOL_FOLDERS CONFIGURE_DEPENDS tools/*)
set(TOOLS)
foreach(folder ${TOOL_FOLDERS})
  file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp)
  if(sources)
    get_filename_component(name ${folder} NAME)
    add_executable(${name} ${sources})
    target_link_libraries(${name} game)
    target_precompile_headers(${name} REUSE_FROM standard_headers)
    # Their headers cost more than they do.
    set_target_properties(${name} PROPERTIES UNITY_BUILD ON UNITY_BUILD_BATCH_SIZE 12)
    list(APPEND TOOLS ${name})
  endif()
endforeach()

if(NOT DATA_FROM AND (SANITIZE OR CMAKE_BUILD_TYPE STREQUAL Debug))
  set(DATA_FROM ${CMAKE_SOURCE_DIR}/build/data)
endif()
if(DATA_FROM)
  set(DATA_FOLDER ${DATA_FROM})
  file(CREATE_LINK ${DATA_FROM} ${CMAKE_BINARY_DIR}/data SYMBOLIC)  # where the game looks for it
  add_custom_target(data)
  return()
endif()

set(DATA_FOLDER ${CMAKE_BINARY_DIR}/data)
set(STAMPS ${CMAKE_BINARY_DIR}/stamps)
file(MAKE_DIRECTORY ${DATA_FOLDER} ${STAMPS})

file(GLOB_RECURSE WRITTEN CONFIGURE_DEPENDS data/*)
add_custom_command(OUTPUT ${STAMPS}/written
  COMMAND ${CMAKE_SOURCE_DIR}/tools/dev/copy_data.sh ${CMAKE_SOURCE_DIR}/data ${DATA_FOLDER} ${STAMPS}/written
  DEPENDS ${WRITTEN} ${CMAKE_SOURCE_DIR}/tools/dev/copy_data.sh
  COMMENT "Copying the data folder")
add_custom_target(data_written DEPENDS ${STAMPS}/written)
add_custom_target(data ALL)
add_dependencies(data data_written)

# make_data(NAME TOOL program [ARGS ...] [INPUTS files ...] [AFTER names ...])
# runs "program SOURCE_ROOT DATA_FOLDER ARGS" when the program's own sources or an input changed. Inputs are paths below
# the root; among them are the parts of the game that decide what the program writes.
function(make_data name)
  cmake_parse_arguments(MAKE "" "TOOL" "ARGS;INPUTS;AFTER" ${ARGN})
  file(GLOB inputs CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tools/${MAKE_TOOL}/*.cpp ${CMAKE_SOURCE_DIR}/tools/${MAKE_TOOL}/*.h)
  foreach(pattern ${MAKE_INPUTS})
    file(GLOB_RECURSE found CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${pattern})
    list(APPEND inputs ${found})
  endforeach()
  list(TRANSFORM MAKE_AFTER PREPEND ${STAMPS}/)
  add_custom_command(OUTPUT ${STAMPS}/${name}
    COMMAND ${MAKE_TOOL} ${CMAKE_SOURCE_DIR} ${DATA_FOLDER} ${MAKE_ARGS}
    COMMAND ${CMAKE_COMMAND} -E touch ${STAMPS}/${name}
    DEPENDS ${inputs} ${MAKE_AFTER}
    COMMENT "Making ${name}")
  add_custom_target(data_${name} DEPENDS ${STAMPS}/${name})
  add_dependencies(data_${name} ${MAKE_TOOL} data_written)
  add_dependencies(data data_${name})
endfunction()

file(GLOB MAKERS CONFIGURE_DEPENDS tools/*/data.cmake)
foreach(maker ${MAKERS})
  include(${maker})
endforeach()
