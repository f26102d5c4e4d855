#pragma once
#include <string>
#include <vector>

// Errors in the log fail a test, except those that contain an expected text: ExpectErrors("crc not match",
// "404").
void ExpectErrors(std::string containing);
template <class... More>
void ExpectErrors(std::string containing, More... more) {
  ExpectErrors(std::move(containing));
  ExpectErrors(more...);
}

std::vector<std::string> UnexpectedErrors();  // returns unexpected errors logged in this test
