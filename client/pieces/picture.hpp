#pragma once
#include <memory>
#include <string>

class Image;
class Texture;

// Loads a picture by its name in a table: "ScenePreview/harbour".
std::shared_ptr<Texture> LoadPicture(const std::string& name);

// Shows a picture of two files: colours, and opacity in the folder + "Alpha".
void ShowPicture(Image& image, const std::string& folder, const std::string& name);
