/*
 * Exchanges a page's list of objects for another one, along with the looks of its texts and its
 * links. Add fills `other_` from the bottom up, and Replay puts it on the page and leaves the
 * former state in the same members, so that the next Replay takes the last one back.
 */
#include "report/optimizer/page_rewrite.h"

#include "report/document/editing/edit_steps.h"
#include "report/document/report_doc.h"

void qvPageRewrite::Add(const qvTextPiece& piece) {
  // The original stays the object on the page, and the new text only lends it its look. A piece
  // without an original comes as an object of its own.
  if (piece.original && piece.original != piece.text)
    looks_.push_back({piece.original, piece.text});
  Add(qvRef<qvPDFObject>(piece.original ? piece.original : piece.text));
}

void qvPageRewrite::Replay() {
  if (!page_->IsInDocument()) return;
  const auto set_of = [](const qvReportPage::Objects& objects) {
    std::unordered_set<const qvPDFObject*> set(objects.size());
    for (const qvRef<qvPDFObject>& object : objects)
      set.insert(object.get());
    return set;
  };
  const auto were_there = set_of(present_), come = set_of(other_);
  // Hosts hear of these, and may do anything.
  for (const qvRef<qvPDFObject>& object : present_) {
    if (come.contains(object.get())) continue;
    object->SetActive(false);
    object->SetSelected(false);
  }
  // Hosts may have removed the page in the loop above, so this is asked again before anything is
  // changed.
  if (!page_->IsInDocument()) return;

  qvPageLinks* const known = page_->GetLinks();
  auto former_links = known ? known->RememberAll() : std::vector<qvPageLinks::Kept>();
  qvPageLinks::Succession links(known, without_heirs_);
  // What has come or gone since without a record is left so.
  qvReportPage::Objects objects;
  for (const qvRef<qvPDFObject>& object : other_) {
    if (!were_there.contains(object.get())) object->SetPage(page_->GetPage());
    if (object->IsInDocument()) objects.push_back(object);
  }
  for (const qvRef<qvPDFObject>& object : page_->GetObjects()) {
    if (come.contains(object.get())) continue;
    // What is in neither list came without a record. It is kept and goes on top of the others.
    were_there.contains(object.get()) ? object->SetPage(qvPDFObject::no_page)
                                      : objects.push_back(object);
  }
  // The copy holds the present look before the other one is taken, so the next Replay can give it
  // back.
  for (auto& [text, other] : looks_)
    text->TakeLook(*std::exchange(other, text->MakeCopy()));
  present_.swap(other_);
  links.End(objects);
  qvEditSteps(*page_->GetDocument()).SetOrder(*page_, std::move(objects));
  // Words that were edited before tell more of them than their successors do.
  if (known && links_) known->RecallAll(*links_);
  links_ = std::move(former_links);
}

bool qvPageRewrite::Forget(qvUndoManager::Lost& lost) {
  if (page_ != lost.page) return false;
  for (const qvRef<qvPDFObject>& object : other_)
    lost.objects.insert(object.get());
  return true;
}
