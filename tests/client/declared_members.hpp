#pragma once
#include <set>
#include <string>

// Returns the data members of the client's classes named `className`, as declared in headers.
const std::set<std::string>& DeclaredMembers(const std::string& className);
