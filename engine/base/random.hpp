#pragma once
#include <vector>

// Random numbers, not for secrets. Thread-safe.
int Random(int from, int to);  // excludes `to`; returns `from` for an empty range
float Random(float from, float to);
std::vector<int> DistinctRandomNumbers(int count, int of);  // distinct numbers below `of`
void SeedRandom(unsigned seed);  // restarts the numbers of each thread from `seed`, for tests
