#pragma once
// What client and feedback service agree on beside the names of their form fields.
#include <string_view>

namespace FeedbackForm {

// Unless the client's setting "FeedbackKey" and the server's --feedback-key name another.
constexpr std::string_view kUsualKey = "festival26";
constexpr const char *kProduct = "Ryx", *kPath = "/feedback/api/", *kSuccess = "000000";

}  // namespace FeedbackForm
