#include "ui/input.h"

InputState Input;
