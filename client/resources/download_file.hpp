#pragma once
#include <cstdint>
#include <string>

#include "client/core/callbacks.hpp"

namespace Common {
using ParamCallBack = Callback<void(Value)>;
}

namespace Qm {

// One file to fetch.
class DownloadFile : public Object {
 public:
  DownloadFile() = default;
  // Makes the folder of the target. Without a mirror the address serves as its own.
  DownloadFile(std::string url, std::string url2, std::string savePath, int size, std::uint32_t crc,
               bool uncompress);
  void SetBigDownloadParam(std::string url, std::string url2, int startpos, int endpos, bool bigfile);
  void EndsAt(int kib) {
    mostBytes = (std::int64_t{kib > 0 ? kib : 0} + 1) * 1024;
  }  // however it was rounded

  std::string url, url2;
  int size = 0;  // KiB; callers that do not know it say 1 or 100
  std::string savePath;
  bool uncompress = false;              // comes in the LZMA framing
  std::uint32_t crc = 0;                // of the file as it is saved; 0: not checked
  std::string md5;                      // likewise; empty: not checked
  std::string bigFileUrl, bigFileUrl2;  // the large server file that holds it, from startpos up to endpos
  int startpos = 0, endpos = 0;
  bool bigfile = false;
  std::int64_t mostBytes = 512 << 20;  // a server that sends more has failed
  double mostSeconds = 0;              // of one attempt; 0: as long as it gets on
};

}  // namespace Qm
