/*
 * Keeps shared elements in a binary heap with the lowest or highest score on top. It lies in one
 * array: the children of slot i are at 2i and 2i + 1, its parent at i / 2. A new element goes in
 * behind the last and moves up; a removed one is replaced by the last, which then moves up or
 * down. An element is told its slot whenever it is put somewhere, so its holder can pass that
 * number to RemoveAt, or to RebuildAtIndex after changing the score.
 */
#pragma once

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "engine/base/error.h"
#include "engine/math/scalar.h"
#include "engine/object/shared_ref.h"

namespace zerk::MiniGameBase {

enum class BinaryHeapSortMode { kMin = 0, kMax = 1 };
enum class BinaryHeapBuildMode { kNLog = 1, kN = 2 };  // one by one; all at once

// What a heap needs of an element: its score, and that it keeps the slot which it is told.
template <class T>
concept IBinaryHeapElement = requires(T element) {
  { element.SortScore() } -> std::convertible_to<double>;
  element.SetHeapIndex(1);
};

// Keeps the best element on top. Slots count from 1; equal scores have no order of their own.
template <IBinaryHeapElement T>
class BinaryHeap {
 public:
  using Element = scenix::SharedRef<T>;

  // minSize counts slot 0, which is never used: 128 slots hold 127 elements.
  BinaryHeap(int minSize, BinaryHeapSortMode sortMode)
      : mArray(static_cast<size_t>(std::max(minSize, 1))), mSortMode(sortMode) {}
  BinaryHeap(const std::vector<Element>& dataArray, BinaryHeapSortMode sortMode)
      : BinaryHeap(static_cast<int>(dataArray.size()) + 1, sortMode) {
    Insert(dataArray, BinaryHeapBuildMode::kN);
  }

  bool HasValue() const noexcept { return mLastChildIndex > 0; }
  int GetSlotCount() const noexcept { return static_cast<int>(mArray.size()); }
  // These are null where there is no element.
  Element Top() const { return GetElement(1); }
  Element GetElement(int index) const { return IsUsed(index) ? At(index) : nullptr; }
  // An empty heap gives null, as RemoveAt ignores slot 1 then. A removed element isn't told and
  // keeps its old number, which must not be used again.
  Element Pop() {
    Element top = Top();
    RemoveAt(1);
    return top;
  }

  void Clear() {
    mLastChildIndex = 0;
    mArray = std::vector<Element>(kClearedSlots);
  }

  // Both throw Error for null, and change nothing then.
  void Insert(Element element) {
    RefuseNull(element);
    if (mLastChildIndex + 1 == GetSlotCount()) ResizeArray(-1);
    Put(++mLastChildIndex, std::move(element));
    ProcolateUp(mLastChildIndex);
  }
  void Insert(const std::vector<Element>& dataArray, BinaryHeapBuildMode buildMode) {
    for (const Element& element : dataArray) RefuseNull(element);
    const int slots = mLastChildIndex + static_cast<int>(dataArray.size()) + 1;
    if (GetSlotCount() < slots) ResizeArray(slots);
    if (buildMode == BinaryHeapBuildMode::kNLog) {
      for (const Element& element : dataArray) Insert(element);
    } else {
      // The order is broken until SortAsCurrentMode has run over old and new elements together.
      for (const Element& element : dataArray) Put(++mLastChildIndex, element);
      SortAsCurrentMode();
    }
  }

  void RemoveAt(int index) {
    if (!IsUsed(index)) return;
    Element last = std::move(At(mLastChildIndex--));
    // The last element itself was removed, so there is no gap to fill.
    if (!IsUsed(index)) return;
    Put(index, std::move(last));
    // The moved element may come from another branch and beat its new parent. In a min heap of 1,
    // 10, 2, 11, 12, 3, 4, removing slot 4 puts the 4 under the 10, so it has to go up.
    RebuildAtIndex(index);
  }

  // For an element whose score has changed.
  void RebuildAtIndex(int index) {
    if (index > 1 && IsUsed(index) && IsBetter(At(index), At(index / 2)))
      ProcolateUp(index);
    else
      ProcolateDown(index);
  }

  void Sort(BinaryHeapSortMode sortMode) {
    if (std::exchange(mSortMode, sortMode) != sortMode) SortAsCurrentMode();
  }
  // Goes from the last slot with a child back to the top, so the subtrees are in order when their
  // parent sinks. With 6 elements it takes slots 3, 2, 1.
  void SortAsCurrentMode() {
    for (int index = mLastChildIndex / 2; index >= 1; --index) ProcolateDown(index);
  }

  // A negative size: by the growth factor. It never shrinks.
  void ResizeArray(int newSize) {
    if (newSize < 0) {
      const float grown = kGrowthFactor * static_cast<float>(GetSlotCount());
      // The added 4 helps small heaps: 4 slots become 8, not 6, while 10 become 16.
      newSize = std::max(GetSlotCount() + 4, scenix::RoundToInt(grown));
    }
    if (newSize > kMostSlots) {
      throw scenix::Error(
          "Binary Heap Size really large (2^18). A heap size this large is probably the cause of "
          "pathfinding running in an infinite loop. \nRemove this check (in BinaryHeap) if you are "
          "sure that it is not caused by a bug");
    }
    mArray.resize(static_cast<size_t>(std::max(newSize, GetSlotCount())));
  }

  void ProcolateUp(int index) {
    if (!IsUsed(index)) return;
    // Lifts the item out and slides worse parents down into the gap, so the item is put only once.
    // The gap is null meanwhile and must not be scored.
    Element item = std::move(At(index));
    for (; index > 1 && IsBetter(item, At(index / 2)); index /= 2) {
      Put(index, std::move(At(index / 2)));
    }
    Put(index, std::move(item));
  }
  void ProcolateDown(int index) {
    if (!IsUsed(index)) return;
    Element item = std::move(At(index));
    for (int child = 2 * index; child <= mLastChildIndex; child = 2 * index) {
      // Without the first test a lone left child would be compared with an unused slot.
      if (child < mLastChildIndex && IsBetter(At(child + 1), At(child))) ++child;
      if (!IsBetter(At(child), item)) break;
      Put(index, std::move(At(child)));
      index = child;
    }
    Put(index, std::move(item));
  }

 private:
  static constexpr float kGrowthFactor = 1.6f;
  static constexpr size_t kClearedSlots = 10;
  static constexpr int kMostSlots = 1 << 30;

  static void RefuseNull(const Element& element) {
    if (element == nullptr) throw scenix::Error("BinaryHeap Not Support Insert Null Object");
  }
  bool IsUsed(int index) const noexcept { return index >= 1 && index <= mLastChildIndex; }
  // Strict, so that equal scores stay put and end the climb or descent.
  bool IsBetter(const Element& a, const Element& b) const {
    return mSortMode == BinaryHeapSortMode::kMin ? a->SortScore() < b->SortScore()
                                                 : a->SortScore() > b->SortScore();
  }
  Element& At(int index) { return mArray[static_cast<size_t>(index)]; }
  const Element& At(int index) const { return mArray[static_cast<size_t>(index)]; }
  // Elements enter slots only here, which keeps their numbers right. The element must not be null.
  void Put(int index, Element element) {
    element->SetHeapIndex(index);
    At(index) = std::move(element);
  }

  std::vector<Element> mArray;
  int mLastChildIndex = 0;
  BinaryHeapSortMode mSortMode;
};

}  // namespace zerk::MiniGameBase
