/*
 * Gives qvIStreamEx an IStream for whatever object a host hands in. An object that has the face
 * itself is used directly; otherwise a wrapper turns IStream calls into those of the print stream.
 * The wrapper chooses reading or writing once, at construction, and answers E_NOTIMPL for the
 * other direction.
 */
#include "core/streams/print_stream.h"

#include <ctime>

#include "core/streams/stream.h"
#include "platform/system/plain_stream.h"

namespace {

template <class Face>
qvRef<Face> FaceOf(IUnknown* object) {
  // QueryInterface has already counted a reference for the caller, and Adopt takes that one over.
  void* face = nullptr;
  if (!object || FAILED(object->QueryInterface(Face::IID, &face))) return {};
  return qvRef<Face>::Adopt(static_cast<Face*>(face));
}

class zwIPrinStreamToIStream : public qvPlainIStream {
 public:
  // Reading is tried first, and an object with both faces is just read. One with neither, or a
  // null object, still makes a wrapper, whose Read, Write and Seek answer E_NOTIMPL.
  explicit zwIPrinStreamToIStream(IUnknown* object) : reader_(FaceOf<IPrintReadStream>(object)) {
    statistics_.ctime = statistics_.mtime = statistics_.atime = std::time(nullptr);
    if (!reader_) {
      writer_ = FaceOf<IPrintWriteStream>(object);
      statistics_.grfMode = static_cast<std::uint32_t>(StreamAccess::Write);
      return;
    }
    statistics_.grfMode = static_cast<std::uint32_t>(StreamAccess::Read);
    std::uint64_t position = 0;
    // The size is found by going to the end and back. Without a known position there would be no
    // way back, so the size is not asked for then.
    if (FAILED(reader_->Seek(0, STREAM_SEEK_CUR, &position))) return;
    reader_->Seek(0, STREAM_SEEK_END, &statistics_.cbSize);
    reader_->Seek(static_cast<std::int64_t>(position), STREAM_SEEK_SET, nullptr);
  }

  HRESULT Read(void* buffer, std::uint32_t count, std::uint32_t* got) override {
    std::uint32_t part = 0;
    std::int32_t end_of_file = 0;
    // Callers of an IStream may pass null for the count, so a local stands in. The end-of-file
    // mark is dropped, as IStream has no place for it; ReadMedium stops at a count of 0.
    return reader_ ? reader_->ReadBytes(buffer, count, got ? got : &part, &end_of_file) : E_NOTIMPL;
  }
  HRESULT Write(const void* data, std::uint32_t count, std::uint32_t* written) override {
    std::uint32_t part = 0;
    return writer_ ? writer_->WriteBytes(data, count, written ? written : &part) : E_NOTIMPL;
  }
  HRESULT Seek(std::int64_t move, std::uint32_t origin, std::uint64_t* position) override {
    // A write stream can't seek. qvIStreamEx still manages, because it doesn't call Seek while
    // bytes go out in order.
    return reader_ ? reader_->Seek(move, origin, position) : E_NOTIMPL;
  }
  HRESULT Stat(STATSTG* statistics, std::uint32_t) override {
    if (!statistics) return E_POINTER;
    *statistics = statistics_;
    return S_OK;
  }

 private:
  ~zwIPrinStreamToIStream() override {
    if (writer_) writer_->Close();
  }

  qvRef<IPrintReadStream> reader_;
  qvRef<IPrintWriteStream> writer_;
  STATSTG statistics_;
};

}  // namespace

qvRef<IStream> qvStreamOfObject(IUnknown* object) {
  if (auto stream = FaceOf<IStream>(object)) return stream;
  return qvRef<IStream>::Adopt(new zwIPrinStreamToIStream(object));
}
