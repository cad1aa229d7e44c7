/*
 * Measures the downloader by time and by memory: many bundles against curl, the same small bundles
 * at two frame rates, and one bundle of 1 GiB. A measurement builds a Client, which sets the
 * process-wide folders, catalog and manager, and lists in the catalog what its server will
 * deliver. Fetch then steps frames on the calling thread until all requested names are reported
 * finished. The two timed measurements return a pair of closures that share their client, so the
 * costly setup is done once and stays out of the measured part.
 */
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include "assets/download/bg_download_mgr.h"
#include "assets/download/test_catalog.h"
#include "assets/download/test_nginx.h"
#include "benchmark/compare.h"
#include "engine/asset/asset.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/frame/frame_loop.h"
#include "engine/web/test_server.h"

namespace Druv::Base {
namespace {

using scenix::bench::Figure;
using scenix::bench::Pair;
using scenix::bench::Row;

// With 256 KiB apiece these make 500 MiB of served files, and the client's cache and curl's copies
// take as much again, all of it in memory.
constexpr int kBundles = 2000;
constexpr int kBundleSize = 256 * 1024;

// A client and a web server in one folder, which goes with the last user of it. It lies in memory,
// so that no disk is measured.
struct Client {
  // The process id keeps two benchmark processes apart. Two clients alive at once in one process
  // would share the folder, and the first to go would delete it under the other.
  Client()
      : folder("/dev/shm/client-download-bench-" + std::to_string(getpid())),
        server(folder / "nginx") {
    scenix::Device::SetFolders(folder / "data", folder / "package");
    catalog = TestCatalog::Make(server.GetHttpUrl());
    BgDownloadMgr::Instance()->Start();
    scenix::Log::SetTerminal(false);
  }
  ~Client() {
    scenix::Log::SetTerminal(true);
    // The next client has the same folder name, but GetRoot creates the cache folder only while it
    // knows no root. Forgetting the state here makes it do so again.
    BgDownloadFileMgr::DisposeBgDownloadFile();
    std::filesystem::remove_all(folder);
  }

  // Steps frames of so many seconds; 0: as fast as it goes.
  void Fetch(const std::vector<std::string>& names, double frame = 0) {
    size_t finished = 0;
    const BgDownloadMgr::NameHandler count = [&](const std::string&) { ++finished; };
    BgDownloadMgr& manager = *BgDownloadMgr::Instance();
    // Registered before the first request, so that no report is missed. The loop ends by this
    // count alone, so the names must be ones the server can deliver.
    manager.RegisterDownloadFinishHandler(count);
    for (const std::string& name : names) manager.Request(name);
    while (finished < names.size()) {
      scenix::FrameLoop::Step(frame > 0 ? frame : 0.001);
      if (frame > 0)
        std::this_thread::sleep_for(std::chrono::duration<double>(frame));
      else
        std::this_thread::yield();
    }
    // The handler refers to a local counter, so it has to be gone before this returns.
    manager.UnRegisterDownloadFinishHandler(count);
  }

