// A server that hangs, or a box on the way to it, may keep a line up on which nobody speaks any more. It is
// given up, and the search for a new one begins.
#include "client/net/answers.hpp"
#include "client/net/client.hpp"

namespace {

class SilentLine : public Component {
 public:
  void Update() override {
    constexpr float kPatience = Client::kPingSeconds + 20;  // each ping has an answer
    constexpr float kLongestFrame = 1;                      // a phone in a pocket hears nothing either
    auto& line = *Client::Instance().tcpClient;
    const double before = std::exchange(heard, Answers::LastHeard());
    if (before != heard || !line.IsConnected()) silence = 0;
    silence += std::min(Time::FrameUnscaled(), kLongestFrame);
    if (silence < kPatience) return;
    LogInfo("The server has been silent for long: the connection is closed.");
    line.Close();
  }

 private:
  double heard = 0;
  float silence = 0;  // seconds
};

}  // namespace

CLASS(SilentLine, Component);
