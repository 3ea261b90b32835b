/*
 * Drives the attachments of a report document through its attributes alone, from embedding a file
 * to saving it again. Each test puts small files into a temporary folder, embeds one in the PDF
 * below the report document, and then fetches attachment objects from the "Attachments" list.
 * Assigning a path to ReadFromFile, SaveToFile or SaveToFolder makes the attachment read or write
 * at once, and the HRESULT tells how that went. Changes are checked on an object fetched
 * afterwards.
 */
#include "report/document/files/attachment.h"

#include <gmock/gmock.h>

#include "pdf/document/metadata/file_specification.h"
#include "platform/text.h"
#include "tests/report/test_document.h"
#include "tests/support/files.h"

namespace {

// The list is read anew on each call, so the result shows what the document holds now. An index
// past the end gives null, which the tests use to prove that nothing is attached or that no second
// attachment has come up.
qvRef<qvObject> GetAttachment(qvReportDoc& document, std::size_t index) {
  AttributeValue list;
  EXPECT_EQ(document.GetAttribute(u"Attachments", list), S_OK);
  const auto all = list.Take<AttributeValue::Objects>();
  return index < all.size() ? all[index] : nullptr;
}

HRESULT SetPath(qvObject& object, const char16_t* name, const std::filesystem::path& path) {
  return object.SetAttribute(name, AttributeValue(qvString::FromUTF8(path.string())));
}

TEST(Attachment, IsReadSavedAndReplacedThroughItsAttributes) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "plan.txt", "first");
  WriteFileBytes(folder / "new.csv", "second one");
  const auto document = MakeTestDocument();
  EXPECT_FALSE(GetAttachment(*document, 0));
  ASSERT_TRUE(document->Pdf().AddEmbeddedFile(qvString::FromWide(u"a plan"), folder / "plan.txt",
                                              qvString::FromWide(u"of the house")));

  const auto plan = GetAttachment(*document, 0);
  ASSERT_TRUE(plan);
  EXPECT_EQ(AttributeText(*plan, u"Name"), "a plan");
  EXPECT_EQ(AttributeText(*plan, u"FileName"), "plan.txt");
  EXPECT_EQ(AttributeText(*plan, u"Description"), "of the house");
  EXPECT_EQ(AttributeText(*plan, u"Type"), "text/plain");
  // "first" has five bytes; the size follows from the data and can't be assigned.
  EXPECT_EQ(AttributeText(*plan, u"FileSize"), "5");
  EXPECT_EQ(plan->SetAttribute(u"FileSize", 7), E_ACCESSDENIED);

  // A file that isn't there changes nothing.
  EXPECT_EQ(SetPath(*plan, u"ReadFromFile", folder / "none"), E_FAIL);
  EXPECT_EQ(AttributeText(*GetAttachment(*document, 0), u"FileSize"), "5");

  // These three are set before the data is replaced and have to outlive it: the attachment stays
  // "Möbel.csv" although new.csv is read. Only the size follows the new data, 10 bytes for "second
  // one".
  plan->SetAttributeText(u"FileName", u"Möbel.csv");
  plan->SetAttributeText(u"Type", u"text/csv");
  plan->SetAttributeText(u"Relationship", u"Data");
  EXPECT_EQ(SetPath(*plan, u"ReadFromFile", folder / "new.csv"), S_OK);
  const auto again = GetAttachment(*document, 0);
  EXPECT_EQ(AttributeText(*again, u"FileName"), "Möbel.csv");
  EXPECT_EQ(AttributeText(*again, u"Type"), "text/csv");
  EXPECT_EQ(AttributeText(*again, u"Relationship"), "Data");
  EXPECT_EQ(AttributeText(*again, u"FileSize"), "10");
  EXPECT_FALSE(GetAttachment(*document, 1));

  // What is said later counts as well.
  const std::pair<const char16_t*, const char16_t*> words[] = {{u"FileName", u"last.xml"},
                                                               {u"Description", u"said later"},
                                                               {u"Type", u"text/xml"},
                                                               {u"Relationship", u"Source"}};
  for (const auto& [name, value] : words) {
    // Written through one object and read through a newly fetched one, so a value kept only in the
    // first would be noticed.
    again->SetAttributeText(name, value);
    EXPECT_EQ(AttributeText(*GetAttachment(*document, 0), name), WideToUTF8(value));
  }

  // A folder takes the attachment under its own name, "a plan", not under its FileName, which is
  // "last.xml" by now.
  EXPECT_EQ(SetPath(*again, u"SaveToFolder", folder.Path()), S_OK);
  EXPECT_EQ(ReadFileBytes(folder / "a plan").size(), 10);
  EXPECT_EQ(SetPath(*again, u"SaveToFile", folder / "own name"), S_OK);
  EXPECT_EQ(ReadFileBytes(folder / "own name").size(), 10);
  EXPECT_EQ(SetPath(*again, u"SaveToFile", folder / "no folder" / "file"), E_FAIL);
  // An empty path succeeds without writing anything, not even under the attachment's name in the
  // current folder.
  EXPECT_EQ(SetPath(*again, u"SaveToFile", {}), S_OK);
  EXPECT_FALSE(std::filesystem::exists("a plan"));  // in the current folder
}

// The name of an attachment comes out of the file.
TEST(Attachment, IsNeverSavedOutsideOfTheFolder) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "source", "text");
  std::filesystem::create_directory(folder / "inner");
  const auto document = MakeTestDocument();
  document->Pdf().AddEmbeddedFile(qvString::FromWide(u"../up"), folder / "source");
  // Of the name "../up" only the last part may be used, so the file lands in inner/up and not one
  // folder higher.
  EXPECT_EQ(SetPath(*GetAttachment(*document, 0), u"SaveToFolder", folder / "inner"), S_OK);
  EXPECT_TRUE(std::filesystem::exists(folder / "inner" / "up"));
  EXPECT_FALSE(std::filesystem::exists(folder / "up"));
}

}  // namespace
