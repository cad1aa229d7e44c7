#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/object/value.h"

namespace Druv::Game {

// Numbers by column and row; 0 can be walked on. Get and Set throw Error outside of it.
class MazeCells {
 public:
  MazeCells(int32_t width, int32_t height);

  int32_t GetWidth() const noexcept { return width_; }
  int32_t GetHeight() const noexcept { return height_; }
  bool Has(int32_t x, int32_t y) const noexcept {
    return x >= 0 && x < width_ && y >= 0 && y < height_;
  }
  size_t IndexOf(int32_t x, int32_t y) const;
  int32_t Get(int32_t x, int32_t y) const { return cells_[IndexOf(x, y)]; }
  void Set(int32_t x, int32_t y, int32_t value) { cells_[IndexOf(x, y)] = value; }

 private:
  int32_t width_, height_;
  std::vector<int32_t> cells_;
};

// A cell on the way of a search.
struct Point {
  Point(int32_t x, int32_t y) noexcept : X(x), Y(y) {}
  ~Point();
  void CalcF();

  int32_t X, Y;
  int32_t G = 0;  // the cost from the start
  int32_t H = 0;  // and a guess of that to the end
  int32_t F = 0;
  scenix::SharedRef<Point> ParentPoint;
};

using PointRef = scenix::SharedRef<Point>;
using Points = std::vector<PointRef>;

// Lists of points, which are compared by their cells. Null where there is none.
class ListHelper {
 public:
  static bool Exists(const Points& points, const PointRef& point);
  static bool Exists(const Points& points, int32_t x, int32_t y);
  static PointRef Get(const Points& points, const PointRef& point);
  static void Add(const scenix::SharedRef<Points>& points, int32_t x, int32_t y);
  static PointRef MinPoint(const Points& points);  // by F; the first of equals
};

// One search for a shortest way, without diagonal steps, whatever IsIgnoreCorner says.
class Maze {
 public:
  static constexpr int32_t STEP = 10;
  static constexpr int32_t OBLIQUE = 14;

  explicit Maze(scenix::SharedRef<MazeCells> maze);

  // The end, whose parents lead back to `start`. Null when there is no way, and when the two are on
  // one cell.
  PointRef FindPath(const PointRef& start, const PointRef& end, bool IsIgnoreCorner);
  // New points for the neighbours that can be entered: left, below, above, right.
  Points SurrroundPoints(const PointRef& point, bool IsIgnoreCorner) const;
  bool CanReach(const PointRef& start, int32_t x, int32_t y, bool IsIgnoreCorner) const;
  bool CanReach(int32_t x, int32_t y) const;

  const scenix::SharedRef<MazeCells>& GetMazeArray() const noexcept { return MazeArray; }
  // As the search has left them.
  const Points& GetOpenList() const noexcept { return OpenList; }
  const Points& GetCloseList() const noexcept { return CloseList; }

 private:
  // What the search knows of a cell.
  struct Visit {
    int32_t listed = -1;  // its place in listed_
    bool isClosed = false;
  };

  PointRef Search(const PointRef& start, const PointRef& end, bool IsIgnoreCorner);
  // A way to `point` leads through `current`. The first is for one that is open already.
  void FoundPoint(const PointRef& current, const PointRef& point) const;
  void NotFoundPoint(const PointRef& current, const PointRef& end, const PointRef& point) const;
  int32_t CalcG(const PointRef& current, const PointRef& point) const;
  int32_t CalcH(const PointRef& end, const PointRef& point) const;

  Visit& VisitOf(const Point& point);
  bool IsOpen(const Point& point) const;

  static const bool kSteps;

  const scenix::SharedRef<MazeCells> MazeArray;
  std::vector<Visit> visits_;
  Points listed_;  // all that ever were open, in that order
  Points OpenList;
  Points CloseList;
};

// A cell for the scripts' own searches.
struct MyPathNode {
  int32_t X = 0, Y = 0;
  bool IsWall = false;

  bool IsWalkable(const scenix::Value& context) const;
};

}  // namespace Druv::Game
