#include "platform/system/kept_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/system/files.h"

namespace {

constexpr std::size_t block_size = 1 << 20;

// A nameless file with the bytes of another one; not open when it can't have them all.
qvFile CopyAside(const qvFile& file, std::int64_t size) {
  std::filesystem::path name;
  qvFile copy;
  if (qvMakeTemporaryFile(name, copy) != 0) return {};
  unlink(name.c_str());
  const auto block = std::make_unique_for_overwrite<char[]>(block_size);
  for (std::int64_t done = 0; done < size;) {
    const std::int64_t got = file.ReadAt(done, block.get(), block_size);
    if (got <= 0 || !copy.WriteAt(done, block.get(), static_cast<std::size_t>(got))) return {};
    done += got;
  }
  return copy;
}

// Without anybody having asked for it: so only what is made quickly, and leaves room for others.
bool MayCopyAtOnce(std::int64_t size) {
  constexpr std::int64_t most = 32 << 20;
  constexpr std::uintmax_t share_of_room = 16;
  std::error_code error;
  const auto room = std::filesystem::space(qvTemporaryFolder(), error);
  return size <= most && !error &&
         static_cast<std::uintmax_t>(size) <= room.available / share_of_room;
}

}  // namespace

// ---- One file ------------------------------------------------------------------

class qvKeptFile::Content {
 public:
  explicit Content(qvFile file) : file_(std::move(file)) { Remember(); }
  // A fork that goes on has the file open, too: the watch wouldn't end by itself, and other
  // programs would wait for an answer. What a fork closes is still watched for the process that
  // opened it.
  ~Content() {
    if (watching_process_ == getpid()) fcntl(file_.Descriptor(), F_SETLEASE, F_UNLCK);
  }
  Content(const Content&) = delete;
  Content& operator=(const Content&) = delete;

  std::int64_t Size() const { return opened_.size; }
  std::int64_t ReadAt(std::int64_t position, void* buffer, std::size_t count) {
    const std::lock_guard lock(mutex_);
    const std::int64_t got = file_.ReadAt(position, buffer, count);
    return IsSound() ? got : -1;
  }
  bool IsOverwritten() {
    const std::lock_guard lock(mutex_);
    return !IsSound();
  }

  // The system will tell the thread before somebody writes into the file, or false.
  bool Watch(pid_t thread) {
    const std::lock_guard lock(mutex_);
    f_owner_ex owner{F_OWNER_TID, thread};
    if (fcntl(file_.Descriptor(), F_SETOWN_EX, &owner) != 0 ||
        fcntl(file_.Descriptor(), F_SETLEASE, F_RDLCK) != 0)
      return false;
    watching_process_ = getpid();
    Remember();  // somebody may have ended a write just before
    return true;
  }
  // Lets a program write that waits for that. What is read here from then on is a copy.
  void GiveWay() {
    const std::lock_guard lock(mutex_);
    if (is_own_ || fcntl(file_.Descriptor(), F_GETLEASE) == F_RDLCK) return;
    const qvFile former = TakeCopy();
    fcntl((former.IsOpen() ? former : file_).Descriptor(), F_SETLEASE, F_UNLCK);
  }
  void CopyAside() {
    const std::lock_guard lock(mutex_);
    TakeCopy();
  }

 private:
  // Answers the file that was read before, if its copy has taken its place.
  qvFile TakeCopy() {
    qvFile copy = ::CopyAside(file_, opened_.size);
    if (!copy.IsOpen() || !IsSound()) return {};
    is_own_ = true;
    return std::exchange(file_, std::move(copy));
  }
  void Remember() {
    opened_ = qvFileState::Of(file_);
    ends_ = ReadEnds();
  }
  std::string ReadEnds() const {
    constexpr std::int64_t length = 2048;
    std::string ends(2 * length, '\0');
    file_.ReadAt(0, ends.data(), length);
    file_.ReadAt(std::max<std::int64_t>(opened_.size - length, 0), &ends[length], length);
    return ends;
  }
  bool IsSound() {
    if (is_own_ || is_overwritten_) return !is_overwritten_;
    const qvFileState now = qvFileState::Of(file_);
    if (now == opened_ || now.size < 0) return true;  // a network that is gone tells nothing
    // Programs and servers may set a file's time long after its last write. No two documents have
    // the same length, the same beginning and the same table at their end.
    is_overwritten_ = now.size != opened_.size || ReadEnds() != ends_;
    opened_.written = now.written;
    return !is_overwritten_;
  }

