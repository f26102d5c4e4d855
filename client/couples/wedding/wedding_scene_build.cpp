/*
 * Stores the garden that started last in the shared `Ins`, replacing any earlier one.
 */
#include "client/couples/wedding/wedding_scene_build.hpp"

CLASS(WeddingSceneBuild, LuaBehaviour);
FIELDS(WeddingSceneBuild, Ins, taizi, pangguancam, ef);
MAY_BE_NONE(WeddingSceneBuild, ef);

void WeddingSceneBuild::Start() { Ins = this; }
