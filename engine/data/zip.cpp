/*
 * Reads ZIP archives from a file or from memory, and writes new ones in memory, with minizip and
 * zlib. Opening an archive lists its entries through minizip, whose callbacks work on a Cursor. To
 * read an entry, minizip finds where its data starts, and a stream then takes the bytes straight
 * from the shared source, in place or through zlib. So streams need the lock just while they are
 * opened, and may outlive the archive. For writing, Add appends entries to a string, and Finish
 * must follow to complete it.
 */
#include "engine/data/zip.hpp"

#include <fcntl.h>
#include <minizip/unzip.h>
#include <minizip/zip.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

#include <algorithm>
#include <mutex>
#include <stdexcept>
#include <utility>

#include "engine/base/text.hpp"
#include "engine/data/file_limit.hpp"

struct ZipArchive::Bytes {
  virtual ~Bytes() = default;
  // Returns fewer bytes than asked at the end of the source or on an error. Streams call it
  // without the mutex, so it must not move a shared position.
  virtual std::size_t Read(std::uint64_t from, char* buffer, std::size_t size) const = 0;
  std::uint64_t size = 0;
  std::mutex mutex;  // guards the library's handle, which has one current entry
};

namespace {

struct FileBytes : ZipArchive::Bytes {
  explicit FileBytes(const std::string& path)
      : file(open(FileLimit::PathToRead(path).c_str(), O_RDONLY | O_CLOEXEC)) {
    struct stat about{};
    if (file < 0 || fstat(file, &about) != 0) throw std::runtime_error(path + " cannot be read");
    size = static_cast<std::uint64_t>(about.st_size);
  }
  ~FileBytes() override { close(file); }
  std::size_t Read(std::uint64_t from, char* buffer, std::size_t count) const override {
    std::size_t done = 0;
    while (done < count) {
      auto got = pread(file, buffer + done, count - done, static_cast<off_t>(from + done));
      if (got <= 0) break;
      done += static_cast<std::size_t>(got);
    }
    return done;
  }
  int file;
};

struct MemoryBytes : ZipArchive::Bytes {
  explicit MemoryBytes(std::string bytes) : data(std::move(bytes)) { size = data.size(); }
  std::size_t Read(std::uint64_t from, char* buffer, std::size_t count) const override {
    return from < data.size() ? data.copy(buffer, count, static_cast<std::size_t>(from)) : 0;
  }
  std::string data;
};

// Input or output of the ZIP library, with its position.
struct Cursor {
  // One of the two is set: `bytes` to read an archive, `written` to write one.
  ZipArchive::Bytes* bytes = nullptr;
  std::string* written = nullptr;
  std::uint64_t position = 0;
  std::uint64_t Size() const { return bytes ? bytes->size : written->size(); }