  std::mutex mutex_;
  qvFile file_;  // the one that was opened, or its copy
  qvFileState opened_;
  std::string ends_;
  pid_t watching_process_ = 0;
  bool is_own_ = false;
  bool is_overwritten_ = false;
};

// ---- The watch -----------------------------------------------------------------

// One thread waits for other programs that want to write. The system's signal goes to that thread
// alone, so the host's own handlers never see it. A fork has none of its parent's threads, and
// begins anew.
class qvFileWatch {
 public:
  using Content = qvKeptFile::Content;

  static qvFileWatch& OfThisProcess() {
    static std::atomic<qvFileWatch*> present;
    qvFileWatch* known = present;
    if (known && known->process_ == getpid()) return *known;
    auto* const made = new qvFileWatch;  // as immortal as its thread
    if (present.compare_exchange_strong(known, made)) return *made;
    delete made;
    return *known;
  }

  // False when the system won't tell.
  bool Add(const std::shared_ptr<Content>& content) {
    const std::lock_guard lock(mutex_);
    if (thread_ == 0) StartThread();
    if (thread_ == 0 || !content->Watch(thread_)) return false;
    std::erase_if(contents_, [](const auto& one) { return one.expired(); });
    contents_.push_back(content);
    return true;
  }

 private:
  void StartThread() {
    sigset_t all, before;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &before);  // the thread inherits that
    try {
      std::thread([this] {
        thread_ = gettid();
        thread_.notify_one();
        Wait();
      }).detach();
      thread_.wait(0);
    } catch (const std::system_error&) {  // there are too many
    }
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
  }

  [[noreturn]] void Wait() {
    sigset_t wanted;
    sigemptyset(&wanted);
    sigaddset(&wanted, SIGIO);
    for (int signal = 0;;) {
      sigwait(&wanted, &signal);
      try {
        for (const std::shared_ptr<Content>& content : ListContents())
          content->GiveWay();
      } catch (const std::bad_alloc&) {  // the system lets the program write after a while
      }
    }
  }

  std::vector<std::shared_ptr<Content>> ListContents() {
    const std::lock_guard lock(mutex_);
    std::vector<std::shared_ptr<Content>> alive;
    for (const std::weak_ptr<Content>& one : contents_) {
      if (std::shared_ptr<Content> content = one.lock()) alive.push_back(std::move(content));
    }
    return alive;
  }

  const pid_t process_ = getpid();
  std::mutex mutex_;
  std::atomic<pid_t> thread_ = 0;
  std::vector<std::weak_ptr<Content>> contents_;
};

// ---- qvKeptFile ----------------------------------------------------------------

int qvKeptFile::Open(const std::filesystem::path& path) {
  qvFile file;
  if (const int error = file.Open(path, qvFile::Mode::Read)) return error;
  const bool is_ordinary = file.Size() >= 0;
  content_ = std::make_shared<Content>(std::move(file));
  if (is_ordinary && !qvFileWatch::OfThisProcess().Add(content_) && MayCopyAtOnce(Size()))
    content_->CopyAside();
  return 0;
}

std::int64_t qvKeptFile::ReadAt(std::int64_t position, void* buffer, std::size_t count) const {
  return content_->ReadAt(position, buffer, count);
}

std::int64_t qvKeptFile::Size() const {
  return content_->Size();
}

bool qvKeptFile::IsOverwritten() const {
  return content_->IsOverwritten();
}
