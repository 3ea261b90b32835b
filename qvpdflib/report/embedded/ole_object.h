// The document of another program on a page (platform/embedding.h). Its bytes go to the server when
// the item is first needed; where none can read them they are kept as they are, and the object is
// a frame on the screen.
#pragma once

#include <memory>
#include <string>

#include "platform/embedding.h"
#include "report/objects/pictures/picture.h"

class qvOLEObject : public qvPDFObject {
 public:
  // The type says which program it belongs to.
  qvOLEObject(ObjectTypeConstants type, qvReportDoc* document);

  // Gives an object without content an empty document of its class. False when it has none
  // afterwards that a server can work on.
  bool EndCreate();
  // S_FALSE when there is nothing to open.
  HRESULT Activate(bool activate) override;
  // Fills the merge fields with the values of their expressions.
  void Evaluate() override;

  const AttributeTable& GetAttributeTable() const override;
  // Behind the record: the item's length in 32 bits, 0 without one, and its bytes.
  void Save(qvRecordWriter& writer) override;
  bool Load(qvRecordReader& reader) override;

 protected:
  ~qvOLEObject() override;

  void DrawContent(qvDC& dc) override;
  void ConstrainRect(qvRectF& rect) const override;
  void OnActiveChanged() override;

 private:
  // Null without content, and when no server reads it.
  std::shared_ptr<IqvEmbeddedItem> NeedItem();
  void TakeItem(std::unique_ptr<IqvEmbeddedItem> item);
  void DropItem();
  void OnItemChanged();
  void SetItemExtent(const qvRectF& rect) const;
  bool IsOfProgram(std::string_view program) const;
  // Null when the item can't be drawn, or the picture would be too large.
  qvRef<qvPicture> DrawOffScreen();

  GUID class_id_;
  bool is_editable_ = false;
  std::string bytes_;  // as they were last read or saved
  bool is_unreadable_ = false;
  std::shared_ptr<IqvEmbeddedItem> item_;  // held by calls in which the host may replace it
  qvRef<qvPicture> picture_;  // of the item as it is, in the size that it was last drawn
};
