#pragma once
#include <vector>

#include "pv/races/persona.h"

// Prints the cast and what is wrong with it. Whether a race and a tour can be drawn from it.
bool checkCast(const std::vector<pv::races::Persona>& cast);
