make_data(skin TOOL look ARGS skin INPUTS tools/look/icons.svg)
