#pragma once

#include <cstdint>
#include <string>

#include "engine/audio/audio_source.h"

namespace Druv::Script {

enum class eMusicState { isStoped, isBeginning, isPlaying, isStopping };

// Plays the game's sounds by their ids, one of each kind at a time. A sound is a bundle: it plays
// when that has arrived, and the bundle is held until another sound takes its place. One object,
// made after the sound engine and kept across scenes. Main thread.
class MusicController : public scenix::Component {
 public:
  using Clip = scenix::Ref<scenix::AudioClip>;
  using Source = scenix::Ref<scenix::AudioSource>;
  using MusicCallback = scenix::Delegate<void(float length)>;

  // A music that plays fades out first; the callback hears of each music that starts from now on.
  static void SetBackgroundMusic(int32_t id, bool autoPlay, bool loop,
                                 const MusicCallback& callback);
  static void PlayMusic(int32_t id, Clip clip);
  static std::string GetMusicABName(int32_t id, const std::string& extension);

  static void SetUISound(int32_t id);
  static void PlayFxAudio(int32_t id, bool autoPlay, bool loop);
  static void PlayHeroAudio(int32_t id);
  static void StopHeroAudio();
  static void PlayBGSAudio(int32_t id);  // ambient sound; the one that plays goes on
  static void StopBGSAudio();

  // There is no mini-program platform on this client.
  static void StopWxBGMAudio();
  static bool IsSupportWXAudio();

  static std::string GetUIABName(int32_t id);
  // Takes a reference to the bundle. What is no clip arrives as an absent one.
  static void LoadClip(const std::string& bundle, const scenix::Delegate<void(Clip)>& arrived);

  void Start() override;
  void Update() override;
  void OnDestroy() override;

  static inline scenix::Ref<scenix::AudioMixer> mixer;
  static inline Source AS, uiAudio, uiFxAudio, heroAudio, BGS;
  static inline std::string basePath = "art/sound/bgm/";
  static inline std::string uiPath = "art/sound/ui/";
  static inline std::string heroPath = "art/sound/hero/";

  static inline int32_t PlayingID = 0;
  static inline bool autoPlay = true;
  static inline bool loopPlay = true;
  static inline MusicCallback musicCallback;
  static inline int32_t nextMusicID = 0;  // waits for the end of the fade-out
  static inline Clip nextMusic;
  static inline eMusicState musicState = eMusicState::isStoped;

  // The ids whose bundles are held; 0: none.
  static inline int32_t recordeUIID = 0, recordeFxID = 0, recordeHEROID = 0, recordeBGSID = 0;
  static inline int32_t uiSoundID = 0;  // scripts set it

  // Kept for scripts.
  static inline int32_t recordeBGMID = 0;
  static inline float playSoundTime = 0;
  static inline float playSoundCDTime = 0.4f;

  float tempVolume = 0;
  float curVolume = 0;  // how fast `tempVolume` changes
  float smoothTime = 0.2f;

 private:
  static void OnMusicArrived(int32_t id, Clip clip);
  Source AddSource(const char* group);
};

}  // namespace Druv::Script
