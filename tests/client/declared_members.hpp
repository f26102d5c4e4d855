#pragma once
#include <set>
#include <string>

// The data members of the client's classes of that name, as their headers declare them.
const std::set<std::string>& DeclaredMembers(const std::string& className);