  // The library reads the directory byte by byte, so this reads a page at a time.
  std::size_t Read(char* buffer, std::size_t count) {
    constexpr std::size_t kPage = 4096;
    if (count > kPage) return bytes->Read(position, buffer, count);
    // Reloads unless the page holds the whole range. With a page from 0 to 4096, 4 bytes at 4094
    // would reach 4098, so a new page starts at 4094.
    if (position < pageStart || position + count > pageStart + page.size()) {
      page.resize(kPage);
      // Shrinks the page to what was read, so near the end copy returns less than `count`.
      page.resize(bytes->Read(pageStart = position, page.data(), kPage));
    }
    return page.copy(buffer, count, position - pageStart);
  }
  std::string page;
  std::uint64_t pageStart = 0;
};

// Lets minizip work on a Cursor instead of a file. The open callback hands back the cursor, which
// the other callbacks get as their stream, so it must stay at its address until the handle is
// closed.
zlib_filefunc64_def Functions(Cursor* cursor) {
  zlib_filefunc64_def calls{};
  calls.opaque = cursor;
  calls.zopen64_file = [](voidpf opaque, const void*, int) -> voidpf { return opaque; };
  calls.zread_file = [](voidpf, voidpf stream, void* buffer, uLong size) -> uLong {
    auto& c = *static_cast<Cursor*>(stream);
    std::size_t got = c.bytes ? c.Read(static_cast<char*>(buffer), size) : 0;
    c.position += got;
    return got;
  };
  calls.zwrite_file = [](voidpf, voidpf stream, const void* buffer, uLong size) -> uLong {
    auto& c = *static_cast<Cursor*>(stream);
    // Grows the string if needed. The library also goes back to fill in the sizes and checksum in
    // an entry's header, which overwrites bytes.
    if (c.written->size() < c.position + size) c.written->resize(c.position + size);
    std::copy_n(static_cast<const char*>(buffer), size,
                c.written->begin() + static_cast<std::ptrdiff_t>(c.position));
    c.position += size;
    return size;
  };
  calls.ztell64_file = [](voidpf, voidpf stream) -> ZPOS64_T {
    return static_cast<Cursor*>(stream)->position;
  };
  calls.zseek64_file = [](voidpf, voidpf stream, ZPOS64_T offset, int origin) -> long {
    auto& c = *static_cast<Cursor*>(stream);
    std::uint64_t to = offset + (origin == ZLIB_FILEFUNC_SEEK_CUR   ? c.position
                                 : origin == ZLIB_FILEFUNC_SEEK_END ? c.Size()
                                                                    : 0);
    if (to > c.Size()) return -1;
    c.position = to;
    return 0;
  };
  calls.zclose_file = [](voidpf, voidpf) { return 0; };
  calls.zerror_file = [](voidpf, voidpf) { return 0; };
  return calls;
}

struct Reader {
  Cursor cursor;
  unzFile file = nullptr;
  // Closes the handle while the cursor still exists, as members are destroyed after this body.
  ~Reader() {
    if (file) unzClose(file);
  }
};

// Reads an uncompressed entry in place.
struct StoredStream : ZipStream {
  std::size_t Read(char* buffer, std::size_t count) override {
    // Limits the count to the rest of the entry, so a read at its end returns 0.
    count = static_cast<std::size_t>(std::min<std::uint64_t>(count, size - position));
    if (bytes->Read(start + position, buffer, count) != count)
      throw std::runtime_error("the ZIP archive ends early");
    position += count;
    return count;
  }
  bool CanSeek() const override { return true; }
  void Seek(std::uint64_t to) override {
    if (to > size) throw std::out_of_range("no such place in the ZIP entry");
    position = to;
  }
  std::uint64_t Position() const override { return position; }
  std::shared_ptr<ZipArchive::Bytes> bytes;
  std::uint64_t start = 0, size = 0, position = 0;
};

struct PackedStream : ZipStream {
  PackedStream() : in(1 << 15) {
    // The negative window size means raw deflate data without a zlib header, as ZIP entries hold
    // it.
    if (inflateInit2(&zlib, -MAX_WBITS) != Z_OK) throw std::runtime_error("zlib did not start");
  }
  ~PackedStream() override { inflateEnd(&zlib); }
  std::size_t Read(char* buffer, std::size_t count) override {
    // zlib counts the buffer in 32 bits, so one call returns at most 1 GiB, even if more is left.
    count =
        static_cast<std::size_t>(std::min<std::uint64_t>({count, size - position, std::uint64_t{1} << 30}));
    zlib.next_out = reinterpret_cast<Bytef*>(buffer);
    zlib.avail_out = static_cast<uInt>(count);
    while (zlib.avail_out > 0) {
      if (zlib.avail_in == 0) {
        // Takes the next of the entry's packed bytes, but none of what follows them in the
        // archive. If nothing comes, inflate soon reports an error, which ends the loop.
        std::size_t got = bytes->Read(start, in.data(),
                                      static_cast<std::size_t>(std::min<std::uint64_t>(in.size(), packed)));
        start += got, packed -= got;
        zlib.next_in = reinterpret_cast<Bytef*>(in.data());
        zlib.avail_in = static_cast<uInt>(got);
      }
      uInt before = zlib.avail_out;
      int result = inflate(&zlib, Z_NO_FLUSH);
      // The stream may end only together with the requested bytes; an earlier end means that the
      // entry is shorter than its size says.
      if (result != Z_OK && !(result == Z_STREAM_END && zlib.avail_out == 0))
        throw std::runtime_error("damaged data in a ZIP entry");
      if (zlib.avail_out == before && zlib.avail_in == 0 && packed == 0)
        throw std::runtime_error("a ZIP entry ends early");
    }
    sum = static_cast<std::uint32_t>(crc32_z(sum, reinterpret_cast<const Bytef*>(buffer), count));
    position += count;
    // The sum covers the whole entry, so it is compared when the last byte has been read.
    if (count && position == size && sum != wantedSum)
      throw std::runtime_error("a ZIP entry has another checksum than it says");
    return count;
  }
  bool CanSeek() const override { return false; }
  void Seek(std::uint64_t) override { throw std::logic_error("a compressed ZIP entry is read forward only"); }
  std::uint64_t Position() const override { return position; }
  std::shared_ptr<ZipArchive::Bytes> bytes;
  std::vector<char> in;
  z_stream zlib{};
  std::uint64_t start = 0, packed = 0, size = 0, position = 0;
  std::uint32_t sum = 0, wantedSum = 0;
};

}  // namespace

