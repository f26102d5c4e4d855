#pragma once
#include <vector>

// Chance, for what need not be secret. Any thread.
int Random(int from, int to);  // up to, but not including `to`; `from` when there is nothing between them
float Random(float from, float to);
std::vector<int> RandomDraws(int count, int of);  // different numbers from 0 on
void SeedRandom(unsigned seed);                   // the same numbers again on each thread, for tests
