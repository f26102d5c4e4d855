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
  // Creates the target folder. An empty `url2`, the mirror, becomes `url`.
  DownloadFile(std::string url, std::string url2, std::string savePath, int size, std::uint32_t crc,
               bool uncompress);
  void SetBigDownloadParam(std::string url, std::string url2, int startpos, int endpos, bool bigfile);
  void LimitSize(int kib) { mostBytes = (std::int64_t{kib > 0 ? kib : 0} + 1) * 1024; }  // rounds up

  std::string url, url2;
  int size = 0;  // KiB; 1 or 100 if unknown
  std::string savePath;
  bool uncompress = false;              // the server sends it LZMA-compressed
  std::uint32_t crc = 0;                // checksum of the saved file; 0: not checked
  std::string md5;                      // MD5 of the saved file; empty: not checked
  std::string bigFileUrl, bigFileUrl2;  // the large server file that holds it, from startpos up to endpos
  int startpos = 0, endpos = 0;
  bool bigfile = false;
  std::int64_t mostBytes = 512 << 20;  // a larger file is an error
  double mostSeconds = 0;              // limit per attempt; 0: none while data arrives
};

}  // namespace Qm
