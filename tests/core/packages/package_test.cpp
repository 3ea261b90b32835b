/*
 * Tests packages, zip archives whose parts are tied together by content types and relationships.
 * The helpers for text and part names come first; then a package is saved and checked with unzip
 * and xmllint, and an archive made by zip is read. At the end come archives that must be refused
 * and media that fail. Where parts are loaded, the order is content types, package relationships,
 * related parts. Errors arrive as a result or as a MetroException, whose text ErrorOf returns.
 */
#include <gtest/gtest.h>

#include <chrono>

#include "core/packages/metro_package.h"
#include "core/streams/stream.h"
#include "core/text/string.h"
#include "tests/support/files.h"

using namespace opc;

namespace {

std::string TextOf(const MetroData& data) {
  return {data.Bytes().begin(), data.Bytes().end()};
}

MetroData Data(std::string text) {
  return MetroData(MetroString(std::move(text)));
}

// What a MetroException says; empty when there is none.
template <class Action>
std::string ErrorOf(Action action) {
  // Other exceptions pass through and fail the test, so an empty result means that the action went
  // well.
  try {
    action();
  } catch (const MetroException& error) {
    return error.what();
  }
  return "";
}

// A package that `zip` makes of these files.
std::filesystem::path ZipFiles(const TemporaryFolder& folder,
                               const std::vector<std::pair<std::string, std::string>>& files) {
  std::string names;
  for (const auto& [name, content] : files) {
    // Names such as _rels/.rels need their folder before the file can be written.
    std::filesystem::create_directories((folder / name).parent_path());
    WriteFileBytes(folder / name, content);
    names += " " + ShellQuote(name);
  }
  // zip runs inside the folder so that it stores the names as given, without the folder's path.
  // -nw turns its wildcards off; otherwise [Content_Types].xml would be taken as a pattern.
  const CommandResult zip =
      RunCommand("cd " + ShellQuote(folder.Path()) + " && zip -q -nw a.zip" + names);
  EXPECT_EQ(zip.status, 0) << zip.output;
  return folder / "a.zip";
}

constexpr std::string_view kPackageTypes = "http://schemas.openxmlformats.org/package/2006";

}  // namespace

TEST(PackageText, IsEscapedForXml) {
  MetroString out;
  // Markup characters and the tab become decimal references. 0x01, 0x1F and U+FFFF are dropped,
  // because XML 1.0 forbids them even as references, while U+FEFF near the end is allowed and
  // stays.
  MetroWriteEscaped(out, "a<b> \"&'\t\x01\x1F\xC3\xA9\xEF\xBF\xBF\xEF\xBB\xBF.");
  EXPECT_EQ(out, "a&#60;b&#62; &#34;&#38;&#39;&#9;\xC3\xA9\xEF\xBB\xBF.");
  out.clear();
  // Both calls append to the same text. The bytes 0x91 and 0x92 are read as curly quotes, U+2018
  // and U+2019, and the surrogate pair D83D DE00 becomes one character of four bytes.
  MetroWriteEscaped(out, qvString::FromBytes("\x91&\x92"));
  MetroWriteEscaped(out, qvString::FromWide(u"\x4E2D\xD83D\xDE00"));
  EXPECT_EQ(out, "\xE2\x80\x98&#38;\xE2\x80\x99\xE4\xB8\xAD\xF0\x9F\x98\x80");
}

TEST(PackageText, IsTrimmedAndSplit) {
  using Pieces = std::vector<std::string_view>;
  EXPECT_EQ(Trim(" \r\n a b\t"), "a b");
  EXPECT_EQ(Trim("  "), "");
  EXPECT_EQ(Split("1,2,3", ','), (Pieces{"1", "2", "3"}));
  EXPECT_EQ(Split("1,2 3,4", ','), (Pieces{"1", "2", "3,4"}));
  // Two separators in a row give an empty piece, and an empty text gives one empty piece, not
  // none.
  EXPECT_EQ(Split("a  b", ' '), (Pieces{"a", "", "b"}));
  EXPECT_EQ(Split("", ','), (Pieces{""}));
}

