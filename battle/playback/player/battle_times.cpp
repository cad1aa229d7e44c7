// When each entry of a report is expected to play.
#include <algorithm>
#include <cmath>

#include "battle/playback/player/battle_player.h"
#include "engine/base/walk.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

double RoundToHundredths(double seconds) {
  return std::nearbyint(seconds * 100) / 100;  // a half goes to the even digit
}

}  // namespace

// Adds up the steps in the order prelude, episodes, postlude, and gives only episodes an entry.
// With a prelude of 1.004 s and episodes of 2 s and 1.5 s, the entries run from 1.00 to 3.004 and
// from 3.00 to 4.504. Starts are rounded but the running sum isn't, so the rounding doesn't build
// up from step to step.
void BattlePlayer::ExecuteBattleDuration() {
  std::vector<BattleReportTimeData> entries;
  double sum = 0;
  for (const Step& step : Walk(prelude)) sum += step->GetDuration();
  for (const Step& step : Walk(episodes)) {
    const double start = RoundToHundredths(sum);
    const double duration = step->GetDuration();
    sum += duration;
    // A step that takes no time adds no entry, so the two lookups by index and by time work as if
    // it weren't there.
    if (duration > 0) entries.push_back({step->reportIndex, start, sum});
  }
  for (const Step& step : Walk(postlude)) sum += step->GetDuration();
  reportTimeDataDic.Set(battleStageType, std::move(entries));
  battlePredictTimes.Set(battleStageType, sum);
}

// Gives 0 for a stage without a stored sum, which looks the same as a stage whose steps take no
// time.
double BattlePlayer::GetBattlePredictTime(int32_t stageType) const {
  const double* total = battlePredictTimes.Find(stageType);
  return total == nullptr ? 0 : *total;
}

// With entries 3 and 5 that start at 1 s and 4 s, index 5 gives 4. Index 9 lies past the last
// entry and gives that entry's start, also 4. Index 4 is missing in between and gives 0.
double BattlePlayer::GetTimeByTargetReportIndex(int32_t stageType, int32_t reportIndex) const {
  const auto* entries = reportTimeDataDic.Find(stageType);
  if (entries == nullptr || entries->empty()) return 0;
  const auto found = std::ranges::find(*entries, reportIndex, &BattleReportTimeData::reportIndex);
  if (found != entries->end()) return found->startTime;
  return entries->back().reportIndex < reportIndex ? entries->back().startTime : 0;
}

// An entry holds its start but not its end. Where two overlap because a start was rounded down,
// the earlier one wins. A time that no entry holds gives 0, as does an unknown stage.
int32_t BattlePlayer::GetReportIndexByTime(int32_t stageType, double targetTime) const {
  const auto* entries = reportTimeDataDic.Find(stageType);
  if (entries == nullptr) return 0;
  for (const BattleReportTimeData& entry : *entries) {
    if (entry.startTime <= targetTime && targetTime < entry.endTime) return entry.reportIndex;
  }
  return 0;
}

// Drops the sums and the entries together, so that no stage keeps one without the other. The text
// of WriteRealTimeData stays.
void BattlePlayer::ClearMultipleBattleDatas() {
  battlePredictTimes.Clear();
  reportTimeDataDic.Clear();
}

void BattlePlayer::WriteRealTimeData(Text res, double duration, double start, double end,
                                     Text typeName, int32_t reportIndex) {
  realTimeDataOutPut +=
      Format("{0}\t{1}\t{2}\t{3}\t{4}\t{5}\n", res, duration, start, end, typeName, reportIndex);
}

double BattlePlayer::GetBttaleTime() const {
  return Time::Now() - startTime;
}

namespace {
using P = BattlePlayer;
const auto kEntry = Register<BattleReportTimeData>()
                        .Field<&BattleReportTimeData::reportIndex>()
                        .Field<&BattleReportTimeData::startTime>()
                        .Field<&BattleReportTimeData::endTime>();
const auto kTimes = Extend<BattlePlayer>()
                        .Method<&P::ExecuteBattleDuration>()
                        .Method<&P::GetBattlePredictTime>()
                        .Method<&P::GetTimeByTargetReportIndex>()
                        .Method<&P::GetReportIndexByTime>()
                        .Method<&P::ClearMultipleBattleDatas>()
                        .Method<&P::WriteRealTimeData>()
                        .Method<&P::GetBttaleTime>()
                        .Field<&P::battleStageType>()
                        .Field<&P::needSaveTimeDataDic>()
                        .Field<&P::predictTimeOfBattle>()
                        .Field<&P::realTimeOfBattle>()
                        .Field<&P::startTime>()
                        .Field<&P::reportTimeDataDic>()
                        .Field<&P::battlePredictTimes>()
                        .Field<&P::realTimeDataOutPut>();
}  // namespace

}  // namespace Druv::Battle
