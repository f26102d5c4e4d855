#pragma once
#include <string>

namespace Server {

std::string RandomBytes(std::size_t count);  // unpredictable: for keys, salts and passwords

}  // namespace Server
