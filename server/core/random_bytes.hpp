#pragma once
#include <string>

namespace Server {

std::string RandomBytes(std::size_t count);  // that nobody can guess: for keys, salts and passwords

}  // namespace Server
