/*
 * Keeps another program's document on a page, as bytes and, once it is needed, as a live item of
 * the embedding server. Bytes become an item in NeedItem, an object without any gets an empty one
 * in EndCreate, and saving takes fresh bytes from the item. Activation, merging and drawing all
 * work on that item. Changes run through OnItemChanged, which drops the cached picture and tells
 * the document, so that the next drawing renders anew.
 */
#include "report/embedded/ole_object.h"

#include <cmath>

#include "platform/canvas/canvas.h"
#include "platform/rounding.h"
#include "report/document/report_doc.h"
#include "report/embedded/merge_fields.h"
#include "report/model/records/record.h"
#include "report/objects/pdf_object_rows.h"

namespace {

constexpr std::string_view spreadsheet_program = "Excel.Sheet";
constexpr std::string_view text_program = "Word.Document";
constexpr std::string_view chart_program = "MSGraph.Chart";

GUID FindProgram(std::string_view program) {
  IqvEmbeddingServer* const server = qvGetEmbeddingServer();
  return server ? server->FindClassId(program) : GUID();
}

GUID ClassIdOf(ObjectTypeConstants type) {
  if (type == qvObjectTypeExcel) return FindProgram(spreadsheet_program);
  if (type == qvObjectTypeWord) return FindProgram(text_program);
  return type == qvObjectTypeGraph ? FindProgram(chart_program) : GUID();
}

}  // namespace

qvOLEObject::qvOLEObject(ObjectTypeConstants type, qvReportDoc* document)
    : qvPDFObject(type, document), class_id_(ClassIdOf(type)) {
  // With a width of 0, DrawContent may draw its substitute frame when there is no picture.
  SetBorder({.width = 0, .color = 0});
}

qvOLEObject::~qvOLEObject() {
  DropItem();
}

const AttributeTable& qvOLEObject::GetAttributeTable() const {
  using Rows = qvPDFObjectRows;
  using This = qvOLEObject;
  constexpr AttributeAccess class_id = qvAccess<This>(
      [](const This& object) { return object.class_id_; },
      [](This& object, AttributeValue&& value) { object.class_id_ = value.Take<GUID>(); });
  // clang-format off
  static constexpr auto rows = qvJoinRows(
      Rows::NameAndPlace,
      Rows::Border, Rows::HyperLink,
      Rows::Editable(false, qvAccessMember<&This::is_editable_>()),
      Rows::Locked,
      Attribute{.Id = 3, .Category = 'A', .Name = u"ProgId", .Type = AttributeType::CLSID, .Options = AttributeIsReadOnly, .HelpString = u"OLE object class id", .Access = class_id},
      Rows::WithId(Rows::CanActivate, 4),
      Rows::ObjectTypeOf(qvObjectTypeOLE),
      Rows::Hidden);
  // clang-format on
  static const AttributeTable table(rows);
  return table;
}

// ---- The item ----

std::shared_ptr<IqvEmbeddedItem> qvOLEObject::NeedItem() {
  IqvEmbeddingServer* const server = qvGetEmbeddingServer();
  // A failed load is remembered, so the same bytes aren't offered to the server at each drawing.
  // Without a server the flag stays unset, and a later call tries again.
  if (!item_ && server && !bytes_.empty() && !is_unreadable_) {
    TakeItem(server->Load(bytes_));
    is_unreadable_ = !item_;
  }
  return item_;
}

void qvOLEObject::TakeItem(std::unique_ptr<IqvEmbeddedItem> item) {
  item_ = std::move(item);
  if (item_) item_->on_change = [this] { OnItemChanged(); };
}

void qvOLEObject::DropItem() {
  // A running call may still hold the item after this object has let go of it. The callback
  // captures this, so it is replaced before the reference is given up.
  if (item_) item_->on_change = [] {};
  item_ = nullptr;
  picture_ = nullptr;
  is_unreadable_ = false;
}

