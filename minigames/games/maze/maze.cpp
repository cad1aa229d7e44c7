/*
 * Finds a shortest way between two cells of a grid by an A* search. FindPath runs Search, which
 * closes the open cell with the least F, lists or betters its neighbours, and ends once the goal
 * is open. The points stay in listed_, and visits_ tells by cell where a point stands there and
 * whether it is closed, which spares a walk through the lists. Nothing resets this state, so a
 * second search needs a new Maze.
 */
#include "minigames/games/maze/maze.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <queue>
#include <utility>

#include "engine/object/register.h"

namespace Druv::Game {

using namespace scenix;

namespace {

// Low enough that width times height, a place in listed_ and STEP times the cell count fit in
// int32_t.
constexpr int64_t kMostCells = 1 << 24;
// The order settles ties: of two neighbours with the same F, the one listed earlier is closed
// first.
constexpr std::pair<int32_t, int32_t> kNeighbours[] = {{-1, 0}, {0, -1}, {0, 1}, {1, 0}};

// Widened before subtracting, since the coordinates of a script's point can be as far apart as
// int32_t allows.
int64_t StepsBetween(const Point& point, int32_t x, int32_t y) {
  return std::abs(int64_t{point.X} - x) + std::abs(int64_t{point.Y} - y);
}

// Scripts give the start any cost that they like.
int32_t ToCost(int64_t cost) {
  return static_cast<int32_t>(std::clamp<int64_t>(cost, INT32_MIN, INT32_MAX));
}

PointRef FindAt(const Points& points, int32_t x, int32_t y) {
  const auto found = std::ranges::find_if(
      points, [&](const PointRef& point) { return StepsBetween(*point, x, y) == 0; });
  return found == points.end() ? nullptr : *found;
}

}  // namespace

MazeCells::MazeCells(int32_t width, int32_t height) : width_(width), height_(height) {
  // The product is taken in int64_t because 65536 by 65536 would overflow int32_t before the
  // comparison. A side of 0 passes and gives a maze without cells.
  if (width < 0 || height < 0 || int64_t{width} * height > kMostCells) {
    throw Error(Format("there is no maze of {0} by {1} cells", width, height));
  }
  cells_.resize(static_cast<size_t>(width * height));
}

size_t MazeCells::IndexOf(int32_t x, int32_t y) const {
  if (!Has(x, y)) throw Error(Format("the maze has no cell {0}_{1}", x, y));
  // Cells lie column after column: with a height of 9, cell 2_3 is at 2 * 9 + 3 = 21.
  return static_cast<size_t>(x * height_ + y);
}

// One by one: a long way would take more stack than there is.
Point::~Point() {
  while (ParentPoint.use_count() == 1) ParentPoint = PointRef(std::move(ParentPoint->ParentPoint));
}

// Sums in int64_t and then clamps: a G of 2147483647 with an H of 10 gives an F of 2147483647, not
// an overflow.
void Point::CalcF() {
  F = ToCost(int64_t{G} + H);
}

bool ListHelper::Exists(const Points& points, const PointRef& point) {
  return Get(points, point) != nullptr;
}

bool ListHelper::Exists(const Points& points, int32_t x, int32_t y) {
  return FindAt(points, x, y) != nullptr;
}

// Hands back the list's own point, which can be another object than the one asked for, with its
// own G and parent.
PointRef ListHelper::Get(const Points& points, const PointRef& point) {
  return FindAt(points, point->X, point->Y);
}

void ListHelper::Add(const SharedRef<Points>& points, int32_t x, int32_t y) {
  points->push_back(std::make_shared<Point>(x, y));
}

PointRef ListHelper::MinPoint(const Points& points) {
  const auto least =
      std::ranges::min_element(points, {}, [](const PointRef& point) { return point->F; });
  return least == points.end() ? nullptr : *least;
}

// The sizes are read from the member, since the parameter is empty after the move. That relies on
// MazeArray being declared before visits_.
Maze::Maze(SharedRef<MazeCells> maze)
    : MazeArray(std::move(maze)),
      visits_(static_cast<size_t>(MazeArray->GetWidth() * MazeArray->GetHeight())) {}

Maze::Visit& Maze::VisitOf(const Point& point) {
  return visits_[MazeArray->IndexOf(point.X, point.Y)];
}

// A point outside is just not open, where VisitOf would throw. So a goal beyond the maze ends in
// null once the reachable cells are used up.
bool Maze::IsOpen(const Point& point) const {
  if (!MazeArray->Has(point.X, point.Y)) return false;
  const Visit& visit = visits_[MazeArray->IndexOf(point.X, point.Y)];
  return visit.listed >= 0 && !visit.isClosed;
}

PointRef Maze::FindPath(const PointRef& start, const PointRef& end, bool IsIgnoreCorner) {
  PointRef found = Search(start, end, IsIgnoreCorner);
  OpenList = listed_;
  // listed_ still holds the closed points; dropping them leaves the open ones in the order of
  // listing.
  std::erase_if(OpenList, [this](const PointRef& point) { return !IsOpen(*point); });
  return found;
}

PointRef Maze::Search(const PointRef& start, const PointRef& end, bool IsIgnoreCorner) {
  const Point& goal = *end;
  // By F, then by the order of listing. A point that gets a better F is entered once more.
  using Turn = std::pair<int32_t, int32_t>;
  // std::greater puts the least pair on top, which is the point that ListHelper::MinPoint would
  // pick from a list in the order of listing.
  std::priority_queue<Turn, std::vector<Turn>, std::greater<>> open;
  const auto list = [&](const PointRef& point) {
    // The size before push_back is the place that the point is about to get; the start gets 0.
    VisitOf(*point) = {static_cast<int32_t>(listed_.size()), false};
    open.emplace(point->F, VisitOf(*point).listed);
    listed_.push_back(point);
  };

  start.Require();
  list(start);
  while (!open.empty()) {
    const PointRef current = listed_[static_cast<size_t>(open.top().second)];
    open.pop();
    // Skips entries that are out of date. A point entered with F 60 and again with 40 is closed by
    // the 40, and the 60 turns up later for a closed cell.
    if (std::exchange(VisitOf(*current).isClosed, true)) continue;
    CloseList.push_back(current);

    for (const PointRef& fresh : SurrroundPoints(current, IsIgnoreCorner)) {
      const int32_t place = VisitOf(*fresh).listed;
      if (place < 0) {
        // Must come before list, which puts the point's F into the queue.
        NotFoundPoint(current, end, fresh);
        list(fresh);
        continue;
      }
      const PointRef known = listed_[static_cast<size_t>(place)];
      const int32_t before = known->F;
      FoundPoint(current, known);
      // The queue can't change an entry, so the better F goes in beside the old one.
      if (known->F < before) open.emplace(known->F, place);
    }
    // Stopping here is early enough: a neighbour with G 40 and H 10 was closed as the least F, 50,
    // and that is already the goal's G. The result is the listed point; the caller's `end` gets no
    // parent. A start on the goal's cell is closed in the first turn and is not opened again, so
    // that search runs on to null.
    if (IsOpen(goal)) return listed_[static_cast<size_t>(VisitOf(goal).listed)];
  }
  return nullptr;
}

void Maze::FoundPoint(const PointRef& current, const PointRef& point) const {
  const int32_t cost = CalcG(current, point);
  // At equal cost the earlier parent stays, which keeps the choice among equally short ways
  // stable. H needs no update, as it depends on the cell alone.
  if (cost >= point->G) return;
  point->ParentPoint = current;
  point->G = cost;
  point->CalcF();
}

void Maze::NotFoundPoint(const PointRef& current, const PointRef& end,
                         const PointRef& point) const {
  point->ParentPoint = current;
  point->G = CalcG(current, point);
  point->H = CalcH(end, point);
  point->CalcF();
}

// The neighbour doesn't matter, because without diagonals each step costs the same: from a start
// with G 5, the third cell on has 35.
int32_t Maze::CalcG(const PointRef& current, const PointRef&) const {
  return ToCost(int64_t{current->G} + STEP);
}

// From 1_1 to 3_4 it is 2 + 3 steps, so 50. Walls can only lengthen that, so the guess doesn't
// exceed the real cost, and a shortest way isn't passed over.
int32_t Maze::CalcH(const PointRef& end, const PointRef& point) const {
  return ToCost(STEP * StepsBetween(*point, end->X, end->Y));
}

Points Maze::SurrroundPoints(const PointRef& point, bool IsIgnoreCorner) const {
  Points neighbours;
  neighbours.reserve(std::size(kNeighbours));
  MazeArray->IndexOf(point->X, point->Y);  // refuses one outside
  for (const auto& [right, up] : kNeighbours) {
    // The point is inside the maze by now, so adding 1 or -1 can't overflow.
    const int32_t x = point->X + right, y = point->Y + up;
    if (CanReach(point, x, y, IsIgnoreCorner)) neighbours.push_back(std::make_shared<Point>(x, y));
  }
  return neighbours;
}

bool Maze::CanReach(const PointRef& start, int32_t x, int32_t y, bool) const {
  // The first test must stay first, since IndexOf throws outside the maze. The last refuses
  // diagonals, which are 2 steps away, and the cell itself, at 0.
  return CanReach(x, y) && !visits_[MazeArray->IndexOf(x, y)].isClosed &&
         StepsBetween(*start, x, y) == 1;
}

bool Maze::CanReach(int32_t x, int32_t y) const {
  return MazeArray->Has(x, y) && MazeArray->Get(x, y) == 0;
}

bool MyPathNode::IsWalkable(const Value&) const {
  return !IsWall;
}

namespace {

const auto kCells = Register<MazeCells>()
                        .Constructor<int32_t, int32_t>()
                        .Property<&MazeCells::GetWidth>("width")
                        .Property<&MazeCells::GetHeight>("height")
                        .Method<&MazeCells::Get>()
                        .NoSlot()
                        .Method<&MazeCells::Set>()
                        .NoSlot();

const auto kPoint = Register<Point>()
                        .Constructor<int32_t, int32_t>()
                        .Field<&Point::X>()
                        .Field<&Point::Y>()
                        .Field<&Point::G>()
                        .Field<&Point::H>()
                        .Field<&Point::F>()
                        .Field<&Point::ParentPoint>()
                        .Method<&Point::CalcF>();

// A list that Add can be given.
SharedRef<Points> NewList() {
  return std::make_shared<Points>();
}

const auto kHelper =
    Register<ListHelper>()
        .Method<Overload<bool(const Points&, const PointRef&)>(&ListHelper::Exists)>()
        .Method<Overload<bool(const Points&, int32_t, int32_t)>(&ListHelper::Exists)>()
        .Method<&ListHelper::Get>()
        .Method<&ListHelper::Add>()
        .Method<&ListHelper::MinPoint>()
        .Method<&NewList>()
        .NoSlot()
        .Extensions();

const auto kMaze =
    Register<Maze>()
        .Constructor<SharedRef<MazeCells>>()
        .Constant<&Maze::STEP>()
        .Constant<&Maze::OBLIQUE>()
        .Property<&Maze::GetMazeArray>("MazeArray")
        .Property<&Maze::GetOpenList>("OpenList")
        .Property<&Maze::GetCloseList>("CloseList")
        .Method<&Maze::FindPath>()
        .Method<&Maze::SurrroundPoints>()
        .Method<Overload<bool(const PointRef&, int32_t, int32_t, bool) const>(&Maze::CanReach)>()
        .Method<Overload<bool(int32_t, int32_t) const>(&Maze::CanReach)>();

const auto kNode = Register<MyPathNode>()
                       .Field<&MyPathNode::X>()
                       .Field<&MyPathNode::Y>()
                       .Field<&MyPathNode::IsWall>()
                       .Method<&MyPathNode::IsWalkable>();

}  // namespace

// A member of Maze, unlike the constants above, because these four methods are private.
const bool Maze::kSteps = Extend<Maze>()
                              .Step<&Maze::FoundPoint>()
                              .Step<&Maze::NotFoundPoint>()
                              .Step<&Maze::CalcG>()
                              .Step<&Maze::CalcH>();

}  // namespace Druv::Game
