#pragma once
#include <memory>

class Object;

namespace reflect {

// Returns the shared_ptr of an object that a script has made. Null for the client's own objects, and while no
// scripts run.
inline std::shared_ptr<Object> (*ShareOfMade)(Object*) = nullptr;

}  // namespace reflect