void qvOLEObject::OnItemChanged() {
  // The picture has to go before the redraw: its size still fits, so DrawOffScreen would return
  // the old one.
  picture_ = nullptr;
  SetModified(true);
  if (qvReportDoc* const document = GetDocument()) document->ObjectChanged(*this);
  Invalidate(qvReportDoc::Reason::qvRefreshReasonUnknown);
}

void qvOLEObject::SetItemExtent(const qvRectF& rect) const {
  // From twips, 1440 to the inch, to hundredths of a millimetre, 2540 to the inch: a width of 2880
  // becomes 5080.
  const qvRect whole = qvRounded(rect.Normalized());
  if (item_)
    item_->SetExtent(MulDiv(whole.Width(), 2540, 1440), MulDiv(whole.Height(), 2540, 1440));
}

bool qvOLEObject::IsOfProgram(std::string_view program) const {
  // Without a server FindProgram gives an empty GUID, which would equal the class of an object
  // that has none. The first test rules that match out.
  return class_id_ != GUID() && class_id_ == FindProgram(program);
}

bool qvOLEObject::EndCreate() {
  // Existing content is only loaded, never replaced by an empty document, even when the server
  // can't read it.
  if (item_ || !bytes_.empty()) return NeedItem() != nullptr;
  IqvEmbeddingServer* const server = qvGetEmbeddingServer();
  if (server && class_id_ != GUID()) TakeItem(server->Create(class_id_));
  SetItemExtent(GetBoundRect());
  return item_ != nullptr;
}

// ---- Editing ----

HRESULT qvOLEObject::Activate(bool activate) {
  if (activate == IsActive()) return S_OK;
  if (activate && !EndCreate()) return S_FALSE;
  // The host may drop the object or replace its item during the calls below; these two references
  // keep both until the end.
  const qvRef<qvOLEObject> alive(this);
  const std::shared_ptr<IqvEmbeddedItem> item = item_;
  if (activate && !item->Activate(true)) return E_FAIL;
  // An item that refuses to open leaves the object inactive. Closing isn't passed to the item
  // here, as OnActiveChanged does that once IsActive is false.
  SetActive(activate);
  // Opening already counts as a change and marks the object as modified, before anything has been
  // edited.
  if (activate) OnItemChanged();
  return S_OK;
}

// Also when another object gets the focus, or this one leaves its page.
void qvOLEObject::OnActiveChanged() {
  if (const std::shared_ptr<IqvEmbeddedItem> item = item_; item && !IsActive())
    item->Activate(false);
}

void qvOLEObject::ConstrainRect(qvRectF& rect) const {
  const qvRectF& now = GetBoundRect();
  // A side of zero gives no usable ratio, so the base class decides.
  if (now.Width() == 0 || now.Height() == 0) {
    qvPDFObject::ConstrainRect(rect);
  } else if (GetTracking() == Tracking::Constrained) {
    // The longer side of the new rectangle leads. For an object of 2000 by 1000 the ratio is 0.5:
    // 3000 by 1000 becomes 3000 by 1500, and 1000 by 3000 becomes 6000 by 3000.
    const float ratio = now.Height() / now.Width();
    if (rect.Width() > rect.Height()) {
      rect.bottom = rect.top + rect.Width() * ratio;
    } else {
      rect.right = rect.left + rect.Height() / ratio;
    }
  }
  // A mere move doesn't reach the item.
  if (rect.Width() != now.Width() || rect.Height() != now.Height()) SetItemExtent(rect);
}

void qvOLEObject::Evaluate() {
  qvPDFObject::Evaluate();
  const bool is_spreadsheet = IsOfProgram(spreadsheet_program);
  // Left before NeedItem, so objects of other programs aren't loaded just to find nothing to
  // merge.
  if (!GetDocument() || (!is_spreadsheet && !IsOfProgram(text_program))) return;
  const qvRef<qvOLEObject> alive(this);
  const std::shared_ptr<IqvEmbeddedItem> item = NeedItem();
  if (!item) return;
  const qvRef<qvReportDoc> document(GetDocument());
  const auto evaluate = [&](const std::u16string& formula) {
    return document->EvaluateExpression(*this, qvString::FromWide(formula)).ToWide();
  };
  const bool has_merged = is_spreadsheet ? qvMergeSpreadsheetFields(*item, evaluate)
                                         : qvMergeDocumentFields(*item, evaluate);
  if (is_spreadsheet) SetItemExtent(GetBoundRect());
  if (has_merged) OnItemChanged();
}

