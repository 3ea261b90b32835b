/*
 * Checks single layers and layer configurations without any PDF file. Values go in as text through
 * SetAttributeText and are compared with what the object then holds, so the cases show which input
 * is replaced, skipped or refused. The configuration tests look layers up in a document that
 * MakeDocumentWithLayers fills, and IdsOf turns the layers found into one text. Rows of a table
 * share one object, so a row may start from what the row before it left.
 */
#include "report/layers/layer.h"

#include <gmock/gmock.h>

#include "report/layers/document_layers.h"
#include "report/layers/layer_config.h"
#include "report/model/records/record.h"
#include "tests/report/test_document.h"

namespace {

qvRef<qvReportDoc> MakeDocumentWithLayers() {
  auto document = MakeTestDocument();
  for (const char16_t* const id : {u"walls", u"Möbel", u"pipes"}) {
    auto layer = qvMakeRef<qvLayer>(document.get());
    layer->SetLayerID(qvString::FromWide(id));
    document->GetLayers().Add(std::move(layer));
  }
  return document;
}

// A space follows each ID, the last one too, so the expected texts end in a space and an empty
// list gives an empty text.
std::string IdsOf(const std::vector<qvLayer*>& layers) {
  std::string ids;
  for (const qvLayer* const layer : layers)
    ids += layer->GetLayerID().ToUTF8() + " ";
  return ids;
}

TEST(Layer, ReplacesValuesThatMakeNoSense) {
  const auto layer = qvMakeRef<qvLayer>();
  struct Case {
    const char16_t* name;
    const char16_t* given;
    const char* kept;
  };
  // Senseless input still returns S_OK, and the default takes its place rather than the value
  // before: after Ind, an empty UserType gives Org, and after 20000, a ZoomMax of -1 gives 10000.
  const Case cases[] = {{u"CreatorSubType", u"Technical", "Technical"},
                        {u"CreatorSubType", u"artwork", "Artwork"},
                        {u"UserType", u"Ind", "Ind"},
                        {u"UserType", u"", "Org"},
                        {u"ZoomMin", u"20000", "0"},
                        {u"ZoomMax", u"20000", "20000"},
                        {u"ZoomMax", u"-1", "10000"},
                        {u"UserName", u"anybody", "anybody"},
                        {u"SubTypePageElement", u"HF/FG", "L"}};
  for (const Case& c : cases) {
    EXPECT_EQ(layer->SetAttributeText(c.name, c.given), S_OK);
    EXPECT_EQ(AttributeText(*layer, c.name), c.kept);
  }
  EXPECT_EQ(layer->SetAttributeText(u"LayerID", u"other"), E_ACCESSDENIED);
}

TEST(Layer, IsHiddenWhileItIsOff) {
  const auto layer = qvMakeRef<qvLayer>();
  EXPECT_FALSE(layer->IsHidden());
  layer->SetAttributeText(u"ViewState", u"OFF");
  EXPECT_EQ(AttributeText(*layer, u"CurrentViewState"), "OFF");
  EXPECT_TRUE(layer->IsHidden());

  // It comes back from its record as it begins, not as it was shown last.
  layer->SetAttributeText(u"CurrentViewState", u"ON");
  EXPECT_FALSE(layer->IsHidden());
  qvRecordWriter writer(qvRecordWriter::What::Changes);
  layer->Save(writer);
  const auto loaded = qvMakeRef<qvLayer>();
  qvRecordReader reader(writer.Bytes(), nullptr);
  ASSERT_TRUE(loaded->Load(reader));
  EXPECT_TRUE(loaded->IsHidden());

  // A word that is no state falls back to ViewState, which is OFF, and does not leave the ON set
  // before.
  layer->SetAttributeText(u"CurrentViewState", u"perhaps");
  EXPECT_EQ(AttributeText(*layer, u"CurrentViewState"), "OFF");
}

TEST(LayerConfig, FindsTheLayersOfItsLists) {
  const auto document = MakeDocumentWithLayers();
  const auto config = qvMakeRef<qvLayerConfig>(document.get());
  struct Case {
    const char16_t* list;
    HRESULT result;
    const char* ids;
  };
  // Layers are collected in the order of the text, however deeply nested, and unknown entries are
  // skipped. Reading ends with the first complete item, so the (walls) after the closing bracket
  // does not count, and without brackets only (pipes) is found. A missing bracket fails but keeps
  // the layers found so far.
  const Case cases[] = {
      {u"[(WALLS) [/pipes (unknown)] 7 (Möbel)] (walls)", S_OK, "walls pipes Möbel "},
      {u"(pipes) (walls)", S_OK, "pipes "},
      {u"[(walls) [(pipes)]", E_FAIL, "walls pipes "},
      {u"", S_OK, ""}};
  for (const Case& c : cases) {
    SCOPED_TRACE(qvString::FromWide(c.list).ToUTF8());
    EXPECT_EQ(config->SetAttributeText(u"ConfigOrder", c.list), c.result);
    EXPECT_EQ(IdsOf(config->GetOrder().items), c.ids);
  }
}

TEST(LayerConfig, ReadsWhenLayersAreSwitched) {
  const auto document = MakeDocumentWithLayers();
  const auto config = qvMakeRef<qvLayerConfig>(document.get());
  struct Case {
    const char16_t* text;
    HRESULT result;
    std::size_t count;
  };
  // A first part without Layers fails and leaves an empty list. Without the semicolon before the
  // bar, the two parts give one entry instead of two.
  const Case cases[] = {
      {u"Event:View;Category:Zoom;Layers:walls;|event:Print;Category:Print;Layers:pipes;", S_OK, 2},
      {u"Event:View;Category:Zoom;Layers:walls|Event:Print;Category:Print;Layers:pipes;", S_OK, 1},
      {u"Event:View;Category:Zoom;|Event:Print;Category:Print;Layers:pipes;", E_FAIL, 0},
      {u"Event", E_FAIL, 1},
      {u"", S_OK, 1}};
  for (const Case& c : cases) {
    SCOPED_TRACE(qvString::FromWide(c.text).ToUTF8());
    EXPECT_EQ(config->SetAttributeText(u"ConfigAS", c.text), c.result);
    EXPECT_EQ(config->GetUsageApplications().items.size(), c.count);
  }
  // Set again because the later rows have replaced the list. The second part spells its key as
  // event, which is read all the same.
  config->SetAttributeText(u"ConfigAS", cases[0].text);
  const auto applications = config->GetUsageApplications().items;
  EXPECT_EQ(applications[1].event, "Print");
  EXPECT_EQ(applications[1].categories.at(0).ToUTF8(), "Print");
  EXPECT_EQ(IdsOf(applications[1].layers), "pipes ");
}

}  // namespace
