// A PDF file that is being written: it gives the objects their numbers, remembers where each
// was written, collects small ones in object streams, and keeps the queue of objects that were
// referred to and still have to be written.
//
// A save writes its own objects with WriteObject or BeginObject. Whatever they refer to gets a
// number at once and comes out of WritePending; what nobody read is copied from its source file.
// One target serves one pass; a pass that makes the same calls gives the same numbers.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "pdf/syntax/objects/core_object.h"
#include "pdf/syntax/stream_wrapper.h"
#include "pdf/syntax/streams/cipher.h"
#include "pdf/syntax/xref/number_table.h"
#include "pdf/syntax/xref/xref.h"

class qvPDFDuplicates;

// How a file says where its objects are.
enum class XrefMode {
  Table = 0,          // a classic table
  Stream = 1,         // a cross-reference stream
  ObjectStreams = 2,  // the same, and small objects in object streams
};

// What closes a file, or the first part of a linearized one.
struct qvPDFXrefSection {
  std::uint32_t first = 0;  // object number
  std::uint32_t end = 0;    // one past the last number; 0 = one past the last object
  std::uint32_t root = 0;
  std::uint32_t info = 0;
  std::uint32_t private_data = 0;  // the report document's own stream
  std::uint32_t encrypt = 0;
  std::int64_t prev = 0;       // position of the section before; 0 = none
  std::int64_t startxref = 0;  // what the last lines say when it isn't this section; else 0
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
  // Bytes since the start of the file.
  std::int64_t GetPos() { return main_.GetStream().GetPos() - start_; }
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
  // Has something that is written referred to it?
  bool HasNumber(qvPDFCoreObject& object) { return NumberOf(object.GetAlternate()) != 0; }
  // Says under which number the caller writes the object, or what stands for it: references to
  // nodes of an old page tree can lead to the new one.
  void SetNumber(qvPDFObjBase& object, std::uint32_t number);
  void SetNumber(qvPDFSource& source, std::uint32_t old_number, std::uint32_t number);

  // ---- Keys that this file leaves out ----
  // Asked by name and value; references mean objects of the source.
  using KeyTest = std::function<bool(std::string_view, const qvVariant&, qvPDFSource*)>;
  void LeaveOutKeys(KeyTest test) { is_left_out_ = std::move(test); }
  bool LeavesOut(std::string_view key, const qvVariant& value, qvPDFSource* source) const {
    return is_left_out_ && is_left_out_(key, value, source);
  }

  // ---- Lists of resources ----
  // From here on, fonts and XObjects that are equal get one number, and so do their parts.
  void ShareEqualResources();
  // No list of XObjects leads to that one, which must outlive the target. Other keys may.
  void LeaveOutOfLists(const qvPDFObjBase& object) { unlisted_.insert(&object); }
  // Lives while the value of a key is written, and tells whether that holds such resources.
  class KeyScope {
   public:
    KeyScope(qvPDFTarget* target, std::string_view key)
        : target_(target && (key == "Font" || key == "XObject") ? target : nullptr) {
      if (target_) ++target_->resource_scopes_;
    }
    ~KeyScope() {
      if (target_) --target_->resource_scopes_;
    }
    KeyScope(const KeyScope&) = delete;
    KeyScope& operator=(const KeyScope&) = delete;

   private:
    qvPDFTarget* target_;
  };

  // ---- Objects ----
  // The target keeps a reference to each object in its queue: one that is not counted (a member
  // of the document) must outlive it.
  // Writes an object under its number, which it gets now when it has none.
  bool WriteObject(qvPDFCoreObject& object);
  // For what is written by hand: "12 0 obj" and "endobj" around what the caller writes to the
  // stream. Small objects go into an object stream when the file has them.
  StreamWrapper& BeginObject(std::uint32_t number, bool only_main_stream = true);
  void EndObject();
  // Writes everything that is queued, and what that refers to in turn.
  bool WritePending();
  // While this is on, it leaves out the fonts: later pages may need more of their glyphs.
  void HoldBackFonts(bool holds_back);

  // ---- Object streams and the end of the file ----
  // The object stream that is being filled is written; the next small object begins a new one.
  bool saveContainerObjects();
  // Writes a cross-reference stream, under a new number, and the last lines of the file.
  bool saveXRefStream(const qvPDFXrefSection& section);

 private:
  struct Pending {
    std::uint32_t number;           // here
    qvRef<qvPDFObjBase> object;     // or, of an object that nobody has read:
    qvPDFSource* source = nullptr;  // its file
    std::uint32_t source_number = 0;
  };
  struct Numbered {
    std::uint32_t number = 0;
    qvWeak<qvPDFObjBase> object;  // when it is gone, another one may have its address
  };
  struct ObjectStream;

  bool IsLeftOut(const qvPDFObjBase* object) const {
    return resource_scopes_ > 0 && unlisted_.contains(object);
  }
  std::uint32_t& NumberThere(qvPDFSource& source, std::uint32_t number);
  std::uint32_t& NumberOf(qvPDFObjBase& object);
  std::uint32_t Enqueue(Pending pending, std::uint32_t& number);
  std::uint32_t* FindEqual(const Pending& pending);
  void ForgetDeadObjects();
  bool WriteCopy(const Pending& pending);
  bool WriteNumbered(qvPDFCoreObject& object, std::uint32_t number);
  bool Fail() {
    failed_ = true;
    return false;
  }

  StreamWrapper& main_;
  std::int64_t start_;  // of the file in the stream
  XrefMode mode_;
  XrefManager xref_;
  std::shared_ptr<IqvPDFCipher> cipher_;
  int pass_ = 0;
  bool failed_ = false;
  std::uint32_t last_number_ = 0;
  std::unordered_map<qvPDFSource*, qvNumberTable<std::uint32_t>> sources_;  // by number there
  std::unordered_map<const qvPDFObjBase*, Numbered> objects_;               // those from no file
  std::size_t living_objects_ = 0;  // of those, when they were counted last
  std::deque<Pending> pending_;
  bool holds_back_fonts_ = false;
  std::vector<Pending> fonts_;
  std::unique_ptr<qvPDFDuplicates> duplicates_;
  KeyTest is_left_out_;
  int resource_scopes_ = 0;
  std::unordered_set<const qvPDFObjBase*> unlisted_;
  std::vector<const std::uint32_t*> being_compared_;  // by the places of their numbers
  std::unique_ptr<ObjectStream> object_stream_;       // the one being filled
  StreamWrapper* current_ = nullptr;                  // where the object being written goes
};
