#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "engine/base/value.hpp"

// The environment in which the game's scripts run. In a script
//
//   Helper.GetLanguage(5)                    calls the client
//   function Helper.GetLanguage(id) ... end  replaces the method; `Helper.GetLanguage = nil` takes that back
//   body(Helper, "GetLanguage")(5)           calls what stood there before
//   Vector3(1, 2, 3), SceneInfo{ id = 3 }    create
//   RolePart.Hair                            names a member of an enumeration
//   self.anything = 1                        keeps a value with any object, for as long as that lives
//   destroy(node)                            ends an object
//   wait(0.5), wait()                        sleep in a function that runs as a routine
//
// Scripts run on the main thread only. Their errors arrive here as exceptions that name file and line.
class Script {
 public:
  // Gives the source of a module that is required.
  using Loader = std::function<std::optional<std::string>(std::string_view module)>;

  static void Start(Loader loader);
  static void Stop();  // replaced methods have their own bodies again, and kept functions are dead
  static bool IsRunning();
  static bool IsCalling();                     // a script is somewhere up the stack
  static bool Owns(const ScriptTable& table);  // false for one of scripts that have ended
  // Tells of each name that scripts first use on a class and that the name table lacks. Tests look for
  // members that FIELDS has forgotten.
  static void WatchOwnNames(std::function<void(const std::string& className, const std::string& name)> tell);

  static Value Run(std::string_view source, std::string_view name);  // its first result
  static Value Global(std::string_view name);                        // none when the scripts do not define it
  static void SetGlobal(std::string_view name, const Value& value);
};
