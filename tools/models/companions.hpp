#pragma once
#include "tools/build/build.hpp"

// Pets and babies as the game asks for them: each model with an Animator, and the controllers.
void BuildCompanions(Build& build);
