make_data(earth TOOL earth INPUTS tools/earth/inputs/regions.* tools/earth/inputs/cities.tsv tools/earth/inputs/layers.png)
