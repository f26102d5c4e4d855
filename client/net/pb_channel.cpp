/*
 * Turns messages into encrypted frames for `TCPClient`, and received frames back into messages for
 * its dispatcher. Both directions use the same key, and both report the ids to `Answers`, which
 * matches requests with replies. `Reset` must run before each new connection, as key and counter
 * belong to one connection.
 */
#include "client/net/pb_channel.hpp"

#include "client/core/rc4.hpp"
#include "client/net/answers.hpp"
#include "client/net/frames.hpp"
#include "client/net/request_number.hpp"
#include "client/net/request_recorder.hpp"
#include "client/net/tcp_client.hpp"

namespace Qm {

CLASS(PBChannel, Object);
FIELDS(PBChannel, messageIndex);

bool PBChannel::Send(const std::shared_ptr<Message>& message) {
  SCRIPTED(PBChannel, Send, message);
  return SendBuffer(Bytes(message->Encode()));
}

bool PBChannel::SendBuffer(const Bytes& bytes) {
  SCRIPTED(PBChannel, SendBuffer, bytes);
  // Checked before `Take`, so that a refused message does not use up the waiting request number.
  if (!client.CanSend() || awaitsKey) return false;
  std::string body = Frames::EncodeRequestNumber(RequestNumber::Take()) + bytes;
  body += static_cast<char>(messageIndex);
  auto frame = Frames::Pack(std::move(body), key);
  if (!frame) {
    LogError(Format("A message of {0} bytes is too long to be sent.", bytes.size()));
    return false;
  }
  if (!client.Write(std::move(*frame))) return false;
  Answers::OnSent(Frames::ReadIds(bytes));
  RequestRecorder::Record(bytes);
  // Advances only after a successful write, so dropped messages leave no gap; 255 is followed by
  // 0.
  messageIndex = (messageIndex + 1) & 0xff;
  return true;
}

void PBChannel::Handle(Bytes body) {
  Frames::Decipher(body, key);
  auto ids = Frames::ReadIds(body);
  Answers::OnReceived(ids);
  // Noted before dispatching, so that handlers can already ask which request was answered.
  RequestNumber::OnReceived(ids.number);
  // Encoding the number again tells how many bytes it took at the front: 3 for number 1, none for
  // 0.
  body.erase(0, Frames::EncodeRequestNumber(ids.number).size());
  client.Dispatcher->Dispatch(static_cast<PacketID>(ids.id1), static_cast<PacketID2>(ids.id2), body);
}

void PBChannel::SetKey(const Bytes& newKey) {
  key = newKey;
  awaitsKey = false;
}

void PBChannel::Reset() {
  SetKey(Rc4::BuiltInKey());
  messageIndex = 0;
  Answers::Forget();
}

}  // namespace Qm
