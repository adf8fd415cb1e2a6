make_data(skin TOOL look ARGS skin INPUTS tools/look/icons.svg)
make_data(units TOOL look ARGS units INPUTS tools/look/icons.svg tools/look/starter.tsv)
make_data(pictures TOOL look ARGS pictures INPUTS tools/look/icons.svg)
make_data(slides TOOL look ARGS slides INPUTS tools/earth/earth-night.png tools/earth/inputs/regions.png)
