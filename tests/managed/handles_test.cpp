// Handles on objects and attributes, and their values.
#include <optional>

#include "tests/managed/host.h"

namespace {

TEST(Handles, FollowTheirObjectThroughDeletionAndUndo) {
  IqvDocument document = MakePages(2);
  const IqvPage page = document.GetPage(2);
  const IqvObject text = page.Objects().at(0);
  const IqvAttribute words = text.Attribute("Text");
  // Deletes first the text and then the page that holds it. The text's handle must notice both,
  // though the second time it wasn't deleted itself.
  for (const IqvObject& deleted : {text, IqvObject(page)}) {
    ASSERT_TRUE(deleted.Delete());
    EXPECT_FALSE(deleted.IsAlive() || text.IsAlive());
    // Changes through a dead handle are answered with false and a value is read as empty, but
    // asking for the name throws.
    EXPECT_FALSE(text.Delete() || words.SetValue("no"));
    EXPECT_TRUE(words.Value().IsEmpty());
    EXPECT_THAT([&] { text.Name(); }, Throws<IqvException>("Invalid object"));
    // The old handles work again after the undo, so a host needn't look its objects up anew.
    ASSERT_TRUE(document.Undo());
    EXPECT_EQ(words.Value(), "Page 2");
    EXPECT_EQ(text.GetPage(), page);
  }
}

TEST(Handles, OutliveTheirDocument) {
  // The four ways in which a document can lose its content: it is destroyed, cleared, opened on
  // another file or assigned to. The optional allows the first without leaving the scope.
  const std::function<void(std::optional<IqvDocument>&)> ends[] = {
      [](auto& document) { document.reset(); }, [](auto& document) { document->InitBlank(); },
      [](auto& document) { document->Open(TestFile("examples/letter.pdf")); },
      [](auto& document) { *document = IqvDocument(); }};
  for (const auto& end : ends) {
    std::optional<IqvDocument> document = OpenExample("form");
    const IqvPageFormat format = document->GetPage(1).GetPageFormat();
    const IqvBookmark bookmark = document->RootBookmark().InsertChild(0, "Top");
    // A page, an object from the file, a form field and an object made just now, since a handle of
    // each kind has to notice the end.
    const IqvObject handles[] = {document->GetPage(1), document->GetPage(1).Objects().at(0),
                                 document->ObjectByName("name"),
                                 document->GetPage(1).CreateObject(qvObjectTypeActionJavaScript)};
    end(document);
    // The handle still isn't empty, but its object is dead, and these are two different questions.
    // On failure the difference of the pointers tells which of the four it was.
    for (const IqvObject& handle : handles)
      EXPECT_TRUE(handle && !handle.IsAlive()) << &handle - handles;
    // Formats and bookmarks have no such answer here: using them after the end throws.
    EXPECT_THROW(format.Width(), IqvException);
    EXPECT_THROW(bookmark.Title(), IqvException);
  }
}

TEST(Handles, GoWithAMovedDocument) {
  IqvDocument first = MakePages(1);
  const IqvPage page = first.GetPage(1);
  IqvDocument second = std::move(first);
  // The handle was taken from the first document, yet it must lead to the new address and not to
  // the place the content was moved from.
  EXPECT_EQ(page.GetDocument(), &second);
  EXPECT_EQ(second.ObjectByName("document"), second);
  // The document moved from can still be called, but it is attached to nothing and says so.
  EXPECT_THAT([&] { first.PageCount(); }, Throws<IqvException>("Object not attached to anything"));
}

TEST(Handles, AreEmptyWhereNothingIsFound) {
  IqvDocument document = MakePages(2);
  const IqvObject line = document.GetPage(2).CreateObject(qvObjectTypeLine, "rule");
  EXPECT_EQ(document.GetPage(2).ObjectByName("rule"), line);
  // Names are found without regard to case. The number in the name counts from 1 and the index
  // from 0, so page 2 has the index 1.
  EXPECT_EQ(IqvPage(document.ObjectByName("PAGES[2]")).PageIndex(), 1);
  // A page looks among its own objects only: the line is on page 2, and neither the document nor
  // the page itself lies on page 1.
  for (const char* name : {"rule", "Document", "Pages[1]", ""})
    EXPECT_FALSE(document.GetPage(1).ObjectByName(name)) << name;
  // Turning a handle into a page gives an empty one if the object isn't a page, instead of
  // throwing.
  EXPECT_FALSE(IqvPage(line));
  EXPECT_FALSE(document.ObjectByXY(0, 9000, 9000) || document.ObjectByXY(-1, 0, 0));
  EXPECT_FALSE(line.AttributeByIndex(line.AttributeCount()) || line.AttributeByIndex(-1));
  // Looking for a missing attribute doesn't throw. The empty handle remembers what was sought, so
  // that its first use can name it.
  EXPECT_THAT(
      [&] { line.Attribute("Colour").SetValue(1); },
      Throws<IqvException>("Object not attached to anything: there is no attribute \"Colour\""));
  EXPECT_THAT([&] { document.ObjectByName("lime").Attribute("Left"); },
              Throws<IqvException>("Object not attached to anything: there is no object \"lime\""));
}

TEST(Objects, NamesStayUniqueAndCopiesIndependent) {
  IqvDocument document = MakePages(2);
  const IqvObject text = AddText(document.GetPage(1), "one two", {1000, 3000, 5000, 3400});
  ASSERT_TRUE(text.SetName("note"));
  const IqvObject copy = document.GetPage(2).CreateObjectCopy(text, "note");
  // The wanted name is taken in this document, so a number is added to it.
  EXPECT_EQ(copy.Name(), "note1");
  EXPECT_EQ(copy.Coordinates(), text.Coordinates());
  // The area ends at 1430, between the two words of a text that begins at 1000, so only the first
  // is returned.
  EXPECT_EQ(copy.DelimitedText(0, 0, 1430, 9000), "one");
  copy.Attribute("Text").SetValue("three");
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("Page 1 one two", "Page 2 three"));

