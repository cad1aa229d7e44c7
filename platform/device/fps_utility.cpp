/*
 * Turns a count of frames into a frame rate every half second and keeps the lowest, the highest,
 * the sum and the number of those rates. FPSCounter is the component that passes the engine's
 * Start and Update on to its FPSUtility, and its getters read from there. Start has to come before
 * the first Update to set the first deadline.
 */
#include "platform/device/fps_utility.h"

#include <algorithm>

#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace Utility {

void FPSUtility::Start() {
  // Without this the deadline would be 0 and the first frame would close a period by itself.
  m_FpsNextPeriod = scenix::Time::SinceStartup() + fpsMeasurePeriod;
}

void FPSUtility::Update() {
  ++m_FpsAccumulator;
  const double now = scenix::Time::SinceStartup();
  if (now <= m_FpsNextPeriod) return;

  // 31 frames give 31 / 0.5 = 62.
  currentFps = static_cast<uint32_t>(m_FpsAccumulator / fpsMeasurePeriod);
  m_FpsAccumulator = 0;
  // Counted from now and not from the old deadline, so a long stall closes one period instead of
  // several in a row.
  m_FpsNextPeriod = now + fpsMeasurePeriod;
  ++m_nFpsCount;
  // A sum of rates, not of frames: divided by m_nFpsCount it gives the mean rate.
  m_nTotalFps += currentFps;
  // 0 means no minimum yet. It can't be a real rate, since the closing frame itself is counted and
  // gives at least 2.
  m_nMinFps = m_nMinFps == 0 ? currentFps : std::min(m_nMinFps, currentFps);
  m_nMaxFps = std::max(m_nMaxFps, currentFps);
}

void FPSUtility::Clean() {
  // The current rate, the frame count and the deadline stay, so the period under way counts
  // towards the new figures.
  m_nFpsCount = m_nTotalFps = m_nMinFps = m_nMaxFps = 0;
}

void FPSCounter::Start() {
  fpsUtility->Start();
}

void FPSCounter::Update() {
  fpsUtility->Update();
}

uint32_t FPSCounter::GetCurrentFps() const {
  return fpsUtility->GetCurrentFps();
}

uint32_t FPSCounter::GetMinFps() const {
  return fpsUtility->GetMinFps();
}

uint32_t FPSCounter::GetMaxFps() const {
  return fpsUtility->GetMaxFps();
}

uint32_t FPSCounter::GetFpsCount() const {
  return fpsUtility->GetFpsCount();
}

uint32_t FPSCounter::GetTotalFps() const {
  return fpsUtility->GetTotalFps();
}

void FPSCounter::Clean() {
  fpsUtility->Clean();
}

uint32_t FPSUtility::GetMinFps() const {
  return m_nMinFps;
}

uint32_t FPSUtility::GetMaxFps() const {
  return m_nMaxFps;
}

uint32_t FPSUtility::GetFpsCount() const {
  return m_nFpsCount;
}

uint32_t FPSUtility::GetTotalFps() const {
  return m_nTotalFps;
}

namespace {

const auto kSampler = scenix::Register<FPSUtility>()
                          .Property<&FPSUtility::GetCurrentFps>("currentFps")
                          .Method<&FPSUtility::Start>()
                          .Method<&FPSUtility::Update>()
                          .Method<&FPSUtility::Clean>()
                          .Method<&FPSUtility::GetMinFps>()
                          .Method<&FPSUtility::GetMaxFps>()
                          .Method<&FPSUtility::GetFpsCount>()
                          .Method<&FPSUtility::GetTotalFps>();

const auto kCounter = scenix::Register<FPSCounter, scenix::Component>()
                          .Field<&FPSCounter::fpsUtility>()
                          .Property<&FPSCounter::GetCurrentFps>("currentFps")
                          .Method<&FPSCounter::Clean>()
                          .Method<&FPSCounter::GetMinFps>()
                          .Method<&FPSCounter::GetMaxFps>()
                          .Method<&FPSCounter::GetFpsCount>()
                          .Method<&FPSCounter::GetTotalFps>();

}  // namespace

}  // namespace Utility
