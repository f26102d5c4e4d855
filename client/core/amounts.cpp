/*
 * Turns large amounts into short counter texts in the player's language.
 */
#include "client/core/amounts.hpp"

#include "client/core/helper.hpp"

CLASS(Amounts, Object);

std::string Amounts::Short(std::int64_t amount) {
  SCRIPTED_STATIC(Amounts, Short, amount);
  constexpr int kTensOfThousands = 2283;
  constexpr std::int64_t kLongest = 999'999, kUnit = 10'000, kLongestInUnits = 99'999'999,
                         kMillion = 1'000'000;
  if (amount <= kLongest) return std::to_string(amount);
  // Division drops the remainder: 1,239,999 gives 123. This branch ends at 9999; from 100,000,000
  // the count is in millions and restarts at 100.
  if (amount <= kLongestInUnits) return Format(Helper::GetLanguage(kTensOfThousands), amount / kUnit);
  return Format(Helper::GetLanguage("amount_in_millions"), amount / kMillion);
}