std::string ZipStream::ReadAll() {
  std::string all;
  std::size_t block = 1 << 16;
  // A short read marks the end, so an entry of exactly 65536 bytes takes a second read, which
  // returns 0.
  for (std::size_t got = block; got == block;) {
    std::size_t before = all.size();
    all.resize(before + block);
    got = Read(all.data() + before, block);
    all.resize(before + got);
  }
  return all;
}

// Names that differ just in case or slashes get the same key, such as Maps\A.txt and maps/a.txt.
// Find expects a key in this form.
std::string ZipArchive::Key(std::string_view name) { return Replace(Lower(name), "\\", "/"); }

std::shared_ptr<ZipArchive> ZipArchive::Open(const std::string& path) {
  return std::shared_ptr<ZipArchive>(new ZipArchive(std::make_shared<FileBytes>(path)));
}

std::shared_ptr<ZipArchive> ZipArchive::FromMemory(std::string bytes) {
  return std::shared_ptr<ZipArchive>(new ZipArchive(std::make_shared<MemoryBytes>(std::move(bytes))));
}

ZipArchive::ZipArchive(std::shared_ptr<Bytes> source) : bytes(std::move(source)) {
  auto opened = std::make_shared<Reader>();
  reader = opened;
  opened->cursor.bytes = bytes.get();
  auto calls = Functions(&opened->cursor);
  opened->file = unzOpen2_64("", &calls);
  if (!opened->file) throw std::runtime_error("this is no ZIP archive");
  unz_global_info64 about{};
  unzGetGlobalInfo64(opened->file, &about);
  if (about.number_entry == 0) return;
  std::string longest(65536, '\0');  // maximum length of a name
  int result = unzGoToFirstFile(opened->file);
  for (std::uint64_t i = 0; i < about.number_entry && result == UNZ_OK;
       ++i, result = unzGoToNextFile(opened->file)) {
    unz_file_info64 info{};
    unz64_file_pos place{};
    if (unzGetCurrentFileInfo64(opened->file, &info, longest.data(), longest.size(), nullptr, 0, nullptr,
                                0) != UNZ_OK ||
        unzGetFilePos64(opened->file, &place) != UNZ_OK)
      break;
    std::string name(longest, 0, info.size_filename);
    bool isFolder = name.ends_with('/') || name.ends_with('\\');
    // emplace keeps the first of several equal keys. Folders get no key, so Find doesn't return
    // them, but they do take an index.
    if (!isFolder) keys.emplace(Key(name), entries.size());
    entries.push_back({std::move(name), info.uncompressed_size, isFolder, info.compression_method == 0});
    // `places` runs parallel to `entries`: one index serves both.
    places.push_back({place.pos_in_zip_directory, place.num_of_file, info.compressed_size,
                      static_cast<std::uint32_t>(info.crc)});
  }
  // Also catches a loop that broke off at an unreadable entry.
  if (entries.size() != about.number_entry)
    throw std::runtime_error("the ZIP archive's list of files is damaged");
}

std::optional<std::size_t> ZipArchive::Find(std::string_view key) const {
  auto found = keys.find(std::string(key));
  return found == keys.end() ? std::nullopt : std::optional(found->second);
}

