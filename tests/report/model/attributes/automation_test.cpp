/*
 * Tests two ways in which code outside the engine reaches objects: wrappers that hosts hold, and
 * actions that run on events. A wrapper passes calls on to its object but does not keep it alive,
 * so after the object is gone its calls return E_POINTER. For events, a document that logs scripts
 * instead of running them shows which action was chosen, while the annotations written back show
 * that actions are kept.
 */
#include <gtest/gtest.h>

#include "pdf/document/annotations/annot.h"
#include "report/document/engine_state.h"
#include "report/model/attributes/automation.h"
#include "report/objects/actions/action.h"
#include "report/objects/shapes/line.h"
#include "tests/report/test_document.h"

namespace {

TEST(Automation, ReachesObjectsAsLongAsTheyLive) {
  auto line = qvMakeRef<qvLine>();
  const auto wrapper = qvMakeRef<qvObjectWrapper>(*line);
  EXPECT_EQ(wrapper->SetProperty(u"Left", VARIANT(std::int32_t{40})), S_OK);
  EXPECT_EQ(line->GetBoundRect().left, 40);
  EXPECT_EQ(wrapper->GetAttributes().size(), line->CountKeys());

  // Indices run from 0 to CountKeys() - 1, so the count itself is one too far and gives null.
  EXPECT_FALSE(wrapper->AttributeByIndex(line->CountKeys()));
  qvRect place;
  EXPECT_EQ(wrapper->GetCoordinates(place), S_OK);
  EXPECT_EQ(place.left, 40);
  EXPECT_EQ(wrapper->SetSelected(true), S_OK);
  EXPECT_TRUE(line->GetSelected());

  ASSERT_EQ(wrapper->AddAttribute(u"Price", AttributeType::Single), S_OK);
  EXPECT_EQ(wrapper->AddAttribute(u"Rich", AttributeType::FString), E_FAIL);
  const auto price = wrapper->AttributeByName(u"price");
  ASSERT_TRUE(price);
  EXPECT_EQ(price->SetValue(VARIANT(2.75f)), S_OK);
  // Changing the type converts the stored value: 2.75 becomes the whole number 2.
  EXPECT_EQ(price->SetType(AttributeType::Int32), S_OK);
  VARIANT value;
  EXPECT_EQ(price->GetValue(value), S_OK);
  EXPECT_EQ(value.Type(), VT_I4);
  EXPECT_EQ(std::get<std::int32_t>(value.value), 2);
  EXPECT_EQ(price->SetType(AttributeType::String), S_OK);  // a number is no text
  EXPECT_EQ(price->GetValue(value), S_OK);
  EXPECT_EQ(value.Type(), VT_BSTR);
  // Those of the class stay as they are.
  EXPECT_EQ(wrapper->AttributeByName(u"Left")->SetType(AttributeType::String), E_FAIL);

  // The test held the only owning reference, so the line is destroyed here. The attribute wrapper
  // in price notices it as well.
  line = nullptr;
  EXPECT_FALSE(wrapper->IsAlive());
  EXPECT_EQ(wrapper->SetSelected(false), E_POINTER);
  EXPECT_EQ(price->GetValue(value), E_POINTER);
  EXPECT_EQ(wrapper->GetProperty(u"Left", value), E_POINTER);
}

// A document that notes the scripts it is to run.
struct Scripted : qvReportDoc {
  using qvReportDoc::qvReportDoc;
  std::string log;
  bool ExecuteScript(const qvString& source, qvObject*, const char* event) override {
    log += std::string(event) + ": " + source.ToUTF8() + "; ";
    return true;
  }
};

qvRef<qvPDFAction> Script(const char* text) {
  auto action = qvMakeRef<qvPDFActionJavascript>();
  action->SetScript(qvString::FromUTF8(text));
  return action;
}

TEST(Events, RunTheActionsOfTheAnnotationAndKeepThem) {
  const auto document = qvMakeRef<Scripted>(PageClasses());
  document->Pdf().SetPageCount(1);
  const auto source = qvMakeRef<qvPDFAnnot>("Line");
  source->A.Set(Script("click"));
  source->AA.Set(qvMakeRef<qvPDFAdditionalActions>());
  // U in the additional actions stands for releasing the mouse button, the same event as A. A
  // wins, so this script must not show up in the log.
  source->AA->SetAction("U", Script("never"));
  source->AA->SetAction("Fo", Script("focus"));
  const auto line = qvMakeRef<qvLine>(document.get());
  line->ReadFromPDFAnnotation(*source);

  EXPECT_TRUE(line->RunScriptEvent(qvObjectEvent::MouseUp));
  EXPECT_FALSE(line->RunScriptEvent(qvObjectEvent::MouseDown));
  EXPECT_FALSE(line->RunScriptEvent(qvObjectEvent{11}));
  // Becoming active fires the focus event by itself, without a call to RunScriptEvent.
  line->SetActive(true);
  EXPECT_EQ(document->log, "Mouse Up: click; Focus: focus; ");

  document->log.clear();
  document->SetReportState(qvReportDoc::ReportState::qvReportStateDesign);
  EXPECT_FALSE(line->RunScriptEvent(qvObjectEvent::MouseUp));
  document->SetReportState(qvReportDoc::ReportState::qvReportStateRun);
  // The document is back in its running state, so it is the category that stops the script now:
  // only URI actions are allowed.
  document->SetAllowedActions(qvReportDoc::ActionCategories::qvActionCategoryURI);
  EXPECT_FALSE(line->RunScriptEvent(qvObjectEvent::MouseUp));
  EXPECT_EQ(document->log, "");

  // An object with nothing but an action for the focus keeps that, too.
  const auto other = qvMakeRef<qvLine>(document.get());
  other->SetAction(qvObjectEvent::Blur, qvMakeRef<qvAction>(document.get(), Script("blur")));
  const auto written = other->WriteToPDFAnnotation();
  ASSERT_TRUE(written && written->AA.Get());
  EXPECT_TRUE(written->AA->GetAction("Bl"));
  EXPECT_FALSE(written->A.Get());
  // Once the line counts as changed, the annotation written for it must still carry the click
  // action that was read.
  line->SetModified(true);
  EXPECT_TRUE(line->WriteToPDFAnnotation()->A.Get());
  // Reading and writing the line has not taken the actions away from the annotation it came from.
  EXPECT_TRUE(source->AA->GetAction("Fo"));
}

}  // namespace
