#include "benchmarks/bench.hpp"
#include "client/core/rc4.hpp"
#include "client/net/frames.hpp"
#include "client/net/tcp_client.hpp"

// Counts the small messages that one thread reads per second, from
// a connection's bytes to a handler that decodes the messages.
BENCH(messages, "1/s") {
  constexpr int kCount = 20000;
  auto message = Message::New<Qm::CS_PacketEnterGameRes>();
  message->gsid = 3;
  std::string frame = *Frames::Pack(message->Encode(), Rc4::BuiltInKey()), all;
  for (int i = 0; i < kCount; ++i) all += frame;
  Qm::TCPClient client;
  int seen = 0;
  client.Dispatcher->Register<Qm::CS_PacketEnterGameRes>(
      [&](const Bytes& stream) { seen += Message::Read<Qm::CS_PacketEnterGameRes>(stream)->gsid == 3; });
  return kCount / SecondsOf([&] {
           seen = 0;
           client.Receive(all);
           while (seen < kCount) client.Run();
         });
}
