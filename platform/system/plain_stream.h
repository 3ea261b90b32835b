// The base of streams that only move bytes: it refuses what else an IStream can be asked for. A
// subclass gives Read, Write, Seek and Stat.
#pragma once

#include "platform/com.h"

class qvPlainIStream : public qvComObject<IStream, ISequentialStream> {
 public:
  HRESULT SetSize(std::uint64_t) override { return E_NOTIMPL; }
  HRESULT CopyTo(IStream*, std::uint64_t, std::uint64_t*, std::uint64_t*) override {
    return E_NOTIMPL;
  }
  HRESULT Commit(std::uint32_t) override { return E_NOTIMPL; }
  HRESULT Revert() override { return E_NOTIMPL; }
  HRESULT LockRegion(std::uint64_t, std::uint64_t, std::uint32_t) override { return E_NOTIMPL; }
  HRESULT UnlockRegion(std::uint64_t, std::uint64_t, std::uint32_t) override { return E_NOTIMPL; }
  HRESULT Clone(IStream**) override { return E_NOTIMPL; }
};
