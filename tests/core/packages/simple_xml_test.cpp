/*
 * Loads an XML tree from text, looks things up by key, changes them and compares the saved text to
 * the letter, so indentation and numeric escapes are part of what must hold. The docx settings are
 * then checked as a layer over such a tree. Their test drives one object through several loads, so
 * the order of its steps matters.
 */
#include "core/packages/simple_xml.h"

#include <gtest/gtest.h>

#include "core/settings/docx_settings.h"
#include "tests/support/bytes.h"

TEST(SimpleXml, GivesBackWhatItSaved) {
  const std::string_view text =
      "<a x=\"1\">\n"
      " <b/>\n"
      " <c n=\"12abc\" flag=\"true\">\n"
      "80\n"
      "<d y=\"&#60;&#38;&#10;\"/>\n"
      "  <d/>\n"
      " </c>\n"
      "</a>\n";
  const auto document = qvSimpleXmlElement::Load(View(text));
  ASSERT_TRUE(document);
  EXPECT_EQ(document->Save(), text);
  EXPECT_EQ(*document->GetText("c"), "80");
  // Empty steps between slashes are skipped, so this is attribute y of c/d. Of the two d elements
  // the first answers.
  EXPECT_EQ(*document->GetText("/c//d/:y"), "<&\n");
  // Leading digits are enough for a number: 12abc gives 12, while the text true gives 0.
  EXPECT_EQ(document->GetInt("c:n"), 12);
  EXPECT_EQ(document->GetInt("c:flag"), 0);
  EXPECT_EQ(document->GetBool("c:flag"), true);
  EXPECT_EQ(document->GetBool("c:n"), false);
  // Keys start below the root, so a does not find the root itself, and c/b fails because b stands
  // beside c.
  for (const char* missing : {"", ":x", "a", "c:other", "c/b"}) {
    EXPECT_EQ(document->GetText(missing), nullptr) << missing;
  }
  EXPECT_FALSE(qvSimpleXmlElement::Load(View("<a><b></a>")));

  auto changed = *document;
  // The search goes below the direct children and returns a pointer into the tree itself, here to
  // the first d inside c.
  EXPECT_EQ(changed.FindElement("d"), &changed.children[1].children[0]);
  EXPECT_EQ(changed.FindElement("a"), nullptr);
  EXPECT_FALSE(changed.AddText("c:n", "1"));
  EXPECT_TRUE(changed.AddText("c:m", "1") && changed.GetInt("c:m") == 1);
}

TEST(SimpleXml, CreatesWhatAKeyNames) {
  qvSimpleXmlElement root;
  root.name = "root";
  // Without leave to create, a missing path changes nothing, not even its first step.
  EXPECT_FALSE(root.SetText("a/b:c", "1", false));
  EXPECT_EQ(root.Save(), "<root/>\n");
  EXPECT_TRUE(root.SetText("a/b:c", "1", true));
  EXPECT_TRUE(root.SetText("a/b:c", "2", false));
  EXPECT_EQ(root.Save(), "<root>\n <a>\n  <b c=\"2\"/>\n </a>\n</root>\n");
}

TEST(DocxSettings, TakeTheirDefaultsWhereAFileIsSilent) {
  zwDocxSettings settings;
  const std::string standard = settings.Save();
  EXPECT_EQ(settings.Options().Zoom, 80);
  EXPECT_TRUE(settings.Options().GenerateHyperlinks);
  EXPECT_EQ(settings.Document().GetInt("ExportToTIFF:Resolution"), 300);

  ASSERT_TRUE(
      settings.Load(View("<other><mine/><Standard PageWidth='11906' Landscape='true' "
                         "Encryption='300' OutputFileName='a&amp;b'/></other>")));
  EXPECT_EQ(settings.Options().PageWidth, 11906);
  EXPECT_EQ(settings.Options().PageHeight, 15840);
  EXPECT_TRUE(settings.Options().Landscape);
  // 300 does not survive as it is: 300 - 256 = 44.
  EXPECT_EQ(settings.Options().Encryption, 44);
  const std::string saved = settings.Save();
  EXPECT_TRUE(saved.starts_with("<zwDocxSettings>\n <mine/>\n <Standard PageWidth=\"11906\""))
      << saved;

  EXPECT_FALSE(settings.Load(View("<a><Standard PageWidth='1'/>")));
  // A failed load must leave the earlier settings whole.
  EXPECT_EQ(settings.Save(), saved);
  EXPECT_TRUE(settings.SetText("Special:GenerateTables", "t"));
  EXPECT_TRUE(settings.Options().GenerateTables);
  EXPECT_FALSE(settings.SetText("Special:Other", "t"));

  // A successful load starts again from the defaults, so the width and the foreign element of the
  // earlier load are gone.
  ASSERT_TRUE(settings.Load(View("<a/>")));
  EXPECT_EQ(settings.Save(), standard);
}
