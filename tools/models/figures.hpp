#pragma once
#include "tools/build/build.hpp"

// Builds from content/models/figure: a controller for each body with all states that the game requests, and
// the characters of people.json, ready dressed ("models/figure/people/mika.tmpl"), for places and previews.
void BuildFigures(Build& build);
