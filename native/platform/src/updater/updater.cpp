/*
 * Finds, fetches and installs newer versions of the program. newestRelease reads a signed list
 * from the feed, fetch downloads the archive and unpacks it into a folder of its own under
 * versions, use points the link "current" at that folder, and startAnew replaces the running
 * process. Each step finishes its work under a temporary name or checks it before the next relies
 * on it: signature before parsing, checksum before unpacking, rename last. So a run that breaks
 * off can be repeated.
 */
#include "platform/updater.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <system_error>

#include "platform/folders.h"
#include "platform/http.h"
#include "process/run.h"
#include "pv/base/disk_room.h"
#include "pv/base/file.h"
#include "pv/base/json.h"
#include "pv/base/number.h"
#include "pv/base/sha256.h"
#include "pv/base/text.h"
#include "pv/base/version.h"
#include "updater/signature.h"

namespace platform {
namespace {

constexpr std::size_t longestList = 100'000;  // bytes
// In bytes; it also keeps sums such as three times the size far within 64 bits.
constexpr double largestRelease = 20e9;
constexpr const char* noAnswer = "The update server did not answer.";
constexpr const char* stopped = "The download was stopped.";

// It becomes the name of a folder.
bool isVersion(std::string_view text) {
  // "1.4.2" passes; ".5", "1." and "1..2" do not. Without slashes or double dots the name cannot
  // lead out of the versions folder.
  return !text.empty() && text.size() <= 40 && text.front() != '.' && text.back() != '.' &&
         text.find("..") == std::string_view::npos &&
         std::ranges::all_of(text, [](char c) { return (c >= '0' && c <= '9') || c == '.'; });
}
bool isFileName(std::string_view text) {
  return !text.empty() && text.size() <= 200 && text.front() != '.' &&
         text.find('/') == std::string_view::npos && text.find('\0') == std::string_view::npos;
}

std::string userAgent() {
  return std::string("Pelvantir/") + pv::appVersion;
}

// server must stay declared before http, which is built from it.
struct Feed {
  pv::BaseUrl server;
  HttpClient http;
  Feed(const std::string& address, std::stop_token stop)
      : server(pv::parseBaseUrl(address)), http(server, userAgent(), {}, std::move(stop)) {}

  std::string target(const std::string& file) const { return server.path + "/" + pv::percentEncode(file); }

