make_data(effects TOOL sounds ARGS effects)
make_data(music TOOL sounds ARGS music)