  IqvDocument other = MakePages(1);
  // Names must be unique within one document only, so here the copy gets the name unchanged.
  EXPECT_EQ(other.GetPage(1).CreateObjectCopy(text, "note").Name(), "note");
  // The copy must have brought its text along, since the document it came from is gone before the
  // save.
  document = IqvDocument();
  EXPECT_THAT(SavedFile(other).Texts(), ElementsAre("Page 1 one two"));
}

TEST(Objects, TheSelectionIsChangedAsOne) {
  IqvDocument document = MakePages(1);
  const IqvObject added = AddText(document.GetPage(1), "more", {1000, 3000, 5000, 3400});
  // The upper edge at 2500 leaves out the text that the page already had.
  EXPECT_THAT(document.GetObjectsInRectangle(0, 2500, 9000, 9000), ElementsAre(added));
  document.SelectAllObjects(true);
  EXPECT_EQ(document.GetSelectedObjectCount(), 2);
  EXPECT_EQ(document.GetLastSelectedObject(), added);
  ASSERT_TRUE(document.SetAttributeForMultipleSelection("Text", "same"));
  EXPECT_EQ(document.GetPageText(1), "same\nsame\n");
  // Setting the text of both objects counts as one step, so one undo restores the two different
  // texts.
  ASSERT_TRUE(document.DoCommandTool(IqvCommandTool::qvCommandToolUndo));
  EXPECT_EQ(document.GetPageText(1), "Page 1\nmore\n");
  EXPECT_TRUE(document.ActivateObject(""));
  EXPECT_FALSE(document.ActivateObject(added.Name()) || added.Activate());
}

