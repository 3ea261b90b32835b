// What the columns and sections of a flow layout list: an object of a page, or a composite of such
// objects. Lengths are twips on the page, y downwards; the size of a rectangle counts both edges.
#pragma once

#include <memory>
#include <vector>

#include "report/objects/pdf_object.h"

class qvLayoutRenderer;

// The rectangle of an object, within bounds in which no sum of the layout overflows.
qvRect qvGetLayoutRect(const qvPDFObject& object);

// A composite: a line, a group of lines, a table or a panel.
class AdvElement {
 public:
  virtual ~AdvElement() = default;

  virtual void Render(qvLayoutRenderer& renderer) const = 0;
  virtual qvRect GetRect() const = 0;
  // With all that it holds.
  virtual void Move(std::int32_t dx, std::int32_t dy) = 0;
  // The left edge of the column that holds it.
  virtual void SetOrigin(std::int32_t /*x*/) {}
  // What stands for it where no column takes it whole; none when it floats as it is.
  virtual std::vector<std::unique_ptr<AdvElement>> TakeParts() { return {}; }
};

// One of both is there. An object is only kept alive: it may lie on a page, or on none.
class qvLayoutElement {
 public:
  explicit qvLayoutElement(qvRef<qvPDFObject> object) : object_(std::move(object)) {}
  explicit qvLayoutElement(std::unique_ptr<AdvElement> composite)
      : composite_(std::move(composite)) {}

  qvPDFObject* GetObject() const { return object_.get(); }
  AdvElement* GetComposite() const { return composite_.get(); }
  qvRect GetRect() const { return object_ ? qvGetLayoutRect(*object_) : composite_->GetRect(); }
  void Move(std::int32_t dx, std::int32_t dy);

 private:
  qvRef<qvPDFObject> object_;
  std::unique_ptr<AdvElement> composite_;
};

// Nobody is told.
void qvMoveLayoutObject(qvPDFObject& object, std::int32_t dx, std::int32_t dy);
