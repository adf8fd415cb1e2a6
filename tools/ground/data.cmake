make_data(ground TOOL ground INPUTS src/graph/pixels.cpp tools/earth/inputs/*.png tools/earth/inputs/land-10m.json
  tools/earth/inputs/towns.tsv)

# It works through a billion numbers, and nothing else depends on their last digits.
file(GLOB sources ${CMAKE_CURRENT_LIST_DIR}/*.cpp)
set_source_files_properties(${sources} PROPERTIES COMPILE_OPTIONS "-O3;-ffast-math" SKIP_PRECOMPILE_HEADERS ON)
