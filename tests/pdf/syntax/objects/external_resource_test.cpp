/*
 * Tests data kept outside a drawing's own objects: how it is taken from streams, handed out as
 * streams, written to files and compared. Hundred supplies bytes that equal their own positions,
 * so a value read shows where it came from. The streams follow the rules of COM, with result codes
 * and separate counts.
 */
#include "pdf/syntax/objects/external_resource.h"

#include <gtest/gtest.h>

#include <numeric>

#include "platform/com.h"
#include "tests/support/files.h"

namespace {

Bytes Hundred() {
  Bytes bytes(100);
  std::iota(bytes.begin(), bytes.end(), std::uint8_t{0});
  return bytes;
}

TEST(ExternalResource, HandsOutStreamsThatOutliveIt) {
  qvRef<IStream> stream;
  {
    zwExternalDataResource resource(u"image1");
    resource.SetData(Hundred());
    // The resource is gone after this block, so the stream has to hold on to the data itself.
    stream = resource.OpenReadStream();
  }
  std::uint8_t buffer[10] = {};
  std::uint32_t got = 0;
  std::uint64_t position = 0;
  EXPECT_EQ(stream->Seek(-5, STREAM_SEEK_END, &position), S_OK);
  EXPECT_EQ(position, 95u);
  EXPECT_EQ(stream->Read(buffer, 10, &got), S_OK);
  // Fewer bytes than asked for still count as success; the failure comes with the next read, which
  // finds nothing.
  EXPECT_EQ(got, 5u);
  EXPECT_EQ(buffer[4], 99);
  EXPECT_EQ(stream->Read(buffer, 10, &got), E_FAIL);
  EXPECT_EQ(got, 0u);
  EXPECT_EQ(stream->Seek(101, STREAM_SEEK_SET, nullptr), E_FAIL);
  // The position is 100 here, so this would lead to -1.
  EXPECT_EQ(stream->Seek(-101, STREAM_SEEK_CUR, nullptr), E_FAIL);
  EXPECT_EQ(stream->Seek(0, 7, nullptr), STG_E_INVALIDFUNCTION);
  STATSTG statistics;
  EXPECT_EQ(stream->Stat(&statistics, 0), S_OK);
  EXPECT_EQ(statistics.cbSize, 100u);
}

TEST(ExternalResource, TakesWholeStreamsAndWritesFiles) {
  const auto source = qvRef<IStream>::Adopt(qvCreateMemoryStream(Hundred()));
  source->Seek(40, STREAM_SEEK_SET, nullptr);
  zwExternalDataResource resource;
  // Reads from the start although the source stands at 40, and puts it back there afterwards.
  ASSERT_TRUE(resource.SetFromStream(source.get()));
  EXPECT_EQ(resource.GetData().size(), 100u);
  std::uint64_t position = 0;
  source->Seek(0, STREAM_SEEK_CUR, &position);
  EXPECT_EQ(position, 40u);
  EXPECT_FALSE(zwExternalDataResource().SetFromStream(nullptr));

  const TemporaryFolder folder;
  EXPECT_EQ(resource.SaveToFile(folder / "data"), 0);
  EXPECT_EQ(ReadFileBytes(folder / "data"), Hundred());
  EXPECT_NE(resource.SaveToFile(folder / "missing/data"), 0);
}

TEST(ExternalResource, IsSharedByContentAndName) {
  zwExternalDataResource a(u"a");
  zwExternalDataResource b(u"b");
  zwExternalDataResource nameless;
  EXPECT_FALSE(a.IsSameName(b));
  // A missing name fits any other, so the data decides: both are empty here.
  EXPECT_TRUE(a.IsSameName(nameless));
  nameless.SetData(Hundred());
  EXPECT_FALSE(a.IsSameName(nameless));
  a.SetData(Hundred());
  EXPECT_TRUE(a.IsSameName(nameless));
  // The same name isn't enough for a resource of another class.
  EXPECT_FALSE(a.IsSameName(zwExternalResource(u"a")));
}

}  // namespace
