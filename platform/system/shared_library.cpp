/*
 * Opens libraries with dlopen, finds their functions with dlsym, and asks dladdr which file holds
 * the engine.
 */
#include "platform/system/shared_library.h"

#include <dlfcn.h>

qvSharedLibrary::qvSharedLibrary(const char* name) : handle_(dlopen(name, RTLD_NOW | RTLD_LOCAL)) {}

void* qvSharedLibrary::Address(const char* name) const {
  return handle_ ? dlsym(handle_, name) : nullptr;
}

std::filesystem::path qvEngineFolder() {
  Dl_info info{};
  if (!dladdr(reinterpret_cast<void*>(&qvEngineFolder), &info) || !info.dli_fname) return {};
  return std::filesystem::path(info.dli_fname).parent_path();
}
