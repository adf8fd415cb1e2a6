make_data(ground TOOL ground INPUTS tools/ground/* tools/earth/inputs/*.png tools/earth/inputs/land-10m.json tools/earth/inputs/towns.tsv)
