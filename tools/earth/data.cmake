make_data(earth TOOL earth INPUTS src/nav/* src/state/map/*raster* src/world/landing*
  tools/earth/inputs/regions.png tools/earth/inputs/regions.tsv tools/earth/inputs/cities.tsv
  tools/earth/inputs/layers.png tools/earth/inputs/heights.png tools/earth/inputs/climate.png)
