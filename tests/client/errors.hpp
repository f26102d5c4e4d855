#pragma once
#include <string>

// An error in the log fails the test. One that provokes some names a part of each; "" stands for all.
void ExpectErrors(std::string containing);
