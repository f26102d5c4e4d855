#pragma once
#include "tools/build/build.hpp"

// Builds pets and babies as the game loads them: each model with an Animator, and controllers.
void BuildCompanions(Build& build);
