#pragma once
// Makes animation controllers from the "clips" of an index.json: a state for each clip, and one for each
// name in its "states".
#include <functional>
#include <nlohmann/json_fwd.hpp>
#include <string>

// `modelOf` returns the model whose clip a state plays, as "models/pets/dog_1". The first clip is the
// default, unless `first` names another state.
std::string AnimationControllerXml(const nlohmann::json& clips,
                                   const std::function<std::string(const std::string& state)>& modelOf,
                                   const std::string& first = {});
std::string AnimationControllerXml(const nlohmann::json& clips, const std::string& model);
