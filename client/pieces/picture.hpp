#pragma once
#include <memory>
#include <string>

class Image;
class Texture;

// Pictures that windows show by a name out of a table: "ScenePreview/harbour".
std::shared_ptr<Texture> LoadPicture(const std::string& name);

// One of those that come as two: its colours, and its opacity in the folder beside them.
void ShowPicture(Image& image, const std::string& folder, const std::string& name);
