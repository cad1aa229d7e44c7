/*
 * Keeps settings in memory and brings them to a text file behind the game's back. A change goes
 * into entries_ at once and into a list of changes. At the end of the frame that list is handed to
 * a writer thread, which replays it on its own copy, written_, and writes the whole copy. So the
 * file holds the state after a complete frame or an explicit Save, and readers never wait for the
 * disk. Two mutexes keep this apart, and writing_ is always taken before mutex_.
 */
#include "engine/device/preferences.h"

#include <algorithm>
#include <charconv>
#include <condition_variable>
#include <exception>
#include <iterator>
#include <mutex>
#include <optional>
#include <stop_token>
#include <thread>
#include <utility>
#include <vector>

#include <fmt/core.h>

#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

constexpr std::string_view kInt = "int";
constexpr std::string_view kFloat = "float";
constexpr std::string_view kText = "text";

// The file has a line for each entry: kind, key and value with tabs between them. Any bytes can be
// in a key or a text; those that would end a line or a column are written as \n, \t and \\.
std::string Escape(std::string_view text) {
  // The backslash has to be first: done later, it would double the backslashes that stand for line
  // ends and tabs.
  return Replace(Replace(Replace(text, "\\", "\\\\"), "\n", "\\n"), "\t", "\\t");
}

std::string Unescape(std::string_view text) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    // A lone backslash at the end is kept as it is. Going through once from the left matters: an
    // escaped backslash followed by an n gives those two characters and no line end.
    if (text[i] != '\\' || i + 1 == text.size()) {
      result += text[i];
      continue;
    }
    const char next = text[++i];
    result += next == 'n' ? '\n' : next == 't' ? '\t' : next;
  }
  return result;
}

std::string WriteEntries(const ValueMap& entries) {
  std::string text;
  for (const auto& [key, value] : entries) {
    // What is neither text nor an integer is written as a float. The setters let in just these
    // three kinds.
    const std::string_view kind = value.AsText() != nullptr ? kText
                                  : value.IsInteger()       ? kInt
                                                            : kFloat;
    text += fmt::format("{}\t{}\t{}\n", kind, Escape(key), Escape(ToText(value)));
  }
  return text;
}