  // A small file; none, with the reason, when there is no whole one.
  std::optional<std::string> read(const std::string& file, std::string& error) {
    std::string text;
    HttpRequest request;
    request.target = target(file);
    request.followRedirects = true;
    request.onBody = [&](std::string_view piece) {
      text += piece;
      // Returning false breaks off an answer that grows past the limit.
      return text.size() <= longestList;
    };
    const HttpResult result = http.send(request);
    if (result.end == HttpEnd::complete && result.head.status == 200) return text;
    error = result.end == HttpEnd::noAnswer
                ? noAnswer
                : "The update server has no " + file + " (" + std::to_string(result.head.status) + ").";
    return std::nullopt;
  }
};

std::optional<Release> readRelease(const std::string& text) {
  const pv::Json list = pv::Json::parse(text);
  // Missing fields become empty or 0 and so fail the one check below. The checksum is put in lower
  // case because fetch compares it as text.
  const double bytes = list["bytes"].asNumber().value_or(0);
  Release release{pv::jsonStringOr(list["version"], ""), pv::jsonStringOr(list["file"], ""),
                  pv::toLower(pv::jsonStringOr(list["sha256"], "")), pv::toInt64(bytes)};
  const bool sound = isVersion(release.version) && isFileName(release.file) && release.sha256.size() == 64 &&
                     bytes >= 1 && bytes <= largestRelease;
  return sound ? std::optional(release) : std::nullopt;
}

// Goes on behind what is there. True when the file has the release's size.
bool download(Feed& feed, const Release& release, const std::string& path,
              const Installation::Progress& progress, std::string& error) {
  // With 400 of 1000 bytes here, the request asks for "bytes=400-". Status 206 goes on at 400,
  // status 200 starts again at 0. A file of 1000 bytes needs no request, and a longer one is begun
  // anew. Only the size is judged here; fetch checks the content.
  std::int64_t have = std::max<std::int64_t>(pv::fileSize(path), 0);
  if (have == release.bytes) return true;
  if (have > release.bytes) have = 0;
  pv::makeParentDirs(path);
  // "r+b" keeps the bytes that are there, "wb" empties the file.
  std::FILE* file = pv::openFile(path, have > 0 ? "r+b" : "wb");
  if (!file) return error = "The update cannot be written to " + path + ".", false;
  bool written = true;
  HttpRequest request;
  request.target = feed.target(release.file);
  request.followRedirects = true;
  if (have > 0) request.headers = {{"Range", "bytes=" + std::to_string(have) + "-"}};
  request.onHead = [&](const HttpHead& head) {
    if (findHeader(head, "Content-Type").starts_with("text/html")) return false;  // what is here stays
    if (head.status != 206) have = 0;  // the server sends all of it
    return (head.status == 200 || head.status == 206) && ::fseeko(file, have, SEEK_SET) == 0;
  };
  request.onBody = [&](std::string_view piece) {
    // Counted before writing, so that a piece leading past the announced size is refused instead
    // of written.
    have += static_cast<std::int64_t>(piece.size());
    written = have <= release.bytes && pv::diskRoom(path) > 0 &&
              std::fwrite(piece.data(), 1, piece.size(), file) == piece.size();
    if (written && progress) progress(static_cast<int>(100 * have / release.bytes));
    return written;
  };
  const HttpResult result = feed.http.send(request);
  // Buffered bytes may fail only now. fflush stands first so that it also runs after an earlier
  // failure.
  written = std::fflush(file) == 0 && written;
  std::fclose(file);
  if (written && result.end == HttpEnd::complete && have == release.bytes) return true;
  // A failed write also ends the transfer, so it is asked about first; otherwise the network would
  // get the blame.
  error = !written                          ? "The update could not be written, or is not what was announced."
          : result.end == HttpEnd::noAnswer ? noAnswer
          : result.end == HttpEnd::bodyFailed ? "The download was cut."
                                              : "The update server does not have the whole update.";
  return false;
}

// On the disk for good, so that a power cut leaves no half program.
void flushDisk(const std::string& path) {
  const int folder = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_DIRECTORY);
  if (folder < 0) return;
  // Writes out the whole file system that the folder lies on, which covers every unpacked file in
  // it.
  syncfs(folder);
  close(folder);
}

void removeAll(const std::string& path) {
  std::error_code ignored;
  std::filesystem::remove_all(path, ignored);
}

// A world may come at the same time, and take what there was at the beginning.
bool hasRoom(const std::string& downloads, std::int64_t bytes, std::string& error) {
  if (pv::diskRoom(downloads) >= static_cast<std::uint64_t>(bytes)) return true;
  // This also drops a partly loaded archive, so the next try starts from the beginning.
  removeAll(downloads);
  return error = "The disk has no room for the update.", false;
}

}  // namespace

bool isNewerVersion(std::string_view version, std::string_view than) {
  const std::vector<std::string> a = pv::splitText(version, '.'), b = pv::splitText(than, '.');
  for (std::size_t i = 0; i < std::max(a.size(), b.size()); ++i) {
    // Parts compare as numbers, so 1.10 is newer than 1.9. Missing or unreadable parts count as 0,
    // which makes 1.0 and 1 equal.
    const double x = i < a.size() ? pv::parseNumber(a[i]).value_or(0) : 0;
    const double y = i < b.size() ? pv::parseNumber(b[i]).value_or(0) : 0;
    if (x != y) return x > y;
  }
  return false;
}

std::optional<Installation> Installation::ofThisProgram() {
  // With the program in x/versions/1.4, versions is x/versions and folder is x. Without that shape
  // and an install.json in x, this copy is not one that updates itself.
  const std::string versions = pv::parentFolder(exeDir()), folder = pv::parentFolder(versions);
  if (pv::fileName(versions) != "versions" || !pv::isFile(pv::joinPath(folder, "install.json")))
    return std::nullopt;
  return Installation(folder);
}

std::string Installation::program() const {
  // The path goes through the link, so after use it leads to the new version.
  return pv::joinPath(folder_, "current/pelvantir");
}
std::string Installation::versionFolder(const std::string& version) const {
  return pv::joinPath(folder_, "versions", version);
}

