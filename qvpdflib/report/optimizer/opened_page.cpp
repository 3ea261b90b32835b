/*
 * Switches a page between its own content and one in which the forms that hold most of its words
 * are written out in place. Open makes the new content, lays it aside in `other_`, exchanges it
 * with the page's own and has ReadObjects match what is read then with the objects from before. If
 * they don't match, a second exchange puts the former state back and Open returns null. Replay
 * runs the same exchange, so that each call goes over to the other state.
 */
#include "report/optimizer/opened_page.h"

#include <algorithm>

#include "pdf/document/catalog.h"
#include "platform/page_work.h"
#include "report/document/report_doc.h"
#include "report/objects/containers/opened_form.h"

namespace {

// Those that stand in the page's own content.
qvMembers FindOwnObjects(qvReportPage& page) {
  qvMembers objects = page.GetObjects();
  std::erase_if(objects, [](const auto& object) {
    return object->IsAnnotation() || object->GetSourceRange().end == 0;
  });
  return objects;
}

// Not for a figure with some words, nor for the logo at the head of a letter.
bool HoldFormsMostWords(const qvMembers& objects) {
  qvMembers others = objects;
  std::erase_if(others,
                [](const auto& object) { return object->GetType() == qvObjectTypeFormXObject; });
  // Nothing was erased, so there is no form to open.
  if (others.size() == objects.size()) return false;
  constexpr std::size_t running_text = 1000;  // then nobody has to read the forms
  const std::size_t letters = qvShownByForms().CountIn(others).letters;
  if (letters >= running_text) return false;
  qvShownByForms forms;
  const qvShownByForms::Count all = forms.CountIn(objects);
  constexpr std::size_t most_repeated = 50'000;  // more than that is no page to be edited
  // The forms have to hold more than half of the letters: with 300 outside of them, 601 in all are
  // enough and 600 are not. What is shown may outnumber the objects read by fewer than 50,000,
  // which stops at forms that are shown over and over.
  return all.letters > 2 * letters && all.objects < forms.GetReadObjects() + most_repeated;
}

}  // namespace

std::unique_ptr<qvOpenedPage> qvOpenedPage::Open(qvReportPage& page) {
  const qvPageWork work;
  const qvMembers own = FindOwnObjects(page);
  // The new content is made from the stored one and the source ranges of the objects, so it would
  // lack whatever has changed in them since.
  if (!page.pdf_ || !page.content_ || !HoldFormsMostWords(own) || page.content_->IsChanged(own) ||
      !page.pdf_->IsContentReadable()) {
    return nullptr;
  }
  qvOpenedForms forms(page.pdf_->GetResourceMap());
  Bytes content = forms.Open(page.pdf_->GetContent(), own, page.content_->GetShift());
  // The page's content hasn't been replaced up to here, so null can be returned without putting
  // anything back.
  if (forms.GetOpened().empty() || qvPageWork::IsOver()) return nullptr;

  std::unique_ptr<qvOpenedPage> opened(new qvOpenedPage(page));
  qvPDFPage& pdf = *page.pdf_.get();
  // SetContent writes into the page itself. The new streams are taken from there and the former
  // ones put back, so that ExchangeContent can switch everything in one go.
  qvVariant streams = pdf.Get("Contents");
  pdf.SetContent(std::move(content));
  opened->other_ = {pdf.Get("Contents"), forms.GetNames(), pdf.Get("StructParents"), nullptr};
  pdf.Set("Contents", std::move(streams));
  if (const qvRef<qvPDFImage>& form = forms.GetTagged()) {
    opened->other_.structure_key = form->Get("StructParents");
    auto* const root = page.GetDocument()->Pdf().GetCatalog().StructTreeRoot.Get();
    if (root) {
      // The empty value beside each element trades places with its `Stm` in the exchange: the
      // element then has none while the form is open, and gets it back when the form is closed.
      for (qvRef<qvPDFStructTreeElement>& content : root->FindContentIn(*form))
        opened->marked_.emplace_back(std::move(content), qvVariant());
    }
  }
  opened->ExchangeContent();
  if (opened->ReadObjects(forms)) return opened;
  // The exchange undoes itself, so a second one brings back the streams, the resources and the
  // content as it was read.
  opened->ExchangeContent();
  page.content_->ClaimObjects();
  return nullptr;
}