template <class T>
Value ReadNumber(std::string_view text) {
  T number{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // The number must fill the whole column: "12x" stops at the x and gives none, as does a number
  // too large for T.
  return error == std::errc() && end == text.data() + text.size() ? Value(number) : Value();
}

// None when the text doesn't fit the kind.
Value ReadValue(std::string_view kind, std::string_view text) {
  if (kind == kInt) return ReadNumber<int32_t>(text);
  if (kind == kFloat) return ReadNumber<float>(text);
  if (kind == kText) return Unescape(text);
  return {};
}

// A damaged line costs its own entry only. Throws Error when there is a file that can't be read.
ValueMap ReadEntries(const std::filesystem::path& file) {
  ValueMap entries;
  if (!std::filesystem::exists(file)) return entries;
  const Bytes content = ReadFile(file);
  int damaged = 0;
  for (const std::string& line : Split(std::string(content.begin(), content.end()), '\n')) {
    if (line.empty()) continue;
    const std::vector<std::string> columns = Split(line, '\t');
    // Tabs within a key or a text are escaped, so a sound line has exactly three columns. An empty
    // text still has its third one.
    const Value value = columns.size() == 3 ? ReadValue(columns[0], columns[2]) : Value();
    if (value.IsNone())
      ++damaged;
    else
      entries.Set(Unescape(columns[1]), value);
  }
  if (damaged > 0) Log::Error("{0} damaged lines in {1} are left out", damaged, file.string());
  return entries;
}

// The settings and their way to the file. Get, Has, Set and the deletions hold mutex_ briefly and
// don't touch the disk. Save and the writer thread both take finished_ while they hold writing_,
// so changes reach the file in the order in which they were made.
class Store {
 public:
  ~Store() {
    // The writer first works off what is in finished_, as its wait ends only when stopped with
    // nothing left. What the last frame changed is then saved here, on this thread.
    writer_ = {};  // joins
    SaveLast();
  }

  template <class T>
  T Get(std::string_view key, T fallback) {
    std::lock_guard lock(mutex_);
    const Value* stored = entries_.Find(key);
    // A value of another kind gives null here and so the fallback, without being changed.
    const T* value = stored == nullptr ? nullptr : stored->As<T>();
    return value == nullptr ? std::move(fallback) : *value;
  }

  bool Has(std::string_view key) {
    std::lock_guard lock(mutex_);
    return entries_.Contains(key);
  }

  void Set(std::string_view key, Value value) {
    std::lock_guard lock(mutex_);
    const Value* present = entries_.Find(key);
    // Setting what is there already costs no write.
    if (present != nullptr && *present == value) return;
    entries_.Set(key, value);
    changes_.push_back({std::string(key), std::move(value)});
  }

  void Delete(std::string_view key) {
    std::lock_guard lock(mutex_);
    if (entries_.Erase(key)) changes_.push_back({std::string(key), std::nullopt});
  }

  void DeleteAll() {
    std::lock_guard lock(mutex_);
    entries_.Clear();
    // One change without a key stands for all entries. Those set afterwards come later in the list
    // and survive the replay.
    changes_.push_back({std::nullopt, std::nullopt});
  }

  void Open(const std::filesystem::path& file) {
    // Has to run before the locks are taken, since Save takes the same two and needs the old
    // file_.
    SaveLast();
    std::lock_guard writing(writing_);
    std::lock_guard lock(mutex_);
    file_ = file;
    std::error_code ignored;  // writing reports it
    std::filesystem::create_directories(file.parent_path(), ignored);
    entries_.Clear();
    changes_.clear();
    finished_.clear();
    isSaved_ = true;
    try {
      entries_ = ReadEntries(file);
    } catch (const std::exception& error) {
      Log::Error("settings are neither read nor saved: {0}", error.what());
      // With an empty path Write leaves the disk alone, while the settings go on working in
      // memory.
      file_.clear();  // what is there must not be lost
    }
    // Both copies start out equal; from here on written_ changes only by replaying changes.
    written_ = entries_;
  }

  void Save() {
    std::lock_guard writing(writing_);
    std::unique_lock lock(mutex_);
    // Also takes what the current frame changed so far, so Save doesn't wait for its end.
    FinishChanges();
    const Changes changes = std::exchange(finished_, {});
    // Given back before the disk is used, so that Get and Set go on meanwhile. writing_ stays
    // held, or the writer could overtake with newer changes.
    lock.unlock();
    Write(changes);
  }

  // Hands what the frame changed to the writer thread, so that no frame waits for the disk.
  void EndFrame() {
    std::lock_guard lock(mutex_);
    if (changes_.empty()) return;
    FinishChanges();
    // The thread starts with the first frame that changed something.
    if (!writer_.joinable()) writer_ = std::jthread([this](auto stop) { WriteInBackground(stop); });
    wake_.notify_one();
  }

 private:
  struct Change {
    std::optional<std::string> key;  // none: all of them
    std::optional<Value> value;      // none: it is gone
  };
  using Changes = std::vector<Change>;

  // Before the file is let go. When its folder was taken away meanwhile, it stays away.
  void SaveLast() {
    std::error_code ignored;
    // An empty path has no folder either, so nothing is saved before the first Open.
    if (std::filesystem::exists(file_.parent_path(), ignored)) Save();
  }

  void FinishChanges() {
    // Appended, since the writer may not have come for the changes of earlier frames yet.
    std::ranges::move(changes_, std::back_inserter(finished_));
    changes_.clear();
  }

  // Brings the copy up to date, and the file with it.
  void Write(const Changes& changes) {
    for (const Change& change : changes) {
      if (!change.key)
        written_.Clear();
      else if (change.value)
        written_.Set(*change.key, *change.value);
      else
        written_.Erase(*change.key);
    }
    // Stays false after a failed write, so the next call tries again even without new changes.
    isSaved_ = isSaved_ && changes.empty();
    if (isSaved_ || file_.empty()) return;
    try {
      WriteFileAtomic(file_, WriteEntries(written_));
      isSaved_ = true;
    } catch (const Error& error) {
      Log::Exception(error);
    }
  }

  void WriteInBackground(std::stop_token stop) {
    std::unique_lock lock(mutex_);
    while (wake_.wait(lock, stop, [&] { return !finished_.empty(); })) {
      // mutex_ must be let go and taken again to keep the order of the locks. If a Save takes the
      // changes in between, the list is empty and Write finds nothing to do.
      lock.unlock();
      {
        std::lock_guard writing(writing_);
        lock.lock();
        const Changes changes = std::exchange(finished_, {});
        lock.unlock();
        Write(changes);
      }
      lock.lock();
    }
  }

  std::mutex writing_;  // taken first; guards what has been written
  std::filesystem::path file_;
  ValueMap written_;
  bool isSaved_ = true;

  std::mutex mutex_;  // guards what follows
  ValueMap entries_;
  Changes changes_;   // of this frame
  Changes finished_;  // of those before it, for the file
  std::condition_variable_any wake_;
  std::jthread writer_;
};

// Made at first use, so that it doesn't matter in which order static objects of other files are
// set up.
Store& GetStore() {
  static Store store;
  return store;
}

const bool kEndOfFrame = [] {
  FrameLoop::AddStep(FrameLoop::Phase::SceneChange, [] { GetStore().EndFrame(); });
  return true;
}();

// The fallbacks are repeated here because a pointer to a function doesn't carry its default
// arguments.
const auto kPreferences = Register<Preferences>()
                              .AnyThread()
                              .Method<&Preferences::GetInt>(0)
                              .Method<&Preferences::GetFloat>(0.0f)
                              .Method<&Preferences::GetText>(std::string())
                              .Method<&Preferences::SetInt>()
                              .Method<&Preferences::SetFloat>()
                              .Method<&Preferences::SetText>()
                              .Method<&Preferences::Has>()
                              .Method<&Preferences::Delete>()
                              .Method<&Preferences::DeleteAll>()
                              .Method<&Preferences::Save>();

}  // namespace

int32_t Preferences::GetInt(std::string_view key, int32_t fallback) {
  return GetStore().Get<int32_t>(key, fallback);
}

float Preferences::GetFloat(std::string_view key, float fallback) {
  return GetStore().Get<float>(key, fallback);
}

std::string Preferences::GetText(std::string_view key, std::string_view fallback) {
  return GetStore().Get<std::string>(key, std::string(fallback));
}

void Preferences::SetInt(std::string_view key, int32_t value) {
  GetStore().Set(key, value);
}

void Preferences::SetFloat(std::string_view key, float value) {
  GetStore().Set(key, value);
}

void Preferences::SetText(std::string_view key, std::string_view value) {
  GetStore().Set(key, std::string(value));
}

bool Preferences::Has(std::string_view key) {
  return GetStore().Has(key);
}

void Preferences::Delete(std::string_view key) {
  GetStore().Delete(key);
}

void Preferences::DeleteAll() {
  GetStore().DeleteAll();
}

void Preferences::Save() {
  GetStore().Save();
}

void Preferences::Open(const std::filesystem::path& file) {
  GetStore().Open(file);
}

}  // namespace scenix
