// Frames of scripts, as a game has them: their middle and their worst, by the thread's own time.
#include <algorithm>
#include <ctime>
#include <string>
#include <vector>

#include "benchmark/compare.h"
#include "engine/lua/lua_env.h"

namespace scenix::bench {

namespace {

// Both figures are in seconds and come from the same sorted list of one player's frames.
struct FrameTimes {
  double median;
  double worst;  // of a hundred
};

// Time that the calling thread spends asleep or displaced by others isn't counted, so a busy
// machine disturbs the figures less. What other threads do for the frame isn't counted either.
double ThreadSeconds() noexcept {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// Runs `script`, whose function is a frame's work, in several environments in turns.
std::vector<FrameTimes> PlayFrames(int settling, int frames,
                                   const std::vector<std::string>& scripts) {
  struct Player {
    LuaEnv env;
    LuaFunction play;
    std::vector<double> times;
  };
  std::vector<Player> players(scripts.size());
  for (size_t i = 0; i < scripts.size(); ++i) {
    // The script itself runs once, here and untimed. It builds its data and returns the function
    // that is then called with each frame's number.
    players[i].play = players[i].env.Load(scripts[i]).Call<LuaFunction>();
  }
  for (int frame = 0; frame < settling + frames; ++frame) {
    // The environments take turns within each frame, not one after the other as a whole, so that a
    // change in the machine's speed during the run falls on all of them alike.
    for (Player& player : players) {
      const double begin = ThreadSeconds();
      player.play.Call(frame);
      player.env.Tick();
      // The first `settling` frames run like the others but leave no time behind. Tick counts as
      // part of the frame, since it ran before the clock is read again.
      if (frame >= settling) player.times.push_back(ThreadSeconds() - begin);
    }
  }
  std::vector<FrameTimes> measured;
  for (Player& player : players) {
    std::ranges::sort(player.times);
    // With 1000 times these are the entries 500 and 990 of the sorted list, with 600 they are 300
    // and 594. At least one frame must have been measured, or there is no entry to read.
    measured.push_back(
        {player.times[player.times.size() / 2], player.times[player.times.size() * 99 / 100]});
  }
  return measured;
}

const Figure kSmallFunctions{
    "3,000 small functions a frame, median and 99th percentile", "x the interpreter alone's", 1.3,
    [] {
      // Each text is loaded by itself, with its own numbers in it, so the runtime gets 3,000
      // separate pieces of code and not one function 3,000 times. For i = 20 the sum is 20 * (1 +
      // 2 + 3 + 4) = 200, which takes the branch over 100; for i = 5 it is 50, which doesn't.
      const std::string script = R"(
        local functions = {}
        for i = 1, 3000 do
          functions[i] = assert(loadstring(([[
            local unit = {life = %d, items = {1, 2, 3, 4}}
            return function(frame)
              local sum = 0
              for i = 1, #unit.items do sum = sum + unit.items[i] * %d end
              if (frame + %d) %% 7 == 0 then unit.life = unit.life - 1
              elseif sum > 100 then unit.life = unit.life + 1 end
              if unit.life < 0 then unit.life = 100 end
              return sum + unit.life
            end]]):format(i % 100, i, i)))()
        end
        return function(frame)
          for i = 1, #functions do functions[i](frame) end
        end)";
      // The second environment runs the same script with the compiler off and is the measure for
      // the first. The larger of the two ratios counts, so a good median can't hide bad worst
      // frames.
      const auto times = PlayFrames(500, 1000, {script, "jit.off()" + script});
      return std::max(times[0].median / times[1].median, times[0].worst / times[1].worst);
    }};

const Figure kGarbage{"frames with 3 MB of garbage each, 99th percentile", "x their median", 5, [] {
                        const FrameTimes times = PlayFrames(200, 600, {R"(
        local tables = {}
        for i = 1, 200 do
          tables[i] = {}
          for k = 1, 1000 do
            tables[i][k] = {id = k, name = "record " .. i .. "/" .. k, list = {k, k + 1}}
          end
        end
        kept = nil
        return function(frame)
          for i = 1, 35000 do kept = {i, frame} end
        end)"})[0];
                        // Measured against its own median, the result depends little on how fast
                        // the machine is.
                        return times.worst / times.median;
                      }};

}  // namespace

}  // namespace scenix::bench