// ---- Drawing ----

qvRef<qvPicture> qvOLEObject::DrawOffScreen() {
  // 300 dots to the inch: 2880 by 1440 twips give 600 by 300 pixels. The cached picture serves as
  // long as that size stays the same.
  constexpr double dots_per_twip = 300.0 / 1440;
  const qvRectF rect = GetBoundRect().Normalized();
  const int width = qvRounded(static_cast<float>(rect.Width() * dots_per_twip));
  const int height = qvRounded(static_cast<float>(rect.Height() * dots_per_twip));
  if (picture_ && picture_->GetBitmap().width == width && picture_->GetBitmap().height == height)
    return picture_;

  constexpr std::uint64_t bytes_of_pixel = 8;  // on the canvas, and in the rows that it becomes
  const std::shared_ptr<IqvEmbeddedItem> item = NeedItem();
  if (!item || !GetDocument() || width < 1 || height < 1) return nullptr;
  const Limits& limits = GetDocument()->topDocument().Pdf().GetLimits();
  // Multiplied in 64 bits and tested before the canvas takes its memory. 600 by 300 makes 180,000
  // pixels and 1,440,000 bytes.
  const auto pixels = static_cast<std::uint64_t>(width) * static_cast<std::uint64_t>(height);
  if (!limits.Allows(pixels) || !limits.Allows(pixels * bytes_of_pixel)) return nullptr;

  constexpr std::uint32_t white = 0xFFFFFFFF;
  qvCanvas canvas(width, height, white);
  if (!item->Draw(canvas)) return nullptr;
  picture_ = qvMakeRef<qvPicture>(GetDocument());
  picture_->SetBitmap(qvPictureBitmap::FromCanvas(canvas, 24));
  return picture_;
}

void qvOLEObject::DrawContent(qvDC& dc) {
  if (const qvRef<qvPicture> picture = DrawOffScreen()) {
    const qvRectF rect = GetBoundRect().Normalized();
    // Maps the unit square of the image onto the rectangle. The height is negative because y grows
    // downwards here: 0 lands on the bottom edge and 1 on the top.
    return picture->DrawImage(dc, {rect.Width(), 0, 0, -rect.Height(), rect.left, rect.bottom});
  }
  // The frame only stands in on the screen, and only where the object has no border of its own.
  if (GetBorder().width != 0 || dc.ShowsPaper()) return;
  dc.SelectPen(qvPen(20, GetBorder().color));
  dc.SelectBrush(qvFill::None());
  dc.DrawRectangle(GetBoundRect());
}

// ---- Records ----

void qvOLEObject::Save(qvRecordWriter& writer) {
  qvPDFObject::Save(writer);
  // If the item can't be saved, or its size doesn't fit the 32-bit length, the bytes last read or
  // saved are written again.
  if (auto saved = item_ ? item_->Save() : std::nullopt; saved && saved->size() <= UINT32_MAX)
    bytes_ = std::move(*saved);
  writer.Write(static_cast<std::uint32_t>(bytes_.size()));
  writer.WriteBytes(bytes_);
}

bool qvOLEObject::Load(qvRecordReader& reader) {
  if (!qvPDFObject::Load(reader)) return false;
  std::uint32_t length = 0;
  std::string_view bytes;
  // A record without a length loads as an object without content. Only a length whose bytes can't
  // be read makes the load fail.
  if (reader.Read(length) && !reader.ReadBytes(length, bytes)) return false;
  // Deactivated while the old item is still there to be told. DropItem then also clears the
  // unreadable mark, so the new bytes get their own try.
  SetActive(false);
  DropItem();
  bytes_ = bytes;
  return true;
}
