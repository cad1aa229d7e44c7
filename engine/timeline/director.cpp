/*
 * Runs one play of a timeline at a time. Begin makes a PlayableGraph, Advance moves the time on
 * each turn and has the graph evaluate it, and Stop lets go of the graph. Calls into the graph run
 * behaviours that may stop, pause, seek or restart this same director. So the methods hold the
 * graph by a pointer of their own during such calls, set the director's state before them, and
 * check afterwards whether `graph_` is still the same.
 */
#include "engine/timeline/director.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/timeline/playable_graph.h"

namespace scenix {

namespace {
// Frame lengths are floats: ten frames of 0.1 s are to end a timeline of one second.
constexpr double kEndTolerance = 1e-6;
}  // namespace

void Director::SetTimeline(Ref<Timeline> timeline) {
  while (graph_ != nullptr) Stop();  // the end of one play may begin another
  timeline_ = timeline;
  // Drops the bindings of tracks that have ended; those of living tracks stay, whichever timeline
  // they belong to.
  std::erase_if(bound_, [](const auto& entry) { return !entry.first; });
}

void Director::SetBinding(Ref<Track> track, Ref<Object> object) {
  if (track) bound_[track] = object;
}

Ref<Object> Director::GetBinding(Ref<Track> track) const {
  if (!track) return nullptr;
  if (const auto entry = bound_.find(track); entry != bound_.end()) return entry->second;
  // Authored bindings go by name, so tracks of the same name share one, while those from
  // SetBinding go by the track itself.
  const Ref<Object>* authored = bindings.Find(track->GetName());
  return authored == nullptr ? nullptr : *authored;
}

Ref<SceneObject> Director::GetReference(const std::string& name) const {
  const Ref<SceneObject>* object = references.Find(name);
  return object == nullptr ? nullptr : *object;
}

// A play that is already there is left as it is, with its state. A new one needs `graph_` set
// before SetTime, so that the time is cut to the graph's duration and the graph is moved there. A
// time set while stopped takes precedence over `initialTime`, unless it is 0.
bool Director::Begin(State state) {
  if (graph_ != nullptr) return true;
  if (!timeline_ || !IsActiveAndEnabled()) return false;
  const auto graph = graph_ = std::make_shared<PlayableGraph>(*timeline_, *this);
  state_ = state;
  SetTime(time_ != 0 ? time_ : initialTime);
  graph->Start();
  // Start may have run behaviours that ended this play or began another, which must not be stopped
  // here.
  if (graph_ == graph && graph->GetDuration() <= 0) Stop();
  return graph_ == graph;
}

void Director::Play() {
  // Begin doesn't touch the state of a paused play, so this assignment is what resumes it.
  if (Begin(State::Playing)) state_ = State::Playing;
}

void Director::Pause() {
  if (!IsPlaying()) return;
  state_ = State::Paused;
  // The temporary pointer keeps the graph alive if a behaviour stops the director during the call.
  std::shared_ptr(graph_)->PauseClips();
}

// Everything is reset before the graph is told. A nested Stop then finds no graph, and a Play from
// a behaviour keeps its new time and state.
void Director::Stop() {
  const auto graph = std::exchange(graph_, nullptr);
  state_ = State::Stopped;
  time_ = 0;
  if (graph != nullptr) graph->Stop();
}

// Without a play this begins one that stays paused afterwards. The frame has a length of 0, as no
// time passes.
void Director::Evaluate() {
  if (!Begin(State::Paused)) return;
  std::shared_ptr(graph_)->Evaluate(time_, {FrameData::Kind::Evaluate, 0}, true);
}

void Director::SetTime(double time) {
  // Negative times and NaN both fail the comparison and become 0.
  time_ = time > 0 ? std::min(time, GetDuration()) : 0;
  isTimeShown_ = false;
  if (graph_ != nullptr) graph_->Seek(time_);
}

double Director::GetDuration() const {
  if (graph_ != nullptr) return graph_->GetDuration();
  return timeline_ ? timeline_->GetDuration() : 0;
}

void Director::OnEnable() {
  Animated::OnEnable();
  if (playOnAwake) Play();
}

void Director::OnDisable() {
  Animated::OnDisable();
  Stop();
}

float Director::GetDelta() const noexcept {
  return clock == Clock::GameTime ? Time::Delta() : Time::UnscaledDelta();
}

void Director::Advance() {
  if (!IsPlaying() || clock == Clock::Manual) return;
  const auto graph = graph_;
  const FrameData frame{FrameData::Kind::Playback, GetDelta()};
  const double duration = graph->GetDuration();
  // The first turn after a begin or a seek shows the time as it stands. From 0 with frames of 0.25
  // s, the turns show 0, 0.25, 0.5.
  const double reached = time_ + (std::exchange(isTimeShown_, true) ? frame.deltaTime : 0);
  const bool isAtEnd = reached >= duration - kEndTolerance;
  time_ = isAtEnd ? duration : reached;
  graph->Evaluate(time_, frame, wrapMode == WrapMode::Hold);
  // `isTimeShown_` was set above, so finding it false means that a behaviour has called SetTime.
  // Its wish then goes before what the wrap mode would do at the end.
  const bool wasInterrupted = graph_ != graph || !IsPlaying() || !isTimeShown_;
  if (!isAtEnd || wasInterrupted) return;

  if (wrapMode == WrapMode::None) {
    Stop();
  } else if (wrapMode == WrapMode::Loop) {
    // Carries the excess over: 1.05 s in a timeline of 1 s goes on at 0.05. The maximum is for a
    // time just short of the end but within the tolerance, which fmod would leave there instead of
    // giving 0. The graph then goes from 0 to the new time, so that clips in between are played.
    time_ = std::fmod(std::max(reached, duration), duration);
    graph->Seek(0);
    graph->Evaluate(time_, frame, false);
  }
}

namespace {
using State = Director::State;
using WrapMode = Director::WrapMode;
using Clock = Director::Clock;
const bool kStates = RegisterEnum<State, State::Stopped, State::Playing, State::Paused>();
const bool kModes = RegisterEnum<WrapMode, WrapMode::None, WrapMode::Hold, WrapMode::Loop>();
const bool kClocks = RegisterEnum<Clock, Clock::GameTime, Clock::UnscaledGameTime, Clock::Manual>();
const auto kDirector = Register<Director, Component>()
                           .Property<&Director::GetTimeline, &Director::SetTimeline>("timeline")
                           .Stored()
                           .Field<&Director::isPreviewing>()
                           .Field<&Director::wrapMode>()
                           .Field<&Director::clock>()
                           .Field<&Director::playOnAwake>()
                           .Field<&Director::initialTime>()
                           .Field<&Director::bindings>()
                           .Field<&Director::references>()
                           .Property<&Director::GetState>("state")
                           .Property<&Director::GetTime, &Director::SetTime>("time")
                           .Property<&Director::GetDuration>("duration")
                           .Method<&Director::SetBinding>()
                           .Method<&Director::GetBinding>()
                           .Method<&Director::Play>()
                           .Method<&Director::Pause>()
                           .Method<&Director::Stop>()
                           .Method<&Director::Evaluate>();
}  // namespace

}  // namespace scenix
