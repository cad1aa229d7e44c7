#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Druv {

// The server's end of connections, on a port of this machine, worked by the test itself. Frames run
// while it waits; when what it waits for doesn't come, it throws Error.
class TestPeer {
 public:
  TestPeer();
  ~TestPeer();
  TestPeer(const TestPeer&) = delete;

  int GetPort() const noexcept { return port_; }
  void StopListening();  // connecting is refused from now on
  void Clog();           // connecting takes for ever from now on

  void Accept();  // the operations below are of the connection accepted last
  int GetDescriptor() const { return open_.back(); }
  void Send(std::string_view bytes);
  std::string Read(size_t size);  // less when the client has hung up
  std::string ReadUpTo(std::string_view end);
  void HangUp();
  void Reset();

 private:
  int listener_;
  int port_;
  std::vector<int> open_;
};

// Pieces of the wire, written out here so that tests don't rest on the code that they check.
std::string LittleEndian(uint64_t value, int size);
std::string ServerMessage(uint32_t action, std::string_view rest);  // from 1 to 2, of module 7
std::string Frame(std::string_view payload);
std::string CompressedFrame(std::string_view payload);
std::string Pattern(size_t size);  // bytes that show a shift

}  // namespace Druv
