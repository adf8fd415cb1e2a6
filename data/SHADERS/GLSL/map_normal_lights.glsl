#version 120
// The ground seen from close by, with its relief.
#include "ground"
#include "slopes"
