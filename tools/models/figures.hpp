#pragma once
#include "tools/build/build.hpp"

// From content/models/figure: a controller for each body with all states by which the game asks for a clip,
// and the people of people.json, ready dressed ("models/figure/people/mika.tmpl"), who stand about in places
// and previews.
void BuildFigures(Build& build);
