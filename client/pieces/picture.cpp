/*
 * Loads interface pictures by name and shows them with separate opacity: "ScenePreview" and
 * "harbour" combine "ScenePreview/harbour" with "ScenePreviewAlpha/harbour". Showing another
 * picture reuses the node's alpha component.
 */
#include "client/pieces/picture.hpp"

#include "client/core/path_manager.hpp"
#include "client/resources/resource_loader.hpp"
#include "client/ui/widgets/image_animations.hpp"

std::shared_ptr<Texture> LoadPicture(const std::string& name) {
  return Common::ResourceLoader::Load<Texture>(PathManager::Instance().GetUIPrefabPath(name + ".png"));
}

void ShowPicture(Image& image, const std::string& folder, const std::string& name) {
  image.SetTexture(LoadPicture(folder + "/" + name));
  image.node->GetOrAdd<UITextureAlpha>()->SetAlphaTexture(LoadPicture(folder + "Alpha/" + name));
}
