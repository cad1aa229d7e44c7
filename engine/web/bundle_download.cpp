/*
 * Takes a bundle from the cache or the network and opens it, in steps that the frame loop drives.
 * Send starts with a kept file or a web request. When the request succeeds, Keep has a worker
 * check and store the bytes and then starts the opening, which TakeBundle finishes. Advance tells
 * by creation_ and body_ what it waits for; with neither set, the worker is busy. Wait leaves this
 * path and does the rest in one blocking go.
 */
#include "engine/web/bundle_download.h"

#include <cstdint>
#include <filesystem>
#include <set>
#include <utility>
#include <vector>

#include "engine/asset/background.h"
#include "engine/asset/bundle_cache.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

// Weak, so that this list keeps no download alive that its caller has let go of.
std::vector<std::weak_ptr<BundleDownload>> running;

std::set<std::string> NamesInUse() {
  std::set<std::string> names;
  for (const Ref<AssetBundle>& bundle : AssetBundle::AllLoaded()) names.insert(bundle->GetName());
  return names;
}

const auto kClass = Register<BundleDownload, AsyncOperation>()
                        .Property<&BundleDownload::GetProgress>("progress")
                        .Method<&BundleDownload::GetUrl>()
                        .Method<&BundleDownload::GetError>()
                        .Method<&BundleDownload::GetBundle>();

}  // namespace

SharedRef<BundleDownload> BundleDownload::Send(BundleDownloadOptions options) {
  [[maybe_unused]] static const bool entered = [] {
    FrameLoop::AddStep(FrameLoop::Phase::Input, &BundleDownload::AdvanceAll);
    return true;
  }();
  WebRequestOptions& web = options.web;
  // A timeoutSeconds of 20 becomes a silenceSeconds of 20 and is itself set to 0. Without a
  // time-out, silenceSeconds stays as the caller set it.
  if (web.timeoutSeconds > 0) web.silenceSeconds = std::exchange(web.timeoutSeconds, 0);
  const SharedRef<BundleDownload> download(new BundleDownload(std::move(options)));
  if (const auto file = BundleCache::Find(download->options_.name, download->options_.hash)) {
    // web_ stays null on this way, which later tells TakeBundle that the file came out of the
    // cache.
    download->creation_ = AssetBundle::LoadFromFileAsync(file->string(), download->options_.crc);
  } else {
    download->Request();
  }
  running.push_back(download);
  return download;
}

void BundleDownload::AdvanceAll() {
  // The loop runs over a copy, which stays valid even if a call below adds to the list.
  const auto downloads = running;
  for (const auto& weak : downloads) {
    if (const auto download = weak.lock()) download->Advance();
  }
  std::erase_if(running, [](const auto& weak) {
    const auto download = weak.lock();
    return !download || download->IsDone();
  });
}

void BundleDownload::Request() {
  body_ = std::make_shared<Bytes>();
  WebRequestOptions options = options_.web;
  // The sink shares the buffer and not the download, so the request doesn't keep its owner alive
  // and a late piece still has a place to go.
  options.sink = [body = body_](const uint8_t* data, size_t size) {
    body->insert(body->end(), data, data + size);
    return true;
  };
  web_ = WebRequest::Send(std::move(options));
}

void BundleDownload::Advance() {
  if (creation_) {
    if (creation_->IsDone()) TakeBundle();
  } else if (body_ && web_->IsDone()) {
    if (web_->GetResult() == WebResult::Success)
      Keep();
    else
      result_ = web_->GetResult();
  }
}

void BundleDownload::Keep() {
  // With body_ gone, Advance does nothing until creation_ is set. Left in place, it would lead
  // here again in the next frame, as the request stays done.
  const auto body = std::exchange(body_, nullptr);
  const auto self = shared_from_this();
  const auto file = std::make_shared<std::optional<std::filesystem::path>>();
  const auto isRefused = std::make_shared<bool>();
  // The names in use are gathered before the worker starts, which gets a copy. `file` and
  // `isRefused` carry its findings over to the second function.
  Background::Run(
      [self, body, file, isRefused, inUse = NamesInUse()] {
        *isRefused = self->check_ && !self->check_(*body);
        const auto& [web, name, hash, crc] = self->options_;
        if (!name.empty() && !*isRefused) *file = BundleCache::Store(name, hash, *body, inUse);
      },
      [self, body, file, isRefused] {
        if (self->IsDone()) return;  // by Wait
        if (*isRefused) {
          self->result_ = WebResult::DataError;
          return;
        }
        // Without a stored file, for want of a name or because Store gave none, the bytes are
        // opened from memory.
        self->creation_ =
            *file ? AssetBundle::LoadFromFileAsync((*file)->string(), self->options_.crc)
                  : AssetBundle::LoadFromMemoryAsync(std::move(*body), self->options_.crc);
      });
}

void BundleDownload::TakeBundle() {
  bundle_ = std::exchange(creation_, nullptr)->GetBundle();
  if (bundle_) {
    result_ = WebResult::Success;
    return;
  }
  // This also takes away a bundle that was stored a moment ago but didn't open, so that the next
  // Send won't find it.
  BundleCache::Remove(options_.name, options_.hash);
  // Once the network was asked, a bundle that doesn't open is final; a damaged file in the cache
  // thus leads to one request and not to a loop.
  if (web_)
    result_ = WebResult::DataError;
  else
    Request();  // only what was kept is damaged
}

void BundleDownload::Wait() {
  if (creation_ && creation_->IsDone()) TakeBundle();
  if (IsDone()) return;
  creation_ = nullptr;
  body_ = nullptr;
  // Sent without the sink, so that GetBody holds the whole bundle below.
  web_ = WebRequest::Send(options_.web);
  web_->Wait();
  result_ = web_->GetResult();
  if (result_ != WebResult::Success) return;
  bundle_ = AssetBundle::LoadFromMemory(web_->GetBody(), options_.crc);
  if (!bundle_) result_ = WebResult::DataError;
}

float BundleDownload::GetProgress() const {
  if (web_) return web_->GetProgress();
  return IsDone() ? 1.0f : 0.0f;
}

std::optional<std::string> BundleDownload::GetError() const {
  if (result_ == WebResult::DataError) return "what arrived is no such bundle";
  return IsDone() && web_ ? web_->GetError() : std::nullopt;
}

}  // namespace scenix