TEST(Attributes, TakeWhatFitsAndSaySo) {
  IqvDocument document = MakePages(1);
  const IqvObject frame = document.GetPage(1).CreateObject(qvObjectTypeFrame);
  struct Case {
    const char* name;
    IqvValue given;
    std::optional<IqvValue> read;  // nothing: refused
  };
  // Shows how values are converted. Left cuts 100.7 down to 100, while LeftF keeps its fraction.
  // An enumerator is read back as its number. The colour text puts blue first, so "0000FF" is full
  // red.
  const Case cases[] = {
      {"left", 100.7, 100},
      {"LeftF", "12.5", 12.5},
      {"Left", "wide", {}},
      {"Locked", true, true},
      {"HorzAlign", IqvHorzAlign::qvHorzAlignRight, 3},
      {"HorzAlign", "Sideways", {}},
      {"HatchStyle", 99, {}},
      {"LineCap", -7, {}},
      {"StrokeColor", "0000FF", IqvColor(255, 0, 0)},
      {"HyperLink", "Zürich 😀", "Zürich 😀"},
      {"Styles", IqvValue::Integers{3, 1}, IqvValue::Integers{3, 1}},
      {"Styles", frame, {}},
      {"ObjectType", 1, {}},
  };
  for (const Case& test : cases) {
    const IqvAttribute attribute = frame.Attribute(test.name);
    const IqvValue before = attribute.Value();
    EXPECT_EQ(attribute.SetValue(test.given), test.read.has_value()) << test.name;
    // A refused value must leave the attribute as it was, so the value read before stands in where
    // no result is given.
    EXPECT_EQ(attribute.Value(), test.read.value_or(before)) << test.name;
  }
}

TEST(Attributes, WrittenBackChangeNothing) {
  IqvDocument document = OpenExample("form");
  const IqvPage page = document.GetPage(1);
  for (const IqvObjectType type :
       {qvObjectTypeText, qvObjectTypeFrame, qvObjectTypeLine, qvObjectTypePolygon,
        qvObjectTypeBarcode, qvObjectTypeTable, qvObjectTypeStickyNote, qvObjectTypeHighlight}) {
    const IqvObject object = page.CreateObject(type);
    object.SetCoordinates({1000, 3000, 4000, 5000});
    // Not each of these types has a text. Where it is missing the handle is empty and the object
    // is left as it is.
    if (const IqvAttribute text = object.Attribute("Text")) text.SetValue("Some text");
  }
  // Creating the objects has marked the document as changed. The mark must go first, or the loop
  // below would stop before its first attribute.
  document.SetModified(false);
  const int levels = document.UndoLevels();
  std::vector<IqvObject> objects = page.Objects();
  for (const IqvObject& field : document.Attribute("FormFields").Value().ToObjects())
    objects.push_back(field);
  for (const IqvObject& object : objects) {
    // Stops at the first change, since the mark stays set and would blame each later attribute as
    // well.
    for (int i = 0; i < object.AttributeCount() && !document.Modified(); ++i) {
      const IqvAttribute attribute = object.AttributeByIndex(i);
      attribute.SetValue(attribute.Value());
      EXPECT_FALSE(document.Modified() || document.UndoLevels() != levels)
          << object.Name() << " " << attribute.Name();
    }
  }
}

TEST(Attributes, ThatRefuseAValueLeaveNoTrace) {
  IqvDocument document = MakePages(1);
  const IqvObject picture = document.GetPage(1).CreateObject(IqvObjectType::qvObjectTypePicture);
  // This change and its undo leave one step that can be redone, which the loop below watches.
  picture.Attribute("Locked").SetValue(true);
  document.Undo();
  const int levels = document.UndoLevels();
  // The signature of a PNG file with no image behind it, so it is recognised but can't be read.
  const std::string cut = "\x89PNG\r\n\x1A\n";
  const std::pair<const char*, IqvValue> refused[] = {
      {"Compression", 9},
      {"Compression", 20},
      {"GrayScale", true},
      {"DownsampleResolution", 72},
      {"ImageFileData", IqvValue::Bytes(cut.begin(), cut.end())}};
  for (const auto& [name, value] : refused) {
    const IqvValue before = picture.Attribute(name).Value();
    EXPECT_FALSE(picture.Attribute(name).SetValue(value)) << name;
    EXPECT_EQ(picture.Attribute(name).Value(), before) << name;
    EXPECT_EQ(document.UndoLevels(), levels) << name;
    // A real change would throw away the steps to redo. The one from above is still there, so the
    // refused value wasn't recorded at all.
    EXPECT_EQ(document.RedoLevels(), 1) << name;
  }
}

