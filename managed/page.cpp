#include "managed/page.h"

#include "managed/exceptions.h"
#include "managed/inside/link.h"
#include "report/document/names/object_paths.h"
#include "report/pages/report_page.h"

namespace Varkel::Folvane {

using namespace Inside;

namespace {

// Of the page, where the owner is one, else of the document.
qvPageFormat ReadFormat(const IqvObject& owner) {
  return With(owner, [](qvObject& object, Session& session) {
    const auto* const page = dynamic_cast<qvReportPage*>(&object);
    if (!page) return session.Document().Pdf().GetPageFormat();
    const qvReportPage* const below =
        page->GetDocument()->GetTemplatePage(static_cast<std::size_t>(page->GetPage()));
    return (below ? below : page)->Pdf()->GetPageFormat();
  });
}

// A page takes it as an attribute, so that its objects follow and the change can be undone.
template <class Change>
void ChangeFormat(const IqvObject& owner, std::u16string_view attribute, int value, Change change) {
  if (!owner) return;
  With(owner, [&](qvObject& object, Session& session) {
    NeedRight(session.Document(), qvRight::Assemble);
    if (object.GetType() == qvObjectTypePage)
      object.SetAttribute(attribute, value);
    else
      change(session.Document().Pdf().GetPageFormat());
  });
}

// Of what is shown, one length; the other one stays.
void ChangeSize(const IqvObject& owner, std::int32_t qvPoint::*side, int length) {
  if (!qvReportPage::IsPossibleSize(length, length))
    throw ArgumentException("IqvPageFormat: size is invalid");
  if (!owner) return;
  With(owner, [&](qvObject& object, Session& session) {
    NeedRight(session.Document(), qvRight::Assemble);
    auto* const page = dynamic_cast<qvReportPage*>(&object);
    qvPageFormat& of_document = session.Document().Pdf().GetPageFormat();
    qvPoint size = page ? page->GetDisplayedSize() : of_document.GetShownSize();
    size.*side = length;
    if (page) {
      page->SetDisplayedSize(size);
    } else {
      of_document.SetShownSize(size);
      of_document.Origin = {};
    }
  });
}

// For members that the document has too; they take the page's number.
IqvDocument& NeedDocument(const IqvPage& page) {
  NeedObject(page);
  return *page.GetDocument();
}

}  // namespace

// ---- Formats ---------------------------------------------------------------------------

int IqvPageFormat::Width() const {
  return owner_ ? ReadFormat(owner_).GetShownSize().x : 0;
}

void IqvPageFormat::SetWidth(int width) const {
  ChangeSize(owner_, &qvPoint::x, width);
}

int IqvPageFormat::Length() const {
  return owner_ ? ReadFormat(owner_).GetShownSize().y : 0;
}

void IqvPageFormat::SetLength(int length) const {
  ChangeSize(owner_, &qvPoint::y, length);
}

bool IqvPageFormat::Landscape() const {
  return owner_ && ReadFormat(owner_).IsShownWide();
}

void IqvPageFormat::SetLandscape(bool landscape) const {
  ChangeFormat(owner_, u"Landscape", landscape, [&](qvPageFormat& format) {
    if (format.IsShownWide() != landscape) format.SetLandscape(!format.IsLandscape());
  });
}

int IqvPageFormat::PaperBin() const {
  return owner_ ? ReadFormat(owner_).PaperBin : 0;
}

void IqvPageFormat::SetPaperBin(int bin) const {
  ChangeFormat(owner_, u"PaperBin", bin,
               [&](qvPageFormat& format) { format.PaperBin = static_cast<std::int16_t>(bin); });
}

int IqvPageFormat::Copies() const {
  if (!owner_) return 0;
  return WithDocument(owner_, [](qvReportDoc& document) { return document.GetCopies(); });
}

void IqvPageFormat::SetCopies(int copies) const {
  if (!owner_) return;
  WithDocument(owner_, [&](qvReportDoc& document) { document.SetCopies(copies); });
}

IqvDuplexPrinting IqvPageFormat::Duplex() const {
  if (!owner_) return {};
  return WithDocument(owner_, [](qvReportDoc& document) {
    return static_cast<IqvDuplexPrinting>(document.GetSetting(u"DuplexPrinting").ToInteger());
  });
}

void IqvPageFormat::SetDuplex(IqvDuplexPrinting duplex) const {
  if (!owner_) return;
  WithDocument(owner_, [&](qvReportDoc& document) {
    document.SetAttribute(qvSettingKey(u"DuplexPrinting"), duplex);
  });
}

// ---- Pages -----------------------------------------------------------------------------

IqvPage::IqvPage(const IqvObject& object) {
  if (object.IsAlive() && object.Type() == qvObjectTypePage) IqvObject::operator=(object);
}

int IqvPage::PageIndex() const {
  return PageNumber() - 1;
}

int IqvPage::ObjectCount() const {
  return With<qvReportPage>(*this, [](qvReportPage& page, Session&) {
    return static_cast<int>(page.GetObjects().size());
  });
}

std::vector<IqvObject> IqvPage::Objects() const {
  return With<qvReportPage>(*this, [](qvReportPage& page, Session& session) {
    page.GetObjects();
    page.SettleLinks();  // for who moves them all, links among them
    return Link::Handles(session, page.GetObjects());
  });
}

IqvObject IqvPage::ObjectByName(std::string_view name) const {
  const IqvDocument& document = NeedDocument(*this);
  IqvObject found = WithDocument(*this, [&](qvReportDoc& inside, Session& session) {
    return Link::Handle(session, qvFindOnPage(inside, IndexOf(PageNumber()), UTF8ToWide(name)));
  });
  if (!found) found = document.ObjectByName(name);
  if (!found || found.Type() == qvObjectTypePage ||
      (found.PageNumber() != PageNumber() && !qvIsFieldType(found.Type()))) {
    return Link::Missing("object", name);
  }
  return found;
}

IqvObject IqvPage::ObjectByXY(int x, int y) const {
  return NeedDocument(*this).ObjectByXY(PageIndex(), x, y);
}

IqvObject IqvPage::CreateObject(IqvObjectType type, std::string_view name) const {
  return CreateObjectEx(type, name, 0);
}

IqvObject IqvPage::CreateObjectEx(IqvObjectType type, std::string_view name, int sub_type) const {
  return NeedDocument(*this).CreateObjectEx(type, name, sub_type, PageNumber());
}

IqvObject IqvPage::CreateObjectCopy(const IqvObject& source, std::string_view name) const {
  return NeedDocument(*this).CreateObjectCopy(source, name, PageNumber());
}

void IqvPage::Clear() const {
  With<qvReportPage>(*this, [](qvReportPage& page, Session& session) {
    session.NeedRest();
    NeedRight(session.Document(), qvRight::Modify);
    page.Clear();
    session.RefreshParent();
  });
}

bool IqvPage::Rotate(IqvRotatePageOption option) const {
  return NeedDocument(*this).RotatePage(PageNumber(), option);
}

bool IqvPage::ScaleContents(int percent, IqvScalePageOption option) const {
  return NeedDocument(*this).ScalePageContents(PageNumber(), percent, option);
}

bool IqvPage::FlattenContents(int dots_per_inch) const {
  return NeedDocument(*this).FlattenPageContents(PageNumber(), dots_per_inch);
}

}  // namespace Varkel::Folvane
