/*
 * Runs HTTP transfers on libcurl's multi interface. HttpStream blocks its caller: its methods call
 * State::Step until the answer or some data has come, while libcurl calls ReceiveHeader and
 * ReceiveBody from within that step. Errors are stored in `failure` and thrown later by Check,
 * outside libcurl's callbacks. HttpCall runs such a stream in a Job on a background thread and
 * lets its owner poll atomic counters; the plain results may be read once `done` is set.
 */
#include "engine/http/http.hpp"

#include <curl/curl.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <mutex>

#include "engine/base/background.hpp"
#include "engine/base/log.hpp"
#include "engine/base/text.hpp"
#include "engine/data/file_limit.hpp"

namespace {

// Timeouts use real time, even when tests set the game's clock.
using Clock = std::chrono::steady_clock;

const std::string kLocal = "file:///";
constexpr long kTrickle = 100;  // bytes a second; anything slower counts as a stall
// Size of the library's buffers. A fast connection may fill a hundred in one step, before they are read.
constexpr long kLibraryBuffer = 64 * 1024;

// The static is initialized once, even if several threads arrive together, and its result is kept,
// so later calls throw as well after a failed start.
void StartLibrary() {
  static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
  if (started != CURLE_OK) throw HttpError("the HTTP library did not start");
}

// The fields {"a", "1 2"} and {"b", "x"} give "a=1%202&b=x". A space becomes %20, not a plus sign.
std::string UrlEncodeFields(const std::vector<std::pair<std::string, std::string>>& fields) {
  std::string body;
  for (auto& [name, value] : fields)
    body += (body.empty() ? "" : "&") + UrlEncode(name) + "=" + UrlEncode(value);
  return body;
}

}  // namespace

