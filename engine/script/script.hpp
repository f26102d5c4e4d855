#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "engine/base/value.hpp"

// The environment in which the game's scripts run. In a script
//
//   Helper.GetLanguage(5)                    calls the client
//   function Helper.GetLanguage(id) ... end  replaces the method; `Helper.GetLanguage = nil` undoes it
//   body(Helper, "GetLanguage")(5)           calls the replaced function
//   Lantern = class(Lamp)                    makes a class, whose functions can be replaced, too
//   Vector3(1, 2, 3), SceneInfo{ id = 3 }    create
//   RolePart.Hair                            names a member of an enumeration
//   self.anything = 1                        stores a value on any object, while that exists
//   destroy(node)                            ends an object
//   wait(0.5), wait()                        sleep in a function that runs as a routine
//
// Scripts run on the main thread only. Their errors become exceptions that name file and line.
class Script {
 public:
  // Returns the source of a required module.
  using Loader = std::function<std::optional<std::string>(std::string_view module)>;

  static void Start(Loader loader);
  static void Stop();  // restores replaced methods; script functions held by the client die
  static bool IsRunning();
  static bool IsCallingClient();               // true if called from a script
  static bool Owns(const ScriptTable& table);  // false once its scripts were stopped
  // Calls `tell` for names that scripts use, but a class lacks. Tests use it to find members missing in
  // FIELDS.
  static void WatchUnknownNames(
      std::function<void(const std::string& className, const std::string& name)> tell);

  static Value Run(std::string_view source, std::string_view name);  // returns the first result
  static Value Global(std::string_view name);                        // none if undefined
  static void SetGlobal(std::string_view name, const Value& value);
  // Calls a function that may `wait`: then the result is the rest of it, as a routine.
  static Value CallSteps(ScriptFunction& steps, const std::vector<Value>& arguments);
};
