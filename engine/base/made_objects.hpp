#pragma once
#include <memory>

class Object;

namespace reflect {

// The share of an object that a script has made, for a client that holds such objects by shares. None for the
// client's own, and while no scripts run.
inline std::shared_ptr<Object> (*ShareOfMade)(Object*) = nullptr;

}  // namespace reflect