TEST(Attributes, HoldObjectsOfTheirOwnDocument) {
  IqvDocument document = MakePages(2);
  EXPECT_THAT(document.Attribute("Pages").Value().ToObjects(),
              ElementsAre(document.GetPage(1), document.GetPage(2)));
  // A value of the wrong kind throws here, while an object of another document is refused with
  // false below.
  EXPECT_THROW(document.Attribute("Attachments").SetValue(1), ArgumentException);
  const auto make_script = [](IqvDocument& owner) {
    return owner.CreateObjectEx(qvObjectTypeActionJavaScript, "", 0, IqvDocument::on_no_page);
  };
  const IqvAttribute will_save = document.Attribute("WillSave");
  IqvDocument other;
  EXPECT_FALSE(will_save.SetValue(make_script(other)));
  const IqvObject script = make_script(document);
  EXPECT_TRUE(will_save.SetValue(script));
  EXPECT_EQ(will_save.Value().ToObject(), script);
  // An empty value takes the script away again.
  EXPECT_TRUE(will_save.SetValue({}));
  EXPECT_TRUE(will_save.Value().IsEmpty());
}

TEST(Attributes, HostsAddAndDescribeTheirOwn) {
  IqvDocument document = MakePages(1);
  const IqvObject line = document.GetPage(1).CreateObject(qvObjectTypeLine);
  // An attribute can't be added as an object. It has to be added with another type and changed
  // afterwards, as the next test does.
  EXPECT_FALSE(line.AddAttribute("Friend", IqvAttributeType::Object));
  ASSERT_TRUE(line.AddAttribute("Count", IqvAttributeType::Int32));
  ASSERT_TRUE(line.AddAttribute("Note", IqvAttributeType::Int32));
  // Differs from the name above in case only, and so counts as taken.
  EXPECT_FALSE(line.AddAttribute("count", IqvAttributeType::Int32));
  IqvAttribute note = line.AttributeByIndex(line.AttributeCount() - 1);
  EXPECT_EQ(note.Id(), 4097);
  EXPECT_EQ(note.Index(), line.AttributeCount() - 1);
  EXPECT_EQ(line.AttributeByIndex(3).Index(), 3);
  EXPECT_FALSE(note.SetId(4096) || note.SetName("Count"));
  EXPECT_TRUE(note.SetId(5000) && note.SetName("Remark") && note.SetType(IqvAttributeType::String));
  EXPECT_TRUE(note.SetValue("thin"));

  // The copy takes the host's attributes along, with the name, type and value they have by now.
  const IqvAttribute copied = document.GetPage(1).CreateObjectCopy(line).Attribute("remark");
  EXPECT_EQ(copied.Type(), IqvAttributeType::String);
  EXPECT_EQ(copied.Value(), "thin");
  // The attributes that the library brings itself keep their name and type.
  EXPECT_FALSE(line.Attribute("Left").SetName("Links") ||
               line.Attribute("Left").SetType(IqvAttributeType::String));
}

