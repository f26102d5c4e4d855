#pragma once
#include <string>
#include <vector>

// An error in the log fails the test, unless it contains an expected text:
// ExpectErrors("crc not match", "404").
void ExpectErrors(std::string containing);
template <class... More>
void ExpectErrors(std::string containing, More... more) {
  ExpectErrors(std::move(containing));
  ExpectErrors(more...);
}

std::vector<std::string> UnexpectedErrors();  // logged in this test
