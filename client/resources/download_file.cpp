#include "client/resources/download_file.hpp"

#include <filesystem>

#include "engine/device/files.hpp"

namespace Qm {

RECORD(DownloadFile);
CONSTRUCTOR(DownloadFile, std::string, std::string, std::string, int, std::uint32_t, bool);
FIELDS(DownloadFile, url, url2, size, savePath, uncompress, crc, md5, bigFileUrl, bigFileUrl2, startpos,
       endpos, bigfile);

DownloadFile::DownloadFile(std::string url, std::string url2, std::string savePath, int size,
                           std::uint32_t crc, bool uncompress)
    : url(std::move(url)), size(size), savePath(std::move(savePath)), uncompress(uncompress), crc(crc) {
  this->url2 = url2.empty() ? this->url : std::move(url2);
  if (auto folder = std::filesystem::path(this->savePath).parent_path(); !folder.empty())
    Files::MakeFolder(folder.string());
}

void DownloadFile::SetBigDownloadParam(std::string url, std::string url2, int startpos, int endpos,
                                       bool bigfile) {
  SCRIPTED(DownloadFile, SetBigDownloadParam, url, url2, startpos, endpos, bigfile);
  bigFileUrl = std::move(url);
  bigFileUrl2 = std::move(url2);
  this->startpos = startpos;
  this->endpos = endpos;
  this->bigfile = bigfile;
}

}  // namespace Qm
