make_data(models TOOL models INPUTS src/platform/fbx_records.cpp tools/earth/inputs/cities.tsv)
