#pragma once

#include <memory>
#include <string>

#include "engine/base/bytes.h"
#include "engine/object/method_shape.h"
#include "world/shell/unzip.h"

namespace Druv::Script {

class IInputManager;

// What the world's view and the scripts share. Main thread.
class CoreUtils {
 public:
  enum class GraphicLevel : int32_t { NONE, LOW, MEDIUM, HIGH };

  // `inputManager`. Null until the shell has registered it.
  static scenix::SharedRef<IInputManager> GetInputManager();
  static void SetInputManager(scenix::SharedRef<IInputManager> manager);
  static void ClearCore();

  // Only kept.
  static void SetGraphicLevel(int level);
  static GraphicLevel GetGraphicLevel();

  // From an address of the web or of a file. A failure is logged, and gives no bytes.
  static void LoadFileAsync(const std::string& path,
                            scenix::Delegate<void(const scenix::Bytes& content)> completed);

  // Answers " ", or "1; " and what went wrong.
  static std::string unZipFile(const std::string& TargetFile, const std::string& fileDir);
  static scenix::SharedRef<UnzipTask> unZipFileAsync(
      const std::string& zipFile, const std::string& fileDir, scenix::Delegate<void()> onError,
      scenix::Delegate<void(int64_t total)> onTotalFileCount,
      scenix::Delegate<void(int64_t written, int64_t total, const std::string& path)> onProgress);

  // Cancels the timers and loads the scene "GameApp". Static state stays as it is.
  static void RestarGame();

  // One and the same scrambling, which undoes itself. It hides from a glance and protects nothing.
  // Scripts get the result back.
  static void Encrypt(scenix::InOut<scenix::Bytes> data);
  static void Decrypt(scenix::InOut<scenix::Bytes> data);
  static void EncryptFile(const std::string& path);

  static std::string GetFileMd5(const std::string& path);  // empty when there is no such file
};

}  // namespace Druv::Script