std::string UrlEncode(std::string_view text) {
  std::string result;
  for (char c : text) {
    bool plain =
        (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || std::strchr("-_.~", c);
    // strchr also finds the string's closing zero, so a zero byte would pass as plain without the
    // second test. Other bytes are written as two hex digits each: "é" in UTF-8 becomes "%C3%A9".
    // The cast matters where char is signed, since a negative index would result.
    if (plain && c)
      result += c;
    else
      (result += '%') += {"0123456789ABCDEF"[static_cast<unsigned char>(c) >> 4], "0123456789ABCDEF"[c & 15]};
  }
  return result;
}

// libcurl keeps its open connections in the multi handle, so requests that share this object can
// reuse them.
HttpConnection::HttpConnection() {
  StartLibrary();
  multi = curl_multi_init();
}
HttpConnection::~HttpConnection() { curl_multi_cleanup(static_cast<CURLM*>(multi)); }

// Everything that belongs to one transfer. libcurl holds pointers to this object and to `why`, so
// it must stay at one address while the transfer exists.
struct HttpStream::State {
  HttpRequest request;
  CURL* easy = nullptr;
  CURLM* multi = nullptr;
  curl_slist* headers = nullptr;
  curl_mime* form = nullptr;
  char why[CURL_ERROR_SIZE] = "";

  char* target = nullptr;  // the reader's buffer
  std::size_t room = 0;
  std::string waiting;  // received data for later reads
  // How much of `waiting` has been read already.
  std::size_t taken = 0;
  // `answered` means that the final headers or a part of the body have come; `ended` means that no
  // more data will.
  bool answered = false, ended = false;
  std::string answer;  // status line and headers
  std::string failure;
  // Time of the last progress in either direction, from which Step measures its timeouts.
  Clock::time_point quietSince = Clock::now();
  bool started = false;
  // The atomic members are the ones that other threads touch, through Abort and UploadProgress.
  std::atomic<bool> aborted = false;
  std::atomic<std::int64_t> uploaded = 0, uploadSize = 0;

  // Also runs when Prepare threw halfway, with some handles still null. The easy handle must leave
  // the multi handle before either is cleaned up, and the form and headers are freed after the
  // easy handle that uses them. A shared connection's multi handle stays open.
  ~State() {
    if (multi && easy) curl_multi_remove_handle(multi, easy);
    curl_easy_cleanup(easy);
    if (!request.connection) curl_multi_cleanup(multi);
    curl_mime_free(form);
    curl_slist_free_all(headers);
  }

  template <class T>
  void Set(CURLoption option, T value) {
    if (curl_easy_setopt(easy, option, value) != CURLE_OK)
      throw HttpError("the HTTP library refused a setting");
  }

  void Prepare();
  void PreparePost();
  void Step();
  // Leaves with an answer or throws: a transfer that ended without one has set `failure`.
  void WaitForAnswer() {
    while (!answered && !ended) Step();
    if (!answered || Status() >= 400) Check();  // later errors are thrown by Read
  }
  void Check() const {
    if (!failure.empty()) throw HttpError(failure);
  }
  long Status() const {
    long status = 0;
    curl_easy_getinfo(easy, CURLINFO_RESPONSE_CODE, &status);
    return status;
  }
  // The first reason is kept, since later ones tend to be consequences of it.
  void Fail(std::string text) {
    if (failure.empty()) failure = std::move(text);
    ended = true;
  }

  static std::size_t ReceiveBody(char* data, std::size_t, std::size_t size, void* self);
  static std::size_t ReceiveHeader(char* data, std::size_t, std::size_t size, void* self);
};

std::size_t HttpStream::State::ReceiveBody(char* data, std::size_t, std::size_t size, void* self) {
  auto& state = *static_cast<State*>(self);
  state.answered = true;
  // The reader's buffer is filled first and the rest is kept: with room for 1000 bytes, 1500
  // received ones are split into 1000 and 500. The order holds because Read offers its buffer only
  // when `waiting` is empty.
  std::size_t direct = std::min(size, state.room);
  if (direct) std::memcpy(state.target, data, direct);
  state.target += direct, state.room -= direct;
  state.waiting.append(data + direct, size - direct);
  return size;
}

std::size_t HttpStream::State::ReceiveHeader(char* data, std::size_t, std::size_t size, void* self) {
  auto& state = *static_cast<State*>(self);
  std::string_view line = Trim({data, size});
  if (line.starts_with("HTTP/")) state.answer.clear();  // drops a redirection's headers
  (state.answer += line) += '\n';
  long status = state.Status();
  // An empty line ends a block of headers. After a status of 1xx or a redirection another block
  // may follow, so these do not count as the answer; 304 has no successor.
  if (line.empty() && status >= 200 && (status < 300 || status >= 400 || status == 304))
    state.answered = true;
  // Returning a count other than `size` makes libcurl fail the transfer, which limits the headers
  // to about 1 MiB.
  return state.answer.size() > (1 << 20) ? 0 : size;
}

void HttpStream::State::Prepare() {
  StartLibrary();
  easy = curl_easy_init();
  multi = request.connection ? request.connection->multi : curl_multi_init();
  if (!easy || !multi) throw HttpError("the HTTP library did not start");
  const bool isLocal = request.localFiles && request.url.starts_with(kLocal);
  std::string url = request.url;
  if (isLocal)  // folder names may need URL encoding
    url = kLocal + UrlEncode(FileLimit::PathToRead(url.substr(kLocal.size() - 1)).substr(1));
  // libcurl copies string options such as this one, so local and temporary strings will do. The
  // body in PreparePost is an exception.
  Set(CURLOPT_URL, url.c_str());
  Set(CURLOPT_PROTOCOLS_STR, isLocal ? "file" : "http,https");
  // Never redirects from https to http, where a server could be faked.
  Set(CURLOPT_REDIR_PROTOCOLS_STR, request.url.starts_with("https:") ? "https" : "http,https");
  Set(CURLOPT_FOLLOWLOCATION, 1L);
  Set(CURLOPT_MAXREDIRS, 10L);
  Set(CURLOPT_PROXY, "");
  if (!request.connection) Set(CURLOPT_FORBID_REUSE, 1L);
  // Transfers run on several threads, where libcurl must not use signals for its timeouts.
  Set(CURLOPT_NOSIGNAL, 1L);
  Set(CURLOPT_TIMEOUT_MS, static_cast<long>(request.wholeSeconds * 1000));
  Set(CURLOPT_LOW_SPEED_LIMIT, kTrickle);
  // Ends a transfer that trickles, since a few bytes now and then keep resetting the timer in
  // Step. With the default limits this takes 10 + 30 + 1 = 41 seconds, longer than either pause
  // that Step allows.
  Set(CURLOPT_LOW_SPEED_TIME, static_cast<long>(request.responseSeconds + request.readSeconds) + 1);
  Set(CURLOPT_ERRORBUFFER, why);
  Set(CURLOPT_BUFFERSIZE, kLibraryBuffer);
  Set(CURLOPT_WRITEFUNCTION, &ReceiveBody);
  Set(CURLOPT_WRITEDATA, static_cast<void*>(this));
  Set(CURLOPT_HEADERFUNCTION, &ReceiveHeader);
  Set(CURLOPT_HEADERDATA, static_cast<void*>(this));
  if (request.method == HttpRequest::Method::Head) Set(CURLOPT_NOBODY, 1L);
  if (request.range) {
    // The request's end is exclusive but HTTP's is inclusive: 5 and 10 ask for "5-9".
    auto [from, to] = *request.range;
    if (from < 0 || to <= from) throw HttpError("an empty range of " + request.url + " was asked for");
    Set(CURLOPT_RANGE, (std::to_string(from) + "-" + std::to_string(to - 1)).c_str());
  }
  for (auto& [name, value] : request.headers) {
    // A line break within a name or value would begin another header line.
    if ((name + value).find_first_of("\r\n") != std::string::npos)
      throw HttpError("a header with a line break");
    headers = curl_slist_append(headers, (name + ": " + value).c_str());
  }
  if (request.method == HttpRequest::Method::Post) PreparePost();
  // Must come after PreparePost, which may start or extend the list.
  Set(CURLOPT_HTTPHEADER, headers);
  // Nothing is sent until the first Step, so the constructor does not wait for the network.
  curl_multi_add_handle(multi, easy);
}

void HttpStream::State::PreparePost() {
  headers = curl_slist_append(headers, "Expect:");  // small servers do not support it
  // libcurl writes the content type with its boundary for a multipart form, so `type` and `body`
  // are not used on this path.
  if (request.file || request.multipart) {
    form = curl_mime_init(easy);
    for (auto& [name, value] : request.fields) {
      auto* part = curl_mime_addpart(form);
      curl_mime_name(part, name.c_str());
      curl_mime_data(part, value.data(), value.size());
    }
    if (auto& file = request.file) {
      auto* part = curl_mime_addpart(form);
      curl_mime_name(part, file->field.c_str());
      curl_mime_filename(part, file->name.c_str());
      curl_mime_type(part, file->type.c_str());
      curl_mime_data(part, file->bytes.data(), file->bytes.size());
    }
    Set(CURLOPT_MIMEPOST, form);
    return;
  }
  // Fields replace a body that was also given.
  if (!request.fields.empty()) request.body = UrlEncodeFields(request.fields);
  if (!request.type.empty()) headers = curl_slist_append(headers, ("Content-Type: " + request.type).c_str());
  // The explicit size lets a body contain zero bytes.
  Set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body.size()));
  // libcurl keeps only this pointer, so `request.body` must not change until the transfer is over.
  Set(CURLOPT_POSTFIELDS, request.body.c_str());
}

