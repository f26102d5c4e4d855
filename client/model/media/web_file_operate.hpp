#pragma once
#include "client/net/ears.hpp"
#include "client/protocol/records/media.hpp"

// Wraps an object of the scripts, who give its steps their bodies.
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

// Knows where the media service takes uploads and deletes: the game server tells at each entry into the
// lobby, and again after a lost line.
class WebFileOperate : public Singleton<WebFileOperate>, public Ears {
 public:
  WebFileOperate();
  void sendPHPUrlReq();
  void onphpRes(const Bytes& stream);

  std::string Ticket() const;  // which tells the server's other services who this is; empty without one

  // The same file at the media service as this device reaches it: an address from another player may name
  // any host, or one that only he can reach. Empty while there is no service.
  std::string AtService(std::string url);

  // Of a record's picture in the photo folder; empty when its `md5` is none.
  std::string GetCacheAbsFileName(std::shared_ptr<Qm::MEDIA_INFO> info);
  std::string GetCacheName(std::shared_ptr<Qm::MEDIA_INFO> info);

  // For the scripts.
  int taskslot();
  Held<WebFileOperateHandle> GetHandle(Value object);
  int OnDelFile(std::shared_ptr<Qm::MEDIA_INFO> info);
  float GetProgress(int slot);

  int beginslot = 0;
  std::string addurl, delurl;
};