TEST(PackURI, ResolvesReferences) {
  const PackURI page("/Documents/1/Pages/1.fpage");
  const struct {
    const char* reference;
    const char* resolved;
  } cases[] = {
      {"x.png", "/Documents/1/Pages/x.png"},
      {"./x.png", "/Documents/1/Pages/x.png"},
      {".x.png", "/Documents/1/Pages/.x.png"},
      {".", "/Documents/1/Pages/"},
      {"../Resources/f.odttf", "/Documents/1/Resources/f.odttf"},
      {".././../a.xml", "/Documents/a.xml"},
      {"../../../../../../a.xml", "/a.xml"},
      {"/Resources/f.odttf", "/Resources/f.odttf"},
  };
  // The last segment of page is dropped before the reference is applied. From /Documents/1/Pages/,
  // .././../a.xml goes up to /Documents/1/, stays there and goes up again to /Documents/. More
  // steps up than there are folders end at the root. A leading dot is a step only if dots make up
  // the whole segment, so .x.png is a name.
  for (const auto& [reference, resolved] : cases) {
    EXPECT_EQ(page.Resolve(PackURI(reference)).GetValue(), resolved);
  }
  EXPECT_EQ(ErrorOf([&] { page.Resolve(PackURI("..x")); }),
            "Inconsistency in AncestralPath :  input Path = ..x");
  // An empty string is refused, while a PackURI made without arguments is allowed, as the next
  // test shows.
  EXPECT_EQ(ErrorOf([] { PackURI(""); }), "part name cannot be a null String");
  EXPECT_EQ(ErrorOf([] { PackURI("a#b\nc"); }),
            "Part name must be an absolute URI, cannot be: a#b\nc");
}

TEST(PackURI, KnowsItsComponents) {
  // The query reaches from the first ? to the #, so it may contain / and ?; a ? behind the #
  // belongs to the fragment.
  const PackURI uri("http://host:80/a.b/c?q=/?#f?g");
  EXPECT_EQ(uri.GetScheme(), "http");
  EXPECT_EQ(uri.GetAuthority(), "host:80");
  EXPECT_EQ(uri.GetPath(), "/a.b/c");
  EXPECT_EQ(uri.GetQuery(), "q=/?");
  EXPECT_EQ(uri.GetFragment(), "f?g");
  EXPECT_EQ(uri.GetBaseURI().GetValue(), "http://host:80/a.b/");

  EXPECT_EQ(PackURI("/a.b/c").GetExtension(), "b/c");
  EXPECT_EQ(PackURI("c").GetBaseURI(), PackURI());
  // _rels/ goes in before the last segment and .rels behind it. For the root that segment is
  // empty, which leaves /_rels/.rels.
  EXPECT_EQ(PackURI("/").GetRelationshipsPartName().GetValue(), "/_rels/.rels");
  EXPECT_EQ(PackURI("/a/b.fdoc").GetRelationshipsPartName().GetValue(), "/a/_rels/b.fdoc.rels");
}