// Continues the transfer, then waits up to a second for the network if nothing happened.
void HttpStream::State::Step() {
  // The time between construction and the first step does not count as silence.
  if (!started) started = true, quietSince = Clock::now();
  if (aborted) return Fail("the transfer was aborted");
  // These values tell after the perform call whether any header or body data came.
  std::size_t before = waiting.size() + answer.size(), roomBefore = room;
  bool answeredBefore = answered;
  int running = 0;
  curl_multi_perform(multi, &running);

  curl_off_t sent = 0, toSend = 0;
  curl_easy_getinfo(easy, CURLINFO_SIZE_UPLOAD_T, &sent);
  if (waiting.size() + answer.size() != before || room != roomBefore || uploaded != sent)
    quietSince = Clock::now();
  curl_easy_getinfo(easy, CURLINFO_CONTENT_LENGTH_UPLOAD_T, &toSend);
  uploaded = sent, uploadSize = toSend;

  int left = 0;
  while (auto* message = curl_multi_info_read(multi, &left)) {
    if (message->msg != CURLMSG_DONE) continue;
    ended = true;
    // Covers a success without any body, in which no callback may have set `answered`.
    if (message->data.result == CURLE_OK)
      answered = true;
    else
      Fail(*why ? why : curl_easy_strerror(message->data.result));
  }
  if (answered && Status() >= 400) {
    // Keeps the text after the first space: "HTTP/1.1 404 Not Found" gives "404 Not Found". A line
    // without a space gives an empty text rather than an invalid position.
    std::string_view line = Split(answer, '\n').front();
    Fail(std::string(Trim(line.substr(std::min(line.find(' '), line.size())))));
  }
  // Returns without waiting when the caller may have something to look at.
  if (ended || answered != answeredBefore || room != roomBefore || waiting.size() > taken) return;
  double quiet = std::chrono::duration<double>(Clock::now() - quietSince).count();
  double allowed = answered ? request.readSeconds : request.responseSeconds;
  if (quiet >= allowed) return Fail("no answer within " + Argument::ToText(allowed, 3) + " seconds");
  // Waits for what is left of the allowance, at most a second: 0.25 seconds left give 251 ms. The
  // extra millisecond avoids a busy loop of zero waits. Abort wakes this call early.
  curl_multi_poll(multi, nullptr, 0, static_cast<int>(std::min(allowed - quiet, 1.0) * 1000) + 1, nullptr);
}

