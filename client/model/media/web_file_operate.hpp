#pragma once
#include "client/net/ears.hpp"
#include "client/protocol/records/media.hpp"

// Wraps a script object; the scripts implement its steps.
class WebFileOperateHandle : public Object {
 public:
  void Destroy();
  bool isValible();
  bool OnDelFile(std::shared_ptr<Qm::MEDIA_INFO> info);
  void OnDownFinish(int slot);
  void OnDelFinish(int slot);
  void OnUpFinish(int slot);

  Value _handle;
};

// Holds the media service's addresses for uploads and deletions, which the game server sends on entering the
// lobby and after reconnecting.
class WebFileOperate : public Singleton<WebFileOperate>, public Ears {
 public:
  WebFileOperate();
  void sendPHPUrlReq();
  void onphpRes(const Bytes& stream);

  std::string Ticket() const;  // identifies the player to the server's other services; may be empty

  // The same path at this device's media service address: URLs from other players may name any host, or one
  // unreachable from here. Empty without a service.
  std::string AtService(std::string url);

  // A record's picture in the photo folder; empty for an invalid `md5`.
  std::string GetCacheAbsFileName(std::shared_ptr<Qm::MEDIA_INFO> info);
  std::string GetCacheName(std::shared_ptr<Qm::MEDIA_INFO> info);

  // For scripts only.
  int taskslot();
  Held<WebFileOperateHandle> GetHandle(Value object);
  int OnDelFile(std::shared_ptr<Qm::MEDIA_INFO> info);
  float GetProgress(int slot);

  int beginslot = 0;
  std::string addurl, delurl;
};
