#pragma once
#include <memory>
#include <string>

#include "engine/base/object.hpp"
#include "engine/base/routine.hpp"
#include "engine/templates/template.hpp"

// Scenes by name: "Town" is the file "Town.scene", written like a template. Its root's children become the
// scene's top nodes.
class Scenes {
 public:
  // A scene that loads in steps. Releasing this object does not stop it.
  class Loading : public Object {
   public:
    float Progress() const { return progress; }  // 0 to 1
    bool IsDone() const { return progress >= 1; }
    const std::string& Error() const { return error; }

   private:
    friend class Scenes;
    static Routine Run(std::shared_ptr<Loading> self, std::string name, bool additive);
    float progress = 0;
    std::string error;
  };

  // Loads the scene in the next frame. Unless additive, closes all other scenes but the persistent one.
  static void Load(std::string name, bool additive = false);
  static std::shared_ptr<Loading> LoadStepwise(std::string name, bool additive = false);
  static bool IsLoading();
  static void CancelLoads();  // at a game's end: cancels pending Loads, or the next game would get them

 private:
  static std::shared_ptr<Template> Read(const std::string& name);
  static void OpenScene(const std::string& name, const Template& content, bool additive);
};
