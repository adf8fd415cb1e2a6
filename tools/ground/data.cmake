make_data(ground TOOL ground INPUTS src/graph/pixels.cpp tools/earth/inputs/*.png tools/earth/inputs/land-10m.json
  tools/earth/inputs/towns.tsv)
