// A hung server or router may keep a connection open that carries no data. Closes it, so that the client
// reconnects.
#include "client/net/answers.hpp"
#include "client/net/client.hpp"

namespace {

class SilentLine : public Component {
 public:
  void Update() override {
    constexpr float kPatience = Client::kPingSeconds + 20;  // each ping has an answer
    constexpr float kLongestFrame = 1;  // most seconds counted per frame: a sleeping phone receives nothing
    auto& line = *Client::Instance().tcpClient;
    const double before = std::exchange(heard, Answers::LastReceivedAt());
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
