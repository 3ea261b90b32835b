// The count of every PDF object. Whoever keeps an object holds one reference (qvRef);
// an object is born with one that belongs to its maker.
#pragma once

#include <cstdint>

#include "platform/base.h"

class qvPDFObjBase : public qvWeakTarget {
 public:
  qvPDFObjBase() = default;
  qvPDFObjBase(const qvPDFObjBase&) = delete;
  qvPDFObjBase& operator=(const qvPDFObjBase&) = delete;

  // What this is: 1 a page, 2 any other PDF object, other numbers: not counted here.
  virtual int GetObjectType() const = 0;

  virtual void AddRef() { ++references_; }
  // Answers the references that are left; the last one deletes the object.
  virtual int Release() {
    const int left = --references_;
    if (left == 0) delete this;
    return left;
  }

  // Number of the object in its file; 0 = none yet.
  std::uint32_t GetObjectNumber() const { return object_number_; }
  void SetObjectNumber(std::uint32_t number) { object_number_ = number; }

 protected:
  virtual ~qvPDFObjBase() = default;

  std::uint32_t object_number_ = 0;
  std::int32_t references_ = 1;
};
