#pragma once
#include <memory>
#include <string>

#include "engine/base/object.hpp"
#include "engine/base/routine.hpp"
#include "engine/templates/template.hpp"

// Scenes by name: "Town" is the file "Town.scene", written like a template. What its first element holds
// becomes the scene's top nodes.
class Scenes {
 public:
  // A step-wise load. Letting go of it does not stop it.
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

  // With the next frame. Unless it is additive, all other scenes but the persistent one end.
  static void Load(std::string name, bool additive = false);
  static std::shared_ptr<Loading> LoadStepwise(std::string name, bool additive = false);
  static bool IsLoading();
  static void DropLoads();  // at a game's end: what it has still asked for does not come into the next one

 private:
  static std::shared_ptr<Template> Read(const std::string& name);
  static void Place(const std::string& name, const Template& content, bool additive);
};
