/*
 * Learns the media service's addresses from the game server, then uses them to redirect photo URLs
 * and names the pictures' cache files. sendPHPUrlReq asks for the upload and the deletion address,
 * and onphpRes stores each answer. AtService and Ticket both read the upload address, so they
 * return empty text until that answer has come. The cache names don't depend on the service.
 */
#include "client/model/media/web_file_operate.hpp"

#include "client/core/dir_container.hpp"
#include "client/protocol/messages/media.hpp"
#include "engine/base/held.hpp"
#include "engine/device/files.hpp"

using namespace Qm;

CLASS(WebFileOperate, LuaObjectBase);
FIELDS(WebFileOperate, beginslot, addurl, delurl);
RECORD(WebFileOperateHandle);
FIELDS(WebFileOperateHandle, _handle);

namespace {
constexpr int kAddress = 4338, kAddressAtHome = 8306;

std::size_t PathStart(const std::string& url) {
  constexpr std::string_view kBeforeHost = "://";
  const auto scheme = url.find(kBeforeHost);
  return scheme == url.npos ? url.npos : url.find('/', scheme + kBeforeHost.size());
}
}  // namespace

WebFileOperate::WebFileOperate() { Listen<CS_PacketGetPhpSvrInfoRes>({this, &WebFileOperate::onphpRes}); }

void WebFileOperate::sendPHPUrlReq() {
  SCRIPTED(WebFileOperate, sendPHPUrlReq);
  // Each answer repeats its mode, so the two may arrive in either order.
  for (auto mode : {MEDIA_MODE::MEDIA_UPLOAD, MEDIA_MODE::MEDIA_DEL})
    Client::Send<CS_PacketGetPhpSvrInfoReq>([&](auto& request) { request.mode = mode; });
}

void WebFileOperate::onphpRes(const Bytes& stream) {
  SCRIPTED(WebFileOperate, onphpRes, stream);
  auto answer = Message::Read<CS_PacketGetPhpSvrInfoRes>(stream);
  if (!Helper::CheckServerErrorCode(answer->res) || answer->ip.empty())
    return;  // this server has no media service
  // Addresses in the local network have their own text form. Both forms are filled with the IP,
  // the port and the script's name, in this order.
  const auto form =
      answer->ip.starts_with("192.168") ? Helper::GetLanguage(kAddressAtHome) : Helper::GetLanguage(kAddress);
  const auto address = Format(form, answer->ip, answer->port, answer->phpname);
  if (answer->mode == MEDIA_MODE::MEDIA_DEL) delurl = address;
  if (answer->mode == MEDIA_MODE::MEDIA_UPLOAD) addurl = address;
}

// The text after the last slash. Without a slash, `rfind` gives `npos`, and adding 1 wraps to 0,
// so the whole text is returned.
std::string WebFileOperate::Ticket() const { return addurl.substr(addurl.rfind('/') + 1); }

std::string WebFileOperate::AtService(std::string url) {
  SCRIPTED(WebFileOperate, AtService, url);
  const auto own = PathStart(addurl), other = PathStart(url);
  return own == addurl.npos || other == url.npos ? "" : addurl.substr(0, own) + url.substr(other);
}

std::string WebFileOperate::GetCacheAbsFileName(std::shared_ptr<MEDIA_INFO> info) {
  SCRIPTED(WebFileOperate, GetCacheAbsFileName, info);
  // Lower case gives one file name however the MD5 is spelled: player 42 with "AB..." gets
  // "42ab....jpg". The MD5 check keeps other text out of the path.
  return Files::IsMd5(Held(info)->md5) ? Format("{0}{1}.jpg", info->usersn, Lower(info->md5)) : "";
}

std::string WebFileOperate::GetCacheName(std::shared_ptr<MEDIA_INFO> info) {
  SCRIPTED(WebFileOperate, GetCacheName, info);
  const auto name = GetCacheAbsFileName(info);
  return name.empty() ? "" : RoleData::StandFilePath(Files::Join(DirContainer::Instance().photo(), name));
}

int WebFileOperate::taskslot() {
  SCRIPTED(WebFileOperate, taskslot);
  // Counts up before returning, so the first slot is 1 and 0 is never handed out at the start.
  return ++beginslot;
}

Held<WebFileOperateHandle> WebFileOperate::GetHandle(Value object) {
  SCRIPTED(WebFileOperate, GetHandle, object);
  auto wrapped = std::make_shared<WebFileOperateHandle>();
  wrapped->_handle = object;
  return wrapped;
}

int WebFileOperate::OnDelFile(std::shared_ptr<MEDIA_INFO> info) {
  SCRIPTED(WebFileOperate, OnDelFile, info);
  return taskslot();
}

float WebFileOperate::GetProgress(int slot) {
  SCRIPTED(WebFileOperate, GetProgress, slot);
  return 1;
}

void WebFileOperateHandle::Destroy() {
  SCRIPTED(WebFileOperateHandle, Destroy);
  // Lets go of the script object; isValible is false from then on.
  _handle = {};
}

bool WebFileOperateHandle::isValible() {
  SCRIPTED(WebFileOperateHandle, isValible);
  return !_handle.IsNone();
}

bool WebFileOperateHandle::OnDelFile(std::shared_ptr<MEDIA_INFO> info) {
  SCRIPTED(WebFileOperateHandle, OnDelFile, info);
  return false;
}

void WebFileOperateHandle::OnDownFinish(int slot) { SCRIPTED(WebFileOperateHandle, OnDownFinish, slot); }
void WebFileOperateHandle::OnDelFinish(int slot) { SCRIPTED(WebFileOperateHandle, OnDelFinish, slot); }
void WebFileOperateHandle::OnUpFinish(int slot) { SCRIPTED(WebFileOperateHandle, OnUpFinish, slot); }
