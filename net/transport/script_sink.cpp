#include "net/transport/script_sink.h"

#include <atomic>
#include <functional>

#include "core/runtime/switch_queue.h"
#include "engine/base/guard.h"
#include "engine/frame/dispatcher.h"

namespace Druv::Base {

namespace {

constexpr int32_t kMostWaitingBytes = 1 << 20;

class TableSink final : public ISocketSink {
 public:
  explicit TableSink(scenix::LuaTable table) : table_(std::move(table)) {}

  static scenix::Routine Deliver(std::weak_ptr<TableSink> weak) {
    do {
      co_await scenix::NextFrame();
    } while (DeliverWaiting(weak.lock()));
  }

  void OnReceive(uint32_t id, const scenix::Bytes& buffer, int32_t offset, int32_t size) override {
    const auto message = PartOf(buffer, offset, size);
    waitingBytes_ += size + NetData::MESSAGE_LENFIELD_LEN;  // empty ones count, too
    Queue("OnReceive", id, scenix::Bytes(message.begin(), message.end()), 0, size);
  }
  bool HasRoom() override { return waitingBytes_ < kMostWaitingBytes; }
  void OnConnect(uint32_t id) override { Queue("OnConnect", id); }
  void OnClose(uint32_t id) override { Queue("OnClose", id); }
  void OnConnectError(uint32_t id, SOCKET_ERROR reason) override {
    Queue("OnConnectError", id, static_cast<int32_t>(reason));
  }
  void OnReconnect(uint32_t id) override { Queue("OnReconnect", id); }
  void OnFinishSendData(NodePtr<NetData> node) override {
    Queue("OnFinishSendData", scenix::SharedRef<Node<NetData>>(std::move(node)));
  }

 private:
  template <class... A>
  void Queue(const char* name, A... arguments) {
    events_.Push([=, this] {
      const auto function = table_.Get<scenix::LuaFunction>(name);
      if (function && *function) function->Call(table_, arguments...);
    });
  }

  static bool DeliverWaiting(const scenix::SharedRef<TableSink>& sink) {
    if (!sink) return false;
    sink->waitingBytes_ = 0;
    sink->events_.Switch();
    while (!sink->events_.Empty()) scenix::Guard(sink->events_.Pop());
    return true;
  }

  const scenix::LuaTable table_;
  SwitchQueue<std::function<void()>> events_;
  std::atomic<int64_t> waitingBytes_ = 0;  // since the last frame
};

}  // namespace

scenix::SharedRef<ISocketSink> SinkOfComponent(scenix::Ref<scenix::Object> component) {
  auto* sink = dynamic_cast<ISocketSink*>(&*component);
  if (sink == nullptr)
    throw scenix::Error(component->GetName() + " is no sink for a socket client");
  return {std::make_shared<scenix::Keep<scenix::Object>>(component), sink};
}

scenix::SharedRef<ISocketSink> SinkFromScript(const scenix::LuaReference& sink) {
  if (!sink) return nullptr;
  if (const auto component = sink.As<scenix::Ref<scenix::Object>>()) {
    return SinkOfComponent(*component);
  }
  const auto table = sink.As<scenix::LuaTable>();
  if (!table) throw scenix::Error("the sink of a socket client is a component or a table");
  const auto made = std::make_shared<TableSink>(*table);
  scenix::Dispatcher::StartRoutine(TableSink::Deliver(made));
  return made;
}

}  // namespace Druv::Base
