// A library that is opened on first use: linked, it would slow down every start of the engine. It
// is looked for where the system looks, and never closed.
#pragma once

#include <filesystem>
#include <memory>
#include <mutex>

class qvSharedLibrary {
 public:
  explicit qvSharedLibrary(const char* name);

  // Null when there is none; the library is not complete then.
  template <class Function>
  void Find(Function*& function, const char* name) {
    FindOptional(function, name);
    is_complete_ = is_complete_ && function;
  }
  template <class Function>
  void FindOptional(Function*& function, const char* name) const {
    function = reinterpret_cast<Function*>(Address(name));
  }
  template <class Function>
  Function* Find(const char* name) {
    Function* function = nullptr;
    Find(function, name);
    return function;
  }
  bool IsComplete() const { return is_complete_; }

 private:
  void* Address(const char* name) const;

  void* handle_;
  bool is_complete_ = true;
};

// The one object of a class that holds a library, or null as long as that can't be opened: a
// shortage of descriptors may be over the next time.
template <class Library>
const Library* qvOpenOnce() {
  static std::mutex mutex;
  static const Library* opened = nullptr;  // for good: a host's last document may close after main
  const std::lock_guard lock(mutex);
  if (!opened) {
    auto library = std::make_unique<const Library>();
    if (library->IsComplete()) opened = library.release();
  }
  return opened;
}

// Declares a member with the name and type of a function of the member `library_`, which must stand
// before it.
#define FOLVANE_FUNCTION(name) decltype(&::name) name = library_.Find<decltype(::name)>(#name)

// That of the file which holds the engine.
std::filesystem::path qvEngineFolder();