TEST(Package, IsReadByOthersAndByItself) {
  class Letter : public MetroPackage {
    // The base class calls this hook; the test itself doesn't, yet finds the relationship in the
    // saved package.
    void AddPackageRelationships() override {
      GetRelationships().Add(PartName("/a&b.fdseq"), RelationshipType::FixedRepresentation);
    }
  };
  const struct {
    const char* name;
    ContentType type;
  } parts[] = {
      {"/a&b.fdseq", ContentType::FixedDocumentSequence},
      {"/font.odttf", ContentType::ObfuscatedOpenType},
      {"/picture.jpg", ContentType::Jpeg},
      {"/dictionary.xml", ContentType::ResourceDictionary},  // ".xml" alone means something else
  };
  Letter package;
  for (const auto& [name, type] : parts) {
    auto part = std::make_shared<MetroPart>(RelationshipType::RequiredResource, type);
    part->SetName(PartName(name));
    part->SetData(Data(std::string("content of ") + name));
    package.AddPart(part);
  }
  package.AddPart(package.GetPart(PartName("/font.odttf")));  // twice is harmless

  TemporaryFolder folder;
  const auto file = folder / "a.xps";
  ZipWriter writer(file);
  // Nothing may stand under the final name before the package is complete.
  EXPECT_FALSE(std::filesystem::exists(file));
  EXPECT_TRUE(package.Save(writer));
  const std::string quoted = ShellQuote(file);
  // unzip reads the name as a pattern, so [[] stands for a plain bracket. In the pipes the status
  // is that of xmllint.
  for (const std::string& check :
       {"unzip -t " + quoted, "unzip -p " + quoted + " '[[]Content_Types].xml' | xmllint --noout -",
        "unzip -p " + quoted + " _rels/.rels | xmllint --noout -"}) {
    const CommandResult result = RunCommand(check);
    EXPECT_EQ(result.status, 0) << check << "\n" << result.output;
  }

  ZipReader reader(file);
  Letter copy;
  // GetContentType below answers from the types read here.
  copy.ReadContentTypes(reader);
  ASSERT_TRUE(copy.ReadPackageRelationships(reader));
  const auto start = copy.GetRelationships().GetByType(RelationshipType::FixedRepresentation);
  ASSERT_EQ(start.size(), 1u);
  EXPECT_EQ(start[0].target.GetValue(), "/a&b.fdseq");
  EXPECT_EQ(start[0].id, "Id1");
  for (const auto& [name, type] : parts) {
    EXPECT_EQ(copy.GetContentType(PartName(name)), type) << name;
    EXPECT_EQ(TextOf(reader.ReadPart(PartName(name))), std::string("content of ") + name);
  }
}

TEST(Package, ReadsWhatOthersWrote) {
  TemporaryFolder folder;
  const std::string types(kPackageTypes);
  // The content types come in two pieces, cut in the middle of the XML, so neither can be parsed
  // alone. The reader has to join them before parsing.
  const auto file = ZipFiles(
      folder,
      {{"[Content_Types].xml/[0].piece",
        "<Types><Default ContentType='image/png' Extension='png'/>"},
       {"[Content_Types].xml/[1].last.piece",
        "<Override ContentType='application/vnd.ms-opentype' PartName='/f.bin'/></Types>"},
       {"_rels/.rels",
        "<r:Relationships xmlns:r='" + types +
            "/relationships'>"
            "<r:Relationship Id='a' Type='" +
            types +
            "/relationships/metadata/thumbnail' Target='t.png'/>"
            "<r:Relationship Type='http://schemas.microsoft.com/package/2005/06/relationships/"
            "metadata/thumbnail' Target='/old.png' Id='b'/>"
            "<r:Relationship Target='p.png' Id='c'/><r:Relationship Target='./f.bin' Id='d'/>"
            "<r:Relationship Target='p.wdp' Id='e'/><r:Relationship Target='no.png' Id='f'/>"
            "<r:Relationship Target='t.png' Type='urn:other' Id='g'/>"
            "<r:Relationship Target='http://x/p.png' TargetMode='External' Id='h'/>"
            "</r:Relationships>"},
       {"t.png", "t"},
       {"old.png", "old"},
       {"p.png", "p"},
       {"f.bin", "f"},
       {"p.wdp", "w"}});

  qvFileStream stream;
  ASSERT_EQ(stream.OpenFile(file, StreamAccess::Read), 0);
  ZipReader reader(stream);
  MetroPackage package;
  package.ReadContentTypes(reader);
  ASSERT_TRUE(package.ReadPackageRelationships(reader));
  // The two are a, with the standard type, and b, with Microsoft's own; g points to t.png too but
  // has another type.
  EXPECT_EQ(package.GetRelationships().GetByType(RelationshipType::Thumbnail).size(), 2u);
  package.LoadRelatedParts(package.GetRelationships(), reader);

  std::string found;
  for (const auto& part : package.GetParts()) {
    found += part->GetName().GetValue() + "=" + TextOf(part->GetData()) + " ";
  }
  // Parts come in the order of the relationships, and t.png once although a and g name it. p.wdp
  // is left out for want of a content type, no.png because the archive lacks it, and h because it
  // is external.
  EXPECT_EQ(found, "/t.png=t /old.png=old /p.png=p /f.bin=f ");
  // Relationship d has no type, so the content type must be what makes this part a font.
  EXPECT_TRUE(std::dynamic_pointer_cast<XpsFont>(package.GetPart(PartName("/f.bin"))));
  // Lookup ignores case, accepts names without a leading slash and treats the pieces as one part.
  EXPECT_TRUE(reader.PartExists(PartName("[Content_Types].xml")));
  EXPECT_TRUE(reader.PartExists(PartName("./t.png")));
  EXPECT_TRUE(reader.PartExists(PartName("/T.png")));
}