void qvOpenedPage::ExchangeContent() {
  qvPDFPage& pdf = *page_->pdf_.get();
  const auto exchange = [&](const char* key, qvVariant& value) {
    qvVariant now = pdf.Get(key);
    // An empty value stands for a key that isn't there. Thus a page without "StructParents" has
    // none again after two exchanges.
    value.IsEmpty() ? void(pdf.Remove(key)) : pdf.Set(key, std::move(value));
    value = std::move(now);
  };
  exchange("Contents", other_.streams);
  exchange("StructParents", other_.structure_key);
  std::swap(pdf.GetResourceMap(), other_.resources);
  std::swap(page_->content_, other_.read);
  // What was drawn or prepared came from the content that has just gone.
  page_->drawn_.clear();
  pdf.DropPreparedContent();
  for (auto& [content, form] : marked_) {
    qvVariant now = content->Stm.GetValue();
    content->Stm.SetValue(std::exchange(form, std::move(now)));
  }
}

// False when it can't be told which of them were there before.
bool qvOpenedPage::ReadObjects(const qvOpenedForms& forms) {
  // Old and new objects are walked side by side. With text A, form F and path B before, reading
  // may give A, t1, t2, B: t1 and t2 are noted under F, A meets A, and B meets B once F is
  // skipped.
  const qvMembers before = FindOwnObjects(*page_);
  const auto& opened = forms.GetOpened();
  const auto find_form = [&](const qvPDFObject& object) {
    const std::uint32_t end = object.GetSourceRange().end;
    // The end of an object's range decides. For a form from 100 to 180, an object that ends at 180
    // belongs to it, and one that ends at 100 lies before it.
    const auto form = std::ranges::find_if(
        opened, [=](const auto& one) { return one.start < end && end <= one.end; });
    return form == opened.end() ? nullptr : form->object;
  };
  const auto is_opened = [&](const qvPDFObject* object) {
    return std::ranges::find(opened, object, &qvOpenedForms::Opened::object) != opened.end();
  };

  std::unordered_map<const qvPDFObject*, qvMembers> shown;  // by the forms
  qvEditableContent::Joins others;
  auto known = before.begin();
  for (const qvRef<qvPDFObject>& object : page_->ReadContent(page_->GetPage())) {
    if (const qvPDFObject* const form = find_form(*object)) {
      shown[form].push_back(object);
      continue;
    }
    while (known != before.end() && is_opened(known->get()))
      ++known;
    if (known == before.end() || (*known)->GetType() != object->GetType()) return false;
    others.emplace(object.get(), *known++);
  }
  // Old objects that are left over must be opened forms, which have no counterpart of their own.
  // Any other one has been lost in reading.
  if (std::any_of(known, before.end(), [&](const auto& one) { return !is_opened(one.get()); }) ||
      qvPageWork::IsOver()) {
    return false;
  }
  if (!others.empty()) page_->content_->Join(others);

  objects_ = std::make_unique<qvPageRewrite>(*page_);
  // The page's list still has the forms here. What each one shows takes its place, which keeps the
  // painting order, and annotations stay where they are.
  for (const qvRef<qvPDFObject>& object : qvMembers(page_->GetObjects())) {
    if (!is_opened(object.get())) objects_->Add(object);
    for (const qvRef<qvPDFObject>& one : shown[object.get()])
      objects_->Add(one);
  }
  objects_->Replay();
  page_->NoteLinksAnew();
  return true;
}

void qvOpenedPage::Replay() {
  if (!page_->IsInDocument() || !page_->pdf_) return;
  ExchangeContent();
  // The exchange has to come first, as this speaks to the content that it has just put in.
  page_->content_->ClaimObjects();
  objects_->Replay();
  page_->NoteLinksAnew();
}