  const std::filesystem::path folder;
  TestNginx server;
  scenix::SharedRef<TestCatalog> catalog;
};

Pair FetchManyBundles() {
  auto client = std::make_shared<Client>();
  const std::filesystem::path copies = client->folder / "curl";
  std::vector<std::string> names;
  std::ofstream list(client->folder / "list");
  for (int i = 0; i < kBundles; ++i) {
    names.push_back("bundle" + std::to_string(i));
    // The byte repeats every 256 bundles, so bundle0 and bundle256 have equal content under
    // different names.
    const std::string content(kBundleSize, static_cast<char>(i));
    std::ofstream(client->folder / "nginx/files" / names.back()) << content;
    client->catalog->remote->SetContent(names.back(), content);
    list << fmt::format("url={}{}\noutput={}/{}\n", client->server.GetHttpUrl(), names.back(),
                        copies.string(), names.back());
  }
  // Closing writes out what is still buffered; curl reads the list from disk.
  list.close();
  return {[=] {
            std::filesystem::remove_all(client->folder / "data/NewCaching");
            client->catalog->caching = std::make_shared<TestBundleList>();
            client->Fetch(names);
          },
          [=] {
            std::filesystem::remove_all(copies);
            std::filesystem::create_directories(copies);
            const std::string command = fmt::format(
                "curl --silent --no-progress-meter --parallel --parallel-max 5 --config {}",
                (client->folder / "list").string());
            if (std::system(command.c_str()) != 0) throw std::runtime_error("curl failed");
          }};
}

// A server that takes 10 ms for each of 300 small bundles, and a game that steps `rate` frames a
// second.
Pair FetchAtLowAndHighRate() {
  constexpr int kCount = 300;
  auto client = std::make_shared<Client>();
  auto server = std::make_shared<scenix::TestServer>([](const auto& request) {
    return scenix::TestServer::Answer{.body = request.target,
                                      .delay = std::chrono::milliseconds(10)};
  });
  std::vector<std::string> names;
  for (int i = 0; i < kCount; ++i) {
    names.push_back("small" + std::to_string(i));
    client->catalog->remote->SetContent(names.back(), "/" + names.back());
  }
  // At 30 frames a second a step lasts 33 ms, at 300 it lasts 3.3 ms. If one bundle were finished
  // per frame, 300 of them would take 10 s against 1 s, so the ratio shows how much fetching waits
  // for frames.
  const auto fetchAt = [=](int rate) {
    return [=, seconds = 1.0 / rate] {
      client->catalog->address = server->Url("/");
      std::filesystem::remove_all(client->folder / "data/NewCaching");
      client->catalog->caching = std::make_shared<TestBundleList>();
      client->Fetch(names, seconds);
    };
  };
  return {fetchAt(30), fetchAt(300)};
}

// A line of /proc/self/status, in MiB.
double ReadMemory(std::string_view name) {
  // Skips the name and the one character after it; stod passes over further blanks and stops at
  // the unit. "VmRSS:   20480 kB" gives 20.
  const std::string status = scenix::TryReadText("/proc/self/status").value_or("");
  return std::stod(status.substr(status.find(name) + name.size() + 1)) / 1024;
}

// The file is merely extended, so it reads as zeros without being written. Its checksum is carried
// through 1024 blocks of 1 MiB, so this side never holds the gigabyte. The size, 2^30, still fits
// into int32_t.
double MemoryForALargeBundle() {
  Client client;
  const int64_t size = int64_t{1} << 30;
  std::ofstream(client.folder / "nginx/files/large").close();
  std::filesystem::resize_file(client.folder / "nginx/files/large", size);
  const scenix::Bytes block(1 << 20);
  uint32_t crc = 0;
  for (int64_t i = 0; i < size; i += 1 << 20) crc = Common::Crc32(block, crc);
  client.catalog->remote->Set("large", {std::string(32, 'a'), static_cast<int32_t>(size), crc});
  scenix::Resources::ReleaseUnused();  // what earlier measurements left would hide the need
  const double idle = ReadMemory("VmRSS:");
  std::ofstream("/proc/self/clear_refs") << "5";  // forgets the peak so far
  client.Fetch({"large"});
  // VmHWM is the highest resident size since the reset, so memory that was needed just briefly
  // counts too.
  return ReadMemory("VmHWM:") - idle;
}

const Row kMany{"2000 bundles of 256 KiB fetched, checked and stored", "curl, unchecked", 1.2,
                FetchManyBundles};
const Row kFrames{"300 small bundles fetched at 30 frames a second", "the same at 300", 1.5,
                  FetchAtLowAndHighRate};
const Figure kLarge{"memory above idle for a bundle of 1 GiB", "MiB", 8, MemoryForALargeBundle};

}  // namespace
}  // namespace Druv::Base
