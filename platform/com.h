// Counted interfaces as hosts know them: streams that a host hands in, and the automation
// values that carry attributes to hosts and scripts. Nothing here loads or registers
// anything; an interface is a plain abstract class that is asked for by its identifier.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/base.h"

struct IUnknown {
  static constexpr GUID IID{0x00000000, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};

  // Another face of the same object, with a reference added; E_NOINTERFACE (and null) when it
  // has none of that kind.
  virtual HRESULT QueryInterface(const GUID& id, void** face) = 0;
  virtual std::uint32_t AddRef() = 0;
  virtual std::uint32_t Release() = 0;

 protected:
  ~IUnknown() = default;
};

// What an object of a host says about itself as a stream.
struct STATSTG {
  std::uint32_t type = 2;  // a stream
  std::uint64_t cbSize = 0;
  std::int64_t mtime = 0;  // changed, created and read last: seconds since 1970
  std::int64_t ctime = 0;
  std::int64_t atime = 0;
  std::uint32_t grfMode = 0;
};

struct ISequentialStream : IUnknown {
  static constexpr GUID IID{0x0C733A30, 0x2A1C, 0x11CE, {0xAD, 0xE5, 0, 0xAA, 0, 0x44, 0x77, 0x3D}};

  // S_FALSE with fewer bytes than asked for means the end of the data.
  virtual HRESULT Read(void* buffer, std::uint32_t count, std::uint32_t* got) = 0;
  virtual HRESULT Write(const void* data, std::uint32_t count, std::uint32_t* written) = 0;
};

enum STREAM_SEEK : std::uint32_t { STREAM_SEEK_SET = 0, STREAM_SEEK_CUR = 1, STREAM_SEEK_END = 2 };

struct IStream : ISequentialStream {
  static constexpr GUID IID{0x0000000C, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};

  virtual HRESULT Seek(std::int64_t move, std::uint32_t origin, std::uint64_t* position) = 0;
  virtual HRESULT SetSize(std::uint64_t size) = 0;
  virtual HRESULT CopyTo(IStream* target, std::uint64_t count, std::uint64_t* got,
                         std::uint64_t* written) = 0;
  virtual HRESULT Commit(std::uint32_t flags) = 0;
  virtual HRESULT Revert() = 0;
  virtual HRESULT LockRegion(std::uint64_t offset, std::uint64_t count, std::uint32_t type) = 0;
  virtual HRESULT UnlockRegion(std::uint64_t offset, std::uint64_t count, std::uint32_t type) = 0;
  virtual HRESULT Stat(STATSTG* statistics, std::uint32_t flags) = 0;
  virtual HRESULT Clone(IStream** copy) = 0;
};

// Counting and faces for a class that implements interfaces:
//   class Reader : public qvComObject<IStream, ISequentialStream> { ... };
// The first interface also answers for IUnknown; further ones may be its bases.
template <class Main, class... Others>
class qvComObject : public Main {
 public:
  HRESULT QueryInterface(const GUID& id, void** face) override {
    if (!face) return E_POINTER;
    if (id == IUnknown::IID || id == Main::IID || ((id == Others::IID) || ...)) {
      *face = static_cast<Main*>(this);
      AddRef();
      return S_OK;
    }
    *face = nullptr;
    return E_NOINTERFACE;
  }
  std::uint32_t AddRef() override { return ++references_; }
  std::uint32_t Release() override {
    const std::uint32_t left = --references_;
    if (left == 0) delete this;
    return left;
  }

 protected:
  virtual ~qvComObject() = default;

 private:
  std::atomic<std::uint32_t> references_{1};
};

// A growable stream in memory, and one over bytes that are copied in; the caller gets the
// first reference.
IStream* qvCreateMemoryStream(std::span<const std::uint8_t> content = {});

// ---- Automation values ----------------------------------------------------------

// Which kind of value a VARIANT holds; numbers as hosts know them.
enum VARTYPE : std::uint16_t {
  VT_EMPTY = 0,
  VT_I2 = 2,
  VT_I4 = 3,
  VT_R4 = 4,
  VT_R8 = 5,
  VT_BSTR = 8,
  VT_BOOL = 11,
  VT_VARIANT = 12,
  VT_UNKNOWN = 13,
  VT_UI1 = 17,
  VT_ARRAY = 0x2000,  // with the kind of the elements
};

using BSTR = std::u16string;
template <class T>
using SAFEARRAY = std::vector<T>;

// An attribute's value as hosts and scripts get and give it. A plain value: copies share
// nothing.
struct VARIANT {
  using Value = std::variant<std::monostate, std::int16_t, std::int32_t, float, double, BSTR, bool,
                             qvRef<IUnknown>, SAFEARRAY<std::uint8_t>, SAFEARRAY<std::int32_t>,
                             SAFEARRAY<float>, SAFEARRAY<BSTR>, SAFEARRAY<VARIANT>>;
  Value value;

  VARIANT() = default;
  template <class T>
  requires std::is_constructible_v<Value, T>
  explicit VARIANT(T&& from) : value(std::forward<T>(from)) {}

  VARTYPE Type() const {
    constexpr int types[] = {VT_EMPTY,
                             VT_I2,
                             VT_I4,
                             VT_R4,
                             VT_R8,
                             VT_BSTR,
                             VT_BOOL,
                             VT_UNKNOWN,
                             VT_ARRAY | VT_UI1,
                             VT_ARRAY | VT_I4,
                             VT_ARRAY | VT_R4,
                             VT_ARRAY | VT_BSTR,
                             VT_ARRAY | VT_VARIANT};
    return static_cast<VARTYPE>(types[value.index()]);
  }
};

// An object whose properties scripts and hosts reach by name, in any case.
struct IDispatch : IUnknown {
  static constexpr GUID IID{0x00020400, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};

  virtual HRESULT GetProperty(std::u16string_view name, VARIANT& value) = 0;
  virtual HRESULT SetProperty(std::u16string_view name, const VARIANT& value) = 0;
};
