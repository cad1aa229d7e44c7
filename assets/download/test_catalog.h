/*
 * Replaces the bundle manager in tests with two lists held in memory: what the server offers and
 * what has been downloaded. A test fills the remote list; SaveCachingHash copies an entry from
 * there to the caching list once its checksum fits, and UpdateCachingFileTxt writes the caching
 * list to a file that Load can read back. Each list guards its entries with its own mutex, so
 * downloads may use it from several threads.
 */
#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include <fmt/core.h>

#include "assets/download/bg_download_file_mgr.h"
#include "assets/download/bundle_catalog.h"
#include "core/crypto/crc32.h"
#include "engine/base/file.h"
#include "engine/base/text.h"

namespace Druv::Base {

// For tests: a list of bundles that is filled by hand.
class TestBundleList : public BundleList {
 public:
  struct Entry {
    std::string hash;
    int32_t size = 0;
    int64_t crc = 0;
  };

  void Set(const std::string& name, const Entry& entry) {
    std::lock_guard lock(mutex_);
    entries_[name] = entry;
    isDirty_ = true;
  }
  // Derives size and checksum from the content, so that they match the file a server sends. The
  // hash is just one digit repeated 32 times; another digit makes another version.
  void SetContent(const std::string& name, std::string_view content, char hashDigit = 'a') {
    const auto* bytes = reinterpret_cast<const uint8_t*>(content.data());
    Set(name, {std::string(32, hashDigit), static_cast<int32_t>(content.size()),
               Common::Crc32({bytes, content.size()})});
  }
  Entry Get(std::string_view name) const {
    std::lock_guard lock(mutex_);
    const auto found = entries_.find(name);
    // An unknown name gives an empty hash, size 0 and checksum 0. TestCatalog relies on that size
    // to tell what is in a list.
    return found == entries_.end() ? Entry() : found->second;
  }

  std::vector<std::string> GetListKeys() const override {
    std::lock_guard lock(mutex_);
    std::vector<std::string> names;
    for (const auto& [name, entry] : entries_) names.push_back(name);
    return names;
  }
  std::string GetHash(std::string_view key) const override { return Get(key).hash; }
  int32_t GetSize(std::string_view key) const override { return Get(key).size; }
  int64_t GetCheckSum(std::string_view key) const override { return Get(key).crc; }
  bool IsDirty() const override { return isDirty_; }

  void Save(const std::filesystem::path& file) {
    // Cleared before the entries are read: a Set that comes during the save marks the list dirty
    // again and isn't forgotten.
    isDirty_ = false;
    std::string text;
    // Takes the mutex for each call rather than around the loop, since std::mutex can't be locked
    // twice by one thread.
    for (const std::string& name : GetListKeys()) {
      const Entry entry = Get(name);
      text += fmt::format("{} {} {} {}\n", name, entry.hash, entry.size, entry.crc);
    }
    // The temporary stream is closed at the end of this statement, so the file is complete before
    // the rename puts it in place of the old one.
    std::ofstream(file.string() + ".new") << text;  // needn't survive a loss of power
    std::filesystem::rename(file.string() + ".new", file);
  }
  void Load(const std::filesystem::path& file) {
    for (const std::string& line : scenix::Split(scenix::TryReadText(file).value_or(""), '\n')) {
      const std::vector<std::string> words = scenix::Split(line, ' ');
      // Lines without exactly four words are skipped. Entries are added to those already there.
      if (words.size() == 4) Set(words[0], {words[1], std::stoi(words[2]), std::stoll(words[3])});
    }
    // Set has marked the list dirty, though it now equals the file.
    isDirty_ = false;
  }

 private:
  mutable std::mutex mutex_;
  std::map<std::string, Entry, std::less<>> entries_;
  std::atomic<bool> isDirty_ = false;
};

// For tests: stands for the bundle manager as long as it lives.
class TestCatalog : public BundleCatalog {
 public:
  // `address` is what the bundles' names are added to.
  static scenix::SharedRef<TestCatalog> Make(const std::string& address) {
    auto catalog = std::make_shared<TestCatalog>();
    catalog->address = address;
    Install(catalog);
    return catalog;
  }

  scenix::SharedRef<BundleList> GetRemoteList() const override { return remote; }
  scenix::SharedRef<BundleList> GetCachingList() const override { return caching; }
  bool IsLocalFile(const std::string& abName) override {
    // The first test matters for a name in neither list: both checksums would be 0 and seem equal.
    return IsInRemote(abName) && caching->GetCheckSum(abName) == remote->GetCheckSum(abName);
  }
  bool IsInRemote(const std::string& abName) override { return remote->GetSize(abName) > 0; }
  std::string GetResUrlOffset(const std::string& abName) override {
    return address + abName + query;
  }
  void SaveCachingHash(const std::string& abName, int64_t checkSum) override {
    const TestBundleList::Entry entry = remote->Get(abName);
    // Nothing is recorded when the remote list has moved on to another checksum since the download
    // began.
    if (entry.size > 0 && entry.crc == checkSum) caching->Set(abName, entry);
  }
  void UpdateCachingFileTxt() override {
    // Saves go through the same ".new" file, so two at once would mix their text.
    std::lock_guard lock(saving_);
    caching->Save(GetListFile());
    ++saves;
  }
  scenix::Event<>& OnDestroyAction() override { return onDestroy; }

  static std::string GetListFile() { return BgDownloadFileMgr::GetRootPath() + "list.txt"; }

  std::string address;
  std::string query;
  scenix::SharedRef<TestBundleList> remote = std::make_shared<TestBundleList>();
  scenix::SharedRef<TestBundleList> caching = std::make_shared<TestBundleList>();
  scenix::Event<> onDestroy;
  std::atomic<int> saves = 0;

 private:
  std::mutex saving_;
};

}  // namespace Druv::Base
