#pragma once
// Constants shared by client and feedback service.
#include <string_view>

namespace FeedbackForm {

// Default for the client's setting "FeedbackKey" and the server's --feedback-key.
constexpr std::string_view kUsualKey = "festival26";
constexpr const char *kProduct = "Ryx", *kPath = "/feedback/api/", *kSuccess = "000000";

}  // namespace FeedbackForm
