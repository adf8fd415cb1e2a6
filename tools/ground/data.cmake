make_data(ground TOOL ground INPUTS src/graph/pixels.cpp tools/earth/inputs/*.png tools/earth/inputs/land-10m.json
  tools/earth/inputs/towns.tsv)

# It works through a billion numbers, and nothing else depends on their last digits. Those stay as they are while what
# counts most, the painter with its grids and noise, is compiled apart.
target_compile_options(ground PRIVATE -O3 -ffast-math)
set_target_properties(ground PROPERTIES DISABLE_PRECOMPILE_HEADERS ON UNITY_BUILD_MODE GROUP)
foreach(part ground lights outlines planet relief)
  set_source_files_properties(${CMAKE_CURRENT_LIST_DIR}/${part}.cpp PROPERTIES UNITY_GROUP rest)
endforeach()
