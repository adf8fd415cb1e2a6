make_data(places TOOL places INPUTS src/ai/map/* data/Maps/*.txt AFTER earth pictures models)