TEST(Attributes, OfAHostTakeAnyTypeAndAreSavedWithIt) {
  IqvDocument document = MakePages(1);
  const IqvObject line = document.GetPage(1).CreateObject(qvObjectTypeLine, "line"),
                  box = document.GetPage(1).CreateObject(qvObjectTypeFrame, "box");
  const std::pair<IqvAttributeType, IqvValue> cases[] = {
      {IqvAttributeType::Object, box},
      {IqvAttributeType::ObjArray, IqvValue::Objects{box}},
      {IqvAttributeType::Array, std::vector<int>{1, 2}},
      {IqvAttributeType::Points, std::vector<int>{3, 4}},
      {IqvAttributeType::Data, std::vector<std::uint8_t>{5, 6}},
      {IqvAttributeType::Field, "name"},
      {IqvAttributeType::FString, "rich"},
      {IqvAttributeType::QVString, "text"},
      {IqvAttributeType::EnumSingle, 1.5f}};
  for (const auto& [type, value] : cases) {
    const std::string name = "Own" + std::to_string(static_cast<int>(type));
    // Each starts as a string and gets its real type afterwards, as some types can't be given when
    // adding.
    ASSERT_TRUE(line.AddAttribute(name, IqvAttributeType::String));
    const IqvAttribute own = line.Attribute(name);
    EXPECT_TRUE(own.SetType(type) && own.SetValue(value)) << name;
    EXPECT_EQ(own.Type(), type);
  }
  // Two that lead to each other.
  ASSERT_TRUE(box.AddAttribute("Friend", IqvAttributeType::String));
  // The line leads to the box through its own attributes and the box back to the line. Copying
  // must not follow this circle without end.
  EXPECT_TRUE(box.Attribute("Friend").SetType(IqvAttributeType::Object));
  EXPECT_TRUE(box.Attribute("Friend").SetValue(line));

  const IqvObject copy = document.GetPage(1).CreateObjectCopy(line);
  for (const auto& [type, value] : cases) {
    const IqvValue copied = copy.Attribute("Own" + std::to_string(static_cast<int>(type))).Value();
    // The copied reference equals the given one, so the copy points to the same box and not to a
    // second one.
    EXPECT_EQ(copied, value) << static_cast<int>(type);
  }
}

TEST(Values, NumbersAndTextsBecomeEachOther) {
  // Must be written with the precision of a float: widened to double, the same number would be
  // 0.100000001 and some more digits.
  EXPECT_EQ(IqvValue(0.1f).ToString(), "0.1");
  EXPECT_EQ(IqvValue("12.75 pt").ToInt(), 12);
  // Too large for an int, so it stops at the highest one instead of overflowing.
  EXPECT_EQ(IqvValue(1e30).ToInt(), 2147483647);
  EXPECT_TRUE(IqvValue(IqvValue(true).ToString()).ToBool());
  // The two conversions differ: 39 / 20 = 1.95 is cut to 1, while 2160 / 1440 = 1.5 is rounded to
  // 2. The third counts in tenths of a millimetre, so 254 are one inch, or 1440 twips.
  EXPECT_EQ(IqvObject::Twip2Pt(39), 1);
  EXPECT_EQ(IqvObject::Twip2Inch(2160), 2);
  EXPECT_EQ(IqvObject::Mm102Twip(254), 1440);
}

TEST(PageFormats, ChangeTheirPage) {
  IqvDocument document = MakePages(2);
  const IqvPageFormat format = document.GetPage(2).GetPageFormat();
  format.SetWidth(4000);
  format.SetLength(6000);
  // 4000 by 6000 twips are 200 by 300 points, and landscape swaps them into the 300 by 200 found
  // in the saved file.
  format.SetLandscape(true);
  EXPECT_TRUE(format.Landscape());
  EXPECT_THROW(format.SetWidth(0), ArgumentException);
  format.SetCopies(3);
  // Set through the format of page 2, but it holds for the document as a whole.
  EXPECT_EQ(document.GetPageFormat().Copies(), 3);
  EXPECT_THAT(SavedFile(document).Ask("pdfinfo -f 2 -l 2 {}"), HasSubstr("300 x 200 pts"));
}

TEST(Handles, ExceptionsHaveTheTextsOfTheLibrary) {
  // The placeholder stays in the text, as only a number was given. A number without a text gives
  // an empty one and doesn't fail.
  EXPECT_EQ(IqvException(5041).Message(), "Object %1 unknown");
  EXPECT_EQ(IqvException(5042).Message(), "");
}

}  // namespace
