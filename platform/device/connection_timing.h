#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/component.h"

namespace Druv::Script {

// Times requests to one service by its address and by its name, in the background, and logs the
// average of the middle samples for each. Its settings are preferences, "ConnectTest_...". Times
// are milliseconds; they count once the matching test is complete.
class ConnectTest : public scenix::Component {
 public:
  enum class CONNECT_TYPE { DIRECTLY = 1, INDIRECTLY = 2 };

  ConnectTest();

  // Destroys the scene object instead when the test is switched off or was made not long ago.
  void SendRequest(const std::string& url1, const std::string& url2);
  static std::string AppendTime(const std::string& path);  // so that no cache answers

  bool GetDirectlyConnectComplete() const;
  bool GetIndirectlyConnectComplete() const;
  std::vector<double> GetDirectlyConnectTime() const;
  std::vector<double> GetIndirectlyConnectTime() const;
  std::vector<double> GetValidDirectlyConnectTime() const;
  std::vector<double> GetValidIndirectlyConnectTime() const;
  double GetDirectlyAverageConnectTime();
  double GetIndirectlyAverageConnectTime();

 private:
  struct Settings {
    int32_t m_parallelismNum;
    int32_t m_totalNum;
    int32_t m_validNum;
    int32_t m_timeOut;
  };
  class Series;

  static Settings ReadSettings();

  const Settings settings_;
  // Shared with the workers, which may outlive the component.
  scenix::SharedRef<Series> directly_;
  scenix::SharedRef<Series> indirectly_;
};

}  // namespace Druv::Script
