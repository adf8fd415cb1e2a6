make_data(earth TOOL earth INPUTS tools/earth/inputs/regions.png tools/earth/inputs/regions.tsv tools/earth/inputs/cities.tsv tools/earth/inputs/layers.png tools/earth/inputs/heights.png)
