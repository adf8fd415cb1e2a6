make_data(globe TOOL globe)