std::optional<Release> Installation::newestRelease(const std::string& feed, std::string& error,
                                                   std::stop_token stop) const {
  // The key comes from the installed copy and not from the feed, which could otherwise vouch for
  // itself.
  pv::Bytes install;
  if (!pv::readFileLimited(pv::joinPath(folder_, "install.json"), longestList, install))
    return error = "install.json cannot be read.", std::nullopt;
  const std::string key =
      pv::jsonStringOr(pv::Json::parse(std::string(install.begin(), install.end()))["key"], "");
  Feed server(feed, std::move(stop));
  const std::optional<std::string> list = server.read("releases.json", error);
  // Only asked for when the list has come, so that error keeps the first reason.
  const std::optional<std::string> signature = list ? server.read("releases.json.sig", error) : std::nullopt;
  if (!signature) return std::nullopt;
  if (!isSignedBy(key, *list, *signature))
    return error = "The list of releases is not signed with this copy's key.", std::nullopt;
  std::optional<Release> release = readRelease(*list);
  if (!release) error = "The list of releases cannot be read.";
  return release;
}

bool Installation::fetch(const std::string& feed, const Release& release, const Progress& progress,
                         std::string& error, std::stop_token stop) const {
  const std::string target = versionFolder(release.version);
  // The folder gets its final name only after complete unpacking, so a program inside means that
  // nothing is left to do.
  if (pv::isFile(pv::joinPath(target, "pelvantir"))) return true;  // an earlier run has unpacked it
  // The archive is named after its checksum, so a partial download is continued only for the same
  // content.
  const std::string downloads = pv::joinPath(folder_, "download"), draft = target + ".part",
                    archive = pv::joinPath(downloads, release.sha256);
  removeAll(draft);  // of a run that was killed: it takes the room of this one
  // The archive, and about twice as much unpacked.
  const auto arrived = std::clamp<std::int64_t>(pv::fileSize(archive), 0, release.bytes);
  // For 100 MB with 40 already here this asks for 260 MB; once the archive is complete, the 200
  // for unpacking are checked again.
  if (!hasRoom(downloads, 3 * release.bytes - arrived, error)) return false;
  Feed server(feed, stop);
  if (!download(server, release, archive, progress, error)) return false;
  if (pv::sha256FileHex(archive) != release.sha256) {
    // A damaged archive has the full size, so if it stayed, later runs would skip the download and
    // fail here each time.
    removeAll(archive);
    return error = "The update was damaged on its way.", false;
  }
  if (stop.stop_requested()) return error = stopped, false;
  if (!hasRoom(downloads, 2 * release.bytes, error)) return false;
  // The slash at the end makes draft itself the parent folder, so it is created too; tar needs it
  // to exist.
  pv::makeParentDirs(draft + "/");
  const bool unpacked = runToEnd({"tar", "-xzf", archive, "-C", draft, "--no-same-owner"}) == 0 &&
                        pv::isFile(pv::joinPath(draft, "pelvantir"));
  // Has to come before the rename: the final name must not reach the disk ahead of the files.
  flushDisk(draft);
  if (!unpacked || !pv::renameFile(draft, target)) {
    removeAll(draft);
    return error = "The update could not be unpacked.", false;
  }
  // Only now, so that after failed unpacking the archive is still there for another try.
  removeAll(downloads);
  return true;
}

bool Installation::use(const Release& release, std::string& error) const {
  const std::string link = pv::joinPath(folder_, "current"), draft = link + ".part";
  removeAll(draft);
  std::error_code problem;
  // The link's target is relative to the folder it lies in, so the whole installation can be
  // moved.
  std::filesystem::create_directory_symlink("versions/" + release.version, draft, problem);
  // The new link is finished first and then renamed over the old one, which is not removed
  // beforehand.
  if (problem || !pv::renameFile(draft, link)) return error = "The update could not be put in place.", false;
  // The running version keeps its folder, as this process may still need files from it; a later
  // update clears it away.
  const std::string running = pv::fileName(exeDir());
  for (const pv::FolderEntry& entry : pv::listFolder(pv::joinPath(folder_, "versions")))
    if (entry.name != release.version && entry.name != running) removeAll(versionFolder(entry.name));
  return true;
}

void startAnew(const std::string& program) {
  // Replacing the process drops whatever is still in stdio buffers.
  std::fflush(nullptr);
  // Marks every descriptor from 3 up to be closed by a successful exec; standard input, output and
  // error stay open.
  close_range(3, ~0U, CLOSE_RANGE_CLOEXEC);  // servers would think that this one is still there
  // Returns only on failure, and then the old program goes on with its descriptors still open.
  execl(program.c_str(), program.c_str(), static_cast<char*>(nullptr));
}

}  // namespace platform