// Finds where the entry's data begins, which depends on its local header. The last argument of the
// opening call, 1, opens it raw, without unpacking. The lock spans all steps, as they rely on the
// handle's current entry.
std::uint64_t ZipArchive::DataOffset(std::size_t index) const {
  auto& place = places.at(index);
  std::scoped_lock lock(bytes->mutex);
  auto* file = static_cast<Reader*>(reader.get())->file;
  unz64_file_pos position{place.directory, place.number};
  int method = 0;
  if (unzGoToFilePos64(file, &position) != UNZ_OK || unzOpenCurrentFile2(file, &method, nullptr, 1) != UNZ_OK)
    throw std::runtime_error("the ZIP entry " + entries[index].name + " is damaged");
  std::uint64_t offset = unzGetCurrentFileZStreamPos64(file);
  unzCloseCurrentFile(file);
  return offset;
}

std::unique_ptr<ZipStream> ZipArchive::Open(std::size_t index) const {
  auto& entry = entries.at(index);
  std::uint64_t start = DataOffset(index);
  if (entry.isStored) {
    auto stream = std::make_unique<StoredStream>();
    stream->bytes = bytes;
    stream->start = start;
    stream->size = entry.size;
    return stream;
  }
  auto stream = std::make_unique<PackedStream>();
  stream->bytes = bytes;
  stream->start = start;
  stream->packed = places[index].packed;
  stream->size = entry.size;
  stream->wantedSum = places[index].sum;
  return stream;
}

std::string ZipArchive::Read(std::size_t index) const {
  // The claimed size may be wrong: allocates a usual size first, and more as data arrives.
  constexpr std::uint64_t kUsualGrowth = 8;
  const std::uint64_t held = std::min(places.at(index).packed, bytes->size);
  auto stream = Open(index);
  // An entry of 1000 packed bytes that claims 1 GB starts with 8000 bytes, and one that claims
  // 3000 with exactly 3000. A stored entry can't need more than it takes up in the archive.
  std::string all(std::min(entries[index].size, entries[index].isStored ? held : held * kUsualGrowth), '\0');
  all.resize(stream->Read(all.data(), all.size()));
  // Reads the rest if the entry expands more than 8 times, or if the first call stopped at 1 GiB.
  if (all.size() < entries[index].size) all += stream->ReadAll();
  return all;
}

std::optional<std::string> ZipArchive::Read(std::string_view key) const {
  auto index = Find(key);
  return index ? std::optional(Read(*index)) : std::nullopt;
}

// The library keeps a pointer to `cursor`, which points to `bytes`, so both live on the heap at a
// fixed address.
struct ZipWriter::State {
  std::string bytes;
  Cursor cursor;
  zipFile file = nullptr;
};

ZipWriter::ZipWriter() : state(std::make_unique<State>()) {
  state->cursor.written = &state->bytes;
  auto calls = Functions(&state->cursor);
  state->file = zipOpen2_64("", APPEND_STATUS_CREATE, nullptr, &calls);
}

ZipWriter::~ZipWriter() {
  // Finish leaves null here; otherwise the archive is closed to free the handle.
  if (state->file) zipClose(state->file, nullptr);
}

void ZipWriter::Add(const std::string& name, std::string_view data, bool compress) {
  if (name.empty() || name.size() > 65000) throw std::invalid_argument("no name for a ZIP entry");
  zip_fileinfo info{};
  // In the DOS format the day takes the lowest 5 bits and the month follows: 1 + (1 << 5) = 0x21,
  // with year 0 for 1980. The fixed date keeps the output independent of the clock.
  info.dosDate = 0x21 << 16;  // 1 January 1980
  if (zipOpenNewFileInZip64(state->file, name.c_str(), &info, nullptr, 0, nullptr, 0, nullptr,
                            compress ? Z_DEFLATED : 0, Z_DEFAULT_COMPRESSION,
                            data.size() >= 0xFFFFFFFF) != ZIP_OK ||
      zipWriteInFileInZip(state->file, data.data(), static_cast<unsigned>(data.size())) != ZIP_OK ||
      zipCloseFileInZip(state->file) != ZIP_OK)
    throw std::runtime_error("the ZIP entry " + name + " could not be written");
}

std::string ZipWriter::Finish() {
  // Closing writes the list of entries, without which the archive can't be opened. The handle is
  // cleared first, so that the destructor doesn't close it again, even after a failure.
  if (zipClose(std::exchange(state->file, nullptr), nullptr) != ZIP_OK)
    throw std::runtime_error("the ZIP archive could not be closed");
  return std::move(state->bytes);
}
