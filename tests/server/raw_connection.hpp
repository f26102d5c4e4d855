/*
 * Speaks the server's message format directly over a TCP socket, so that a test decides when to
 * send and when to read. Requests are numbered, packed with the built-in key and written; replies
 * are read frame by frame until one of the wanted type comes. `SignIn` and `EnterAsGuest` build on
 * this to bring a connection into the game. A server that stays silent leads to an exception after
 * 20 seconds, while a closed line is reported as a null reply or, by `Ask`, as an exception.
 */
#pragma once
#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "client/core/rc4.hpp"
#include "server/core/game_server.hpp"

// A raw connection to a server: sends any message, reads at any time, and keeps the built-in cipher key.
class RawConnection {
 public:
  explicit RawConnection(int port, const char* from = "127.0.0.1") {
    timeval patience{.tv_sec = 20};
    for (int way : {SO_RCVTIMEO, SO_SNDTIMEO})
      setsockopt(handle, SOL_SOCKET, way, &patience, sizeof(patience));
    // Binding to `from` with port 0 chooses the address that the server sees, so one machine can
    // appear as several clients.
    const sockaddr_in here{AF_INET, 0, {inet_addr(from)}};
    if (bind(handle, reinterpret_cast<const sockaddr*>(&here), sizeof(here)))
      throw std::runtime_error("no address");
    sockaddr_in to{AF_INET, htons(static_cast<std::uint16_t>(port)), {htonl(INADDR_LOOPBACK)}};
    if (connect(handle, reinterpret_cast<sockaddr*>(&to), sizeof(to))) throw std::runtime_error("no server");
  }
  ~RawConnection() { close(handle); }
  RawConnection(const RawConnection&) = delete;

  template <class Request>
  void SendRequest(std::function<void(Request&)> fill = nullptr,
                   int times = 1) {  // sends all copies in one write
    // Each copy ends with the next index, so repeated copies differ in that byte. They all carry
    // the same request number.
    auto request = Message::New<Request>();
    if (fill) fill(*request);
    std::string bytes;
    while (times-- > 0)
      bytes +=
          *Frames::Pack(Frames::EncodeRequestNumber(number) + request->Encode() + static_cast<char>(index++),
                        Rc4::BuiltInKey());
    // Without MSG_NOSIGNAL, writing to a line that the server has closed would end the whole test
    // process.
    send(handle, bytes.data(), bytes.size(), MSG_NOSIGNAL);
  }
  template <class Reply>
  std::shared_ptr<Reply> Hear() {  // returns the next `Reply`; null if the server has disconnected
    // Messages of other types are counted in `heard` and then dropped, so replies must be awaited
    // in the order in which they arrive. The length in the head includes the head itself, which
    // isn't enciphered.
    for (std::string head, body; Read(head, Frames::kHead);) {
      if (!Read(body, Frames::Length(head.data()) - Frames::kHead)) break;
      ++heard;
      Frames::Decipher(body, Rc4::BuiltInKey());
      const auto ids = Frames::ReadIds(body);
      if (ids.Key() != Server::MessageKeyOf<Reply>()) continue;
      answered = ids.number;
      return Message::Read<Reply>(body);
    }
    return nullptr;
  }
  template <class Reply, class Request>
  std::shared_ptr<Reply> Ask(std::function<void(Request&)> fill = nullptr) {
    SendRequest<Request>(fill);
    auto reply = Hear<Reply>();
    if (!reply) throw std::runtime_error(std::string("the line was closed before ") + Reply::Table().name);
    return reply;
  }

  Qm::ret_error_code SignIn(const std::string& name, const std::string& password) {
    return Ask<Qm::CS_PacketLoginLoginRes, Qm::CS_PacketLoginLoginReq>([&](auto& request) {
             request.username = name;
             request.passwd = password;
             request.host = host;
           })
        ->res;
  }
  // Registers the device, signs in with the name and password received, and enters the game, in
  // that order. The same device gets the same account again, so tests that need several guests
  // must pass different ones.
  Qm::ret_error_code EnterAsGuest(int gameServer = 1, const std::string& device = "0123456789abcdef") {
    auto guest = Ask<Qm::CS_PacketLoginRegisterRes, Qm::CS_PacketLoginAutoRegisterReq>(
        [&](auto& request) { request.mac = device; });
    SignIn(guest->username, guest->passwd);
    return Ask<Qm::CS_PacketEnterGameRes, Qm::CS_PacketEnterGameReq>(
               [&](auto& request) { request.gsid = gameServer; })
        ->res;
  }
  const int handle = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  std::string host;                       // server's host name, sent at sign-in
  int heard = 0;                          // messages received
  std::int64_t number = 0, answered = 0;  // sent with each request; returned with the latest answer

 private:
  // Waits for exactly `size` bytes and returns false if the line ends before that. Interrupted
  // calls are repeated, and running into the time limit throws, so a hanging server isn't taken
  // for a closed line.
  bool Read(std::string& bytes, std::size_t size) {
    bytes.resize(size);
    ssize_t read;
    do read = recv(handle, bytes.data(), size, MSG_WAITALL);
    while (read < 0 && errno == EINTR);
    if (read < 0 && errno == EAGAIN)
      throw std::runtime_error("the server neither answers nor closes the line");
    return std::cmp_equal(read, size);
  }
  int index = 0;
};
