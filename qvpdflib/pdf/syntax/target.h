// A PDF file that is being written: it gives the objects their numbers, remembers where each
// was written, collects small ones in object streams, and keeps the queue of objects that were
// referred to and still have to be written.
//
// A save writes its own objects with BeginObject or WriteObject. Whatever they refer to gets a
// number at once and comes out of WritePending, copied from its source file when nobody read it.
// One target serves one pass; a pass that makes the same calls gives the same numbers.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "pdf/syntax/cipher.h"
#include "pdf/syntax/coreobject.h"
#include "pdf/syntax/streamwrapper.h"
#include "pdf/syntax/xref.h"

class qvPDFContainerObject;

// How a file says where its objects are.
enum class XrefMode {
  Table = 0,          // a classic table
  Stream = 1,         // a cross-reference stream
  ObjectStreams = 2,  // the same, and small objects in object streams
};

// What closes a file, or the first part of a linearized one.
struct qvPDFXrefSection {
  std::uint32_t first = 0;  // object number
  std::uint32_t end = 0;    // one past the last number
  std::uint32_t root = 0;
  std::uint32_t info = 0;
  std::uint32_t private_data = 0;  // the report document's own stream
  std::uint32_t encrypt = 0;
  std::int64_t prev = 0;       // position of the section before; 0 = none
  std::int64_t startxref = 0;  // in a linearized file, what the last lines say; else 0
  std::string id[2];           // the two parts of the file's identifier
};

class qvPDFTarget {
 public:
  // Writes from the stream's position on, which counts as the start of the file.
  qvPDFTarget(StreamWrapper& stream, XrefMode mode);
  ~qvPDFTarget();
  qvPDFTarget(const qvPDFTarget&) = delete;
  qvPDFTarget& operator=(const qvPDFTarget&) = delete;

  StreamWrapper& GetMainStream() { return main_; }
  XrefMode GetMode() const { return mode_; }
  XrefManager& GetXref() { return xref_; }
  // Strings and streams written from here on are encrypted.
  void SetCipher(std::shared_ptr<IqvPDFCipher> cipher) { cipher_ = std::move(cipher); }
  IqvPDFCipher* GetCipher() const { return cipher_.get(); }
  // Which pass of the save this is; some objects write other things in each.
  int GetSavePass() const { return pass_; }
  void SetSavePass(int pass) { pass_ = pass; }
  // Something went wrong since the beginning: the file must not be used.
  bool Failed() const { return failed_ || main_.Failed(); }

  // ---- Numbers ----
  // The next free number, for an object that the caller writes.
  std::uint32_t AddObject() { return ++last_number_; }
  std::uint32_t GetCurrentXrefID() const { return last_number_; }
  void SetCurrentXrefID(std::uint32_t number) { last_number_ = number; }
  // The object's number in this file, or that of its alternate. An object that has none yet gets
  // the next one and is queued. 0 when there is nothing to refer to: the object is missing in
  // its file, or it is one that only the save itself can write (a page that is left out).
  std::uint32_t GetNumber(qvPDFObjBase& object);
  std::uint32_t GetNumber(qvPDFSource& source, std::uint32_t number);
  // Says under which number the caller writes the object, or what stands for it: references to
  // nodes of an old page tree can lead to the new one.
  void SetNumber(qvPDFObjBase& object, std::uint32_t number);
  void SetNumber(qvPDFSource& source, std::uint32_t old_number, std::uint32_t number);

  // ---- Objects ----
  // Writes an object with all that stands in it, under the number that it has or gets.
  bool WriteObject(qvPDFCoreObject& object);
  // For what is written by hand: "12 0 obj" and "endobj" around what the caller writes to the
  // stream. An object that may stand in an object stream does so when the file has them.
  StreamWrapper& BeginObject(std::uint32_t number, bool only_main_stream = true);
  void EndObject();
  // Writes everything that is queued, and what that refers to in turn.
  bool WritePending();

  // ---- Object streams and the end of the file ----
  // The next small object begins a new object stream.
  void StartObjectStream();
  // Writes the object streams that are still open.
  bool saveContainerObjects();
  // Writes a cross-reference stream with the last lines of the file, under a new number. The
  // section's end is that number when the file is not linearized.
  bool saveXRefStream(const qvPDFXrefSection& section);

 private:
  struct Pending {
    qvRef<qvPDFObjBase> object;     // or, of an object that nobody has read:
    qvPDFSource* source = nullptr;  // its file
    std::uint32_t source_number = 0;
    std::uint32_t number = 0;
  };
  struct SourceNumbers {
    qvPDFSource* source;
    std::vector<std::uint32_t> numbers;  // here, by number there; 0 = not yet
  };
  std::uint32_t& NumberThere(qvPDFSource& source, std::uint32_t number);
  bool WritePlain(const Pending& pending);

  StreamWrapper& main_;
  std::int64_t start_;  // of the file in the stream
  XrefMode mode_;
  XrefManager xref_;
  std::shared_ptr<IqvPDFCipher> cipher_;
  int pass_ = 0;
  bool failed_ = false;
  std::uint32_t last_number_ = 0;
  std::uint32_t id_;  // marks the objects that were numbered for this file
  std::vector<SourceNumbers> sources_;
  std::deque<Pending> pending_;
  std::unique_ptr<qvPDFContainerObject> container_;  // the one being filled
};
