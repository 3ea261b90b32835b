// Pictures, fonts and other data that an export puts into its package as files of their own.
// They are shared, so that what stands on several pages is stored once.
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

#include "core/filters/coder.h"
#include "platform/base.h"

struct IStream;
class qvIOBasic;

class zwExternalResource {
 public:
  explicit zwExternalResource(std::u16string_view name = {}) : name_(name) {}
  virtual ~zwExternalResource() = default;

  const std::u16string& GetName() const { return name_; }
  void SetName(std::u16string_view name) { name_ = name; }

  // May one file of the package serve both? A resource without a name can take any.
  virtual bool IsSameName(const zwExternalResource& other) const;

 private:
  std::u16string name_;
};

class zwExternalDataResource : public zwExternalResource {
 public:
  using zwExternalResource::zwExternalResource;

  ByteView GetData() const { return data_ ? ByteView(*data_) : ByteView(); }
  void SetData(Bytes data) { data_ = std::make_shared<const Bytes>(std::move(data)); }
  // The whole content of a stream, whose position stays. False, and no data, when it can't be
  // read.
  bool SetFromStream(IStream* stream);
  bool SetFromSource(qvIOBasic& stream);

  // A new read-only stream over the bytes, which it keeps alive.
  qvRef<IStream> OpenReadStream() const;
  // 0, or the number by which hosts know the error.
  int SaveToFile(const std::filesystem::path& path) const;

  // Names as above, and the same bytes.
  bool IsSameName(const zwExternalResource& other) const override;

 private:
  std::shared_ptr<const Bytes> data_;
};

// The file of a picture.
class zwExternalImageResource : public zwExternalDataResource {
 public:
  enum class Format { Jpeg = 1, Png = 2, Tiff = 3, JpegXr = 4 };
  // The size is in pixels.
  zwExternalImageResource(std::u16string_view name, Format format, int width, int height)
      : zwExternalDataResource(name), format_(format), width_(width), height_(height) {}

  std::string_view GetExtension() const;
  // As above, and the same format and size.
  bool IsSameName(const zwExternalResource& other) const override;

 private:
  Format format_;
  int width_;
  int height_;
};
