#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

namespace Vendar::DynamicAtlas {

// Which entry of a page goes when room is needed. Each slot is in one of three segments, by what
// happened to it last. The order within one is roughly that of arrival. Main thread.
class NativeLru {
 public:
  enum Segment : uint8_t { kEden = 1, kProbation = 2, kProtected = 3 };

  explicit NativeLru(int capacity = 0);

  // The last two take a slot that is in no segment as new.
  void OnNew(int slot);
  void OnHit(int slot);
  void OnDemoteToProbation(int slot);

  // Takes out the latest slot that isn't pinned: of Probation, else Eden, else Protected. False,
  // with -1, when there is none.
  bool TryEvict(const std::vector<bool>& pinned, int& victim);
  void Remove(int slot);
  void RemoveFrom(int slot, uint8_t st);  // only from that segment's list
  void Dispose();

  std::vector<int> Eden;       // inserted
  std::vector<int> Probation;  // released
  std::vector<int> Protected;  // acquired again
  std::unordered_map<int, uint8_t> Membership;

 private:
  std::vector<int>& ListOf(uint8_t segment);
  void MoveTo(int slot, Segment segment);
};

}  // namespace Vendar::DynamicAtlas