TEST(Package, RefusesHostileOnes) {
  // The elements are never closed, so the depth has to be noticed before the end of the text is.
  std::string deep;
  for (int i = 0; i < 10'000; ++i)
    deep += "<a>";
  const struct {
    std::string name;
    std::string content;
    std::string_view error;
  } cases[] = {
      {"../evil.xml", "<a/>", "A name leads out of the package: ../evil.xml"},
      {"_rels/.rels", deep, "Relationships: Elements are nested too deeply"},
      {"_rels/.rels", "<!DOCTYPE a [<!ENTITY e 'e'>]><a>&e;</a>",
       "Relationships: A document type is not allowed"},
      {"_rels/.rels", std::string(100'000'000, ' '), "A part is too large: _rels/.rels"},
  };
  for (const auto& [name, content, expected] : cases) {
    TemporaryFolder folder;
    const auto file = folder / "a.zip";
    qvReplaceFile target(file);
    // qvZipOutput stores a name as given, even one that leads out of the folder.
    qvZipOutput output(
        [&](auto bytes) { return target.File().Append(bytes.data(), bytes.size()); });
    // Finish has to come before Commit, as a zip archive keeps its directory at the end.
    ASSERT_TRUE(output.Add(name, Data(content).Bytes()) && output.Finish());
    ASSERT_EQ(target.Commit(), 0);

    // The clock starts once the archive is built, so that just the reading counts. 100,000,000
    // blanks pack small, and the reader must give up on them within the second.
    const auto start = std::chrono::steady_clock::now();
    // Opening and reading are both inside, since either may be where the error is found.
    EXPECT_EQ(ErrorOf([&] {
                ZipReader reader(file);
                MetroPackage().ReadPackageRelationships(reader);
              }),
              expected);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));
  }
  // Only the first 15 characters are compared; the rest of the message is left open.
  EXPECT_EQ(ErrorOf([] { ZipReader reader("/dev/null"); }).substr(0, 15), "Not a package: ");
}

TEST(Package, TellsWhenItDidNotArrive) {
  const MetroData data = Data("content");
  // On Linux, writes to /dev/full fail as on a full disk.
  ZipWriter full("/dev/full");
  EXPECT_FALSE(full.WritePart(PartName("/a"), data));
  EXPECT_EQ(ErrorOf([&] { full.Close(); }), "the disk is full");
  EXPECT_EQ(ErrorOf([] { ZipWriter writer("/no/such/folder/a"); }), "no such folder");

  qvBasicStream stream;
  {
    ZipWriter abandoned(stream);
    EXPECT_TRUE(abandoned.WritePart(PartName("/a"), data));
    // A second part of the same name is refused.
    EXPECT_FALSE(abandoned.WritePart(PartName("/a"), data));
  }
  // The writer was destroyed without Close, so the stream must have stayed empty.
  EXPECT_EQ(stream.GetLength(), 0);

  qvBasicStream small(10, false);
  ZipWriter writer(small);
  // Even an empty archive needs an end record of 22 bytes, too much for this stream. Here Close
  // reports failure by its result; with the file above it throws.
  EXPECT_FALSE(writer.Close());
}