HttpStream::HttpStream(HttpRequest request) : state(std::make_unique<State>()) {
  state->request = std::move(request);
  state->Prepare();
}
HttpStream::~HttpStream() = default;

int HttpStream::Status() {
  state->WaitForAnswer();
  return static_cast<int>(state->Status());
}

std::int64_t HttpStream::Length() {
  state->WaitForAnswer();
  curl_off_t length = -1;
  curl_easy_getinfo(state->easy, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
  return length;
}

std::string HttpStream::Header(std::string_view name) {
  state->WaitForAnswer();
  // The colon must follow the name directly, so "Content" does not match "Content-Length". Case
  // does not matter, and the first match wins.
  for (auto line : Split(state->answer, '\n'))
    if (line.size() > name.size() && line[name.size()] == ':' && SameText(line.substr(0, name.size()), name))
      return std::string(Trim(line.substr(name.size() + 1)));
  return "";
}

std::int64_t HttpStream::BodyOffset() {
  // A server that ignores the range answers 200 with the whole file, which begins at 0.
  if (Status() != 206) return 0;
  std::string range = Header("Content-Range");  // "bytes 5-9/100"
  std::string_view from = std::string_view(range).substr(std::min(range.size(), std::strlen("bytes ")));
  return ToNumber<std::int64_t>(from.substr(0, from.find('-'))).value_or(0);
}

std::size_t HttpStream::Read(char* buffer, std::size_t size) {
  if (size == 0) return 0;
  auto& s = *state;
  // Data kept from earlier steps comes first, and is returned without waiting for more.
  if (s.taken < s.waiting.size()) {
    size = s.waiting.copy(buffer, size, s.taken);
    s.taken += size;
    if (s.taken == s.waiting.size()) s.waiting.clear(), s.taken = 0;
    return size;
  }
  s.target = buffer, s.room = size;
  while (s.room == size && !s.ended) s.Step();
  std::size_t got = size - s.room;
  // The buffer belongs to the caller, and a later Step must not write to it.
  s.target = nullptr, s.room = 0;
  // Bytes that came before a failure are still delivered; the next call, which gets none, throws.
  if (got == 0) s.Check();
  return got;
}

std::string HttpStream::ReadAll(std::size_t limit) {
  std::string all;
  for (std::size_t got = 1; got > 0;) {
    // Blocks grow with the text, so that a long answer is not copied too often: 64 KiB at first,
    // 512 KiB once 1 MiB has come.
    std::size_t before = all.size(), block = std::max<std::size_t>(1 << 16, before / 2);
    all.resize(before + block);
    got = Read(all.data() + before, block);
    all.resize(before + got);
    if (all.size() > limit) throw HttpError("the answer is larger than expected");
  }
  return all;
}

void HttpStream::Abort() {
  // The flag is set before the wakeup, so that the step after the interrupted wait sees it.
  state->aborted = true;
  curl_multi_wakeup(state->multi);
}

float HttpStream::UploadProgress() const {
  std::int64_t size = state->uploadSize;
  return size > 0 ? static_cast<float>(state->uploaded) / static_cast<float>(size) : 0;
}

// Shared by the HttpCall and the background task, so either may let go of it first.
struct HttpCall::Job {
  explicit Job(HttpRequest request) : stream(std::move(request)) {}
  void Run();
  void Save();

  HttpStream stream;
  // `error`, `bytes` and `status` are not atomic. The transfer's thread writes them before it sets
  // `done`, and others read them after.
  std::string saveTo, error, bytes;
  int status = 0;
  std::atomic<std::int64_t> received = 0, total = -1;
  std::atomic<bool> done = false;
  // Recursive because ~HttpCall locks it again on the same thread when `finished` releases the
  // call.
  std::recursive_mutex releasing;  // `finished` may release the call
  HttpCall* owner = nullptr;
  Finished finished;
};

void HttpCall::Job::Save() {
  std::ofstream file(saveTo, std::ios::binary | std::ios::trunc);
  std::vector<char> block(1 << 18);
  while (std::size_t got = stream.Read(block.data(), block.size())) {
    if (!file.write(block.data(), static_cast<std::streamsize>(got))) break;
    received += static_cast<std::int64_t>(got);
  }
  // Closing writes out what is still buffered, so a full disk is noticed here at the latest. An
  // earlier failed write also leaves `file` in a failed state.
  file.close();
  if (!file) throw HttpError(saveTo + " cannot be written");
}

void HttpCall::Job::Run() {
  try {
    status = stream.Status();
    total = stream.Length();
    if (!saveTo.empty()) {
      Save();
    } else {
      std::vector<char> block(1 << 16);
      while (std::size_t got = stream.Read(block.data(), block.size())) {
        bytes.append(block.data(), got);
        received = static_cast<std::int64_t>(bytes.size());
      }
    }
  } catch (const std::exception& failure) {
    error = failure.what();
    std::error_code ignored;
    if (!saveTo.empty()) std::filesystem::remove(saveTo, ignored);
  }
  // Set before `finished` runs, so that the callback can already read the results.
  done = true;
  std::scoped_lock lock(releasing);
  if (owner && finished) RunGuarded("the end of an HTTP transfer", [&] { finished(*owner); });
}

std::shared_ptr<HttpCall> HttpCall::Start(HttpRequest request, std::string saveTo, Finished finished) {
  std::shared_ptr<HttpCall> call(new HttpCall);
  call->job = std::make_shared<Job>(std::move(request));
  call->job->saveTo = FileLimit::PathToWrite(saveTo);
  call->job->finished = std::move(finished);
  // A plain pointer, because a shared one would keep the call alive and releasing it would no
  // longer abort the transfer. ~HttpCall clears it.
  call->job->owner = call.get();
  // `finished` may run before Start has returned, so it should use its argument and not the
  // caller's variable.
  RunInBackground([job = call->job] { job->Run(); });
  return call;
}

HttpCall::~HttpCall() {
  // There is no job if its constructor threw within Start.
  if (!job) return;
  job->stream.Abort();
  // Waits for a running `finished` on another thread. Afterwards the cleared owner keeps the
  // callback from starting, while the job itself may live until it notices the abort.
  std::scoped_lock lock(job->releasing);
  job->owner = nullptr;
}

bool HttpCall::IsDone() const { return job->done; }
// Captures the job, not the call, so a waiting routine can outlast the call.
Routine HttpCall::Wait() const {
  return Until([job = job] { return job->done.load(); });
}
void HttpCall::Cancel() { job->stream.Abort(); }
std::int64_t HttpCall::Received() const { return job->received; }
std::int64_t HttpCall::Total() const { return job->total; }
float HttpCall::Progress() const {
  // A finished call reports 1 even if the total was unknown. A failed one keeps the share it had
  // reached.
  if (IsDone() && job->error.empty()) return 1;
  return job->total > 0 ? static_cast<float>(job->received) / static_cast<float>(job->total) : 0;
}
float HttpCall::UploadProgress() const {
  return IsDone() && job->error.empty() ? 1 : job->stream.UploadProgress();
}
const std::string& HttpCall::Error() const { return job->error; }
int HttpCall::Status() const { return job->status; }
const std::string& HttpCall::Bytes() const { return job->bytes; }
std::string HttpCall::Text() const { return RepairUtf8(job->bytes); }
