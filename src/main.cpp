#include "core/start_up.h"

int main(int argc, char** argv) { return RunGame(argc, argv); }
