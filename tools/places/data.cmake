make_data(places TOOL places INPUTS src/ai/ai_map_* data/Maps/*.txt AFTER earth)
