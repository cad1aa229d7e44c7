#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/frame/routine.h"
#include "engine/scene/component.h"
#include "engine/web/web_request.h"

namespace global {

// One bundle to fetch before the game needs it. A routine on a host component sends the units'
// requests, a few at a time, and puts them into PreposeWebRequestBox. Main thread.
//
//   ScenixWebRequestUnit::SetBehvBehaviour(component);
//   ScenixWebRequestUnit("http://host", "art/hero_<hash>");
//   ScenixWebRequestUnit::Start();
//
// A copy is the same unit.
class ScenixWebRequestUnit {
 public:
  // Lists the unit, unless one of the texts is empty.
  ScenixWebRequestUnit(const std::string& host, const std::string& url);

  static void SetBehvBehaviour(const scenix::Ref<scenix::Component>& behaviour);
  static void Start();
  static void Stop();
  static void Clear();  // requests that were sent stay in the box

  static bool IsRunning();
  static int32_t GetPreposeMax();
  static void SetPreposeMax(int32_t count);  // nothing for 0 and less
  static bool IsEnableLog();
  static scenix::Ref<scenix::Component> GetParent();

  void CreateWebRequest() const;
  void Send() const;
  bool IsOver() const;  // done, failed, or taken by somebody

 private:
  struct State {
    std::string host;
    std::string url;
    scenix::SharedRef<scenix::AsyncOperation> webRequest;
    double sendAt = -1;  // seconds since start
    bool isOver = false;
  };

  static scenix::Routine Download();
  static void LeaveOutTaken();
  static bool Advance();
  std::string FullUrl() const;
  void CheckDone() const;
  void End() const;

  scenix::SharedRef<State> state_;

  static inline bool isRunning = false;
  static inline int32_t preposeAlive = 0;
  static inline int32_t preposeMax = 4;
  static inline scenix::Ref<scenix::Component> parent;
  static std::vector<ScenixWebRequestUnit> units;
  static inline scenix::RoutineHandle coDownload;
  static inline int32_t int_isEnableLog = -1;  // -1: not read yet
};

}  // namespace global
