// The document, its fields and the host, as scripts see and change them.
#include "tests/managed/scripts/scripted_form.h"
#include "tests/managed/view/shown_document.h"

namespace {

const std::string invalid_set = "InvalidSet: Set not possible, invalid or unknown";
const std::string general_error = "GeneralError: Operation failed";
const std::string missing_argument = "MissingArgError: Missing required argument";

FormFile MakeShowcase() {
  const auto states = [](const std::string& on) {
    return " /AS /Off /AP << /N << /" + on + " 1003 0 R /Off 1003 0 R >> >>";
  };
  const std::string radio = "/Subtype /Widget /Parent 1000 0 R /Rect [400 700 420 720]";
  return {
      .fields = {{"text", {}, "/FT /Tx /V (007) /DV (usual)"},
                 {"list", {}, "/FT /Ch /Ff 2097152 /Opt [(a) (b) (c)]"},
                 {"box", {}, "/FT /Btn" + states("Yes")},
                 {"push", {}, "/FT /Btn /Ff 65536"},
                 {"first", {{"C", "event.value = 1"}}},
                 {"second", {{"C", "event.value = 2"}}, "/FT /Tx", 1}},
      .script =
          "var text = getField(' text '), list = getField('list'), box = getField('box'),"
          "    push = getField('push'), radio = getField('radio');",
      .pages = {"", "/AA << /O " + ScriptAction("console.println(event.name)") + " >>", ""},
      .catalog_keys =
          "/URI << /Base (http://base/) >> /Dests << /end [5 0 R /FitH 100] >> /Names "
          "<< /EmbeddedFiles << /Names [(a) 1005 0 R] >> >>",
      .objects = {"/T (radio) /FT /Btn /Ff 32768 /Kids [1001 0 R 1002 0 R]", radio + states("S"),
                  radio + states("L"),
                  "<< /Subtype /Form /BBox [0 0 9 9] /Length 1 >>\nstream\n \nendstream",
                  "/Subtype /Text /Rect [0 0 9 9] /NM (n) /T (Ada) /Contents (Hi) /Name /Key /Open "
                  "true /BS << /S /D >> /M (D:20200115120000Z)",
                  "/Type /Filespec /F (a\\(b\\).txt) /EF << /F 1006 0 R >>",
                  "<< /Subtype /text#2Fplain /Length 3 >>\nstream\nabc\nendstream"},
      .more_fields = "1000 0 R",
      .more_annotations = "1001 0 R 1002 0 R 1004 0 R"};
}

std::string ReadKeys(IqvDocument& document) {
  std::string json = SavedFile(document).Ask("qpdf --json --json-key=qpdf {}");
  std::erase_if(json, [](char character) {
    return std::string_view(" \n\"").find(character) != std::string_view::npos;
  });
  return json;
}

TEST(ScriptFields, KeepWhatTheyAreGiven) {
  ScriptedForm form({.fields = {{"from", {}, "/FT /Tx /V (61109010140000071219812874)"},
                                {"to"},
                                {"slanted", {}, "/FT /Tx /DA (/Helvetica-Oblique 12 Tf 0 g)"},
                                {"fitting", {}, "/FT /Tx /DA (/Helv 0 Tf 0 g)"},
                                {"list", {}, "/FT /Ch /Ff 2097152 /Opt [(a) (b) (c)]"}}});
  form.Expect({
      {"var list = getField('list'); list.value = ['a', 'c']; list.value = list.value; list.value",
       "a,c"},
      {"getField('to').value = getField('from').value", "61109010140000071219812874"},
      {"getField('to').value = '1234567890123456'; typeof getField('to').value", "number"},
  });
  form.Run(
      "getField('slanted').textFont = font.Cour; getField('slanted').textSize = 0;"
      "getField('fitting').textFont = font.HelvB;");
  const std::string keys = ReadKeys(form.document);
  EXPECT_THAT(keys, HasSubstr("/Courier0Tf"));
  EXPECT_THAT(keys, HasSubstr("/Helvetica-Bold0Tf"));
}

TEST(ScriptFields, SpeakForThoseBelowThem) {
  const std::string widget = "/Type /Annot /Subtype /Widget /F 4 /Parent 1000 0 R /FT /Tx ";
  ScriptedForm form({.fields = {{"other", {}, "/FT /Tx /V (other)"}},
                     .objects = {"/T (group) /Kids [1001 0 R 1002 0 R]",
                                 widget + "/T (a) /V (first) /Rect [20 600 120 620]",
                                 widget + "/T (b) /V (second) /Rect [20 560 120 580]"},
                     .more_fields = "1000 0 R",
                     .more_annotations = "1001 0 R 1002 0 R"});
  form.Expect({{"var group = getField('group'); group.textColor = color.red;"
                "[getField('group.b').textColor, group.textColor]",
                "RGB,1,0,0,RGB,1,0,0"},
               {"getField('group.b').textColor = color.blue; group.textColor = color.red;"
                "getField('group.b').textColor",
                "RGB,1,0,0"},
               {"group.display = display.hidden; [group.hidden, getField('group.b').hidden]",
                "true,true"}});
  EXPECT_EQ(form.Shown(), "other");
  EXPECT_TRUE(form.document.ObjectByName("group").Attribute("Hidden").SetValue(0));
  EXPECT_TRUE(form.document.ObjectByName("group").Attribute("Visible").SetValue(1));
  EXPECT_EQ(form.Shown(), "other\nfirst\nsecond");
  EXPECT_TRUE(form.document.Undo());
}

TEST(ScriptFields, HaveProperties) {
  ScriptedForm form(MakeShowcase());
  form.Expect({
      {"[text.name, text.type, text.value + 1, text.valueAsString, text.defaultValue, text.page,"
       " text.required, text.doc == this, text == getField('text'), radio.page.length]",
       "text,text,8,007,usual,0,false,true,true,2"},
      {"getField('first').value === '' && getField('none') === null", "true"},
      {"var n = 0; for (var name in text) ++n; n", "72"},
      {"['value' in text, 'calcOrderIndex' in text, 'buttonAlignX' in text]", "true,false,false"},
      {"text.name = 'x'; text.style = 'x'; text.mine = 5; [text.name, typeof text.style, "
       "text.mine]",
       "text,undefined,5"},
      {"with (text) { alignment = 'right'; borderStyle = 'd'; lineWidth = 3; charLimit = 9;"
       " comb = 'true'; doNotScroll = true; readonly = 1; rotation = 90; defaultValue = 'new';"
       " rect = [10, 500, 110, 480]; textFont = font.Cour; textSize = 10.5;"
       " [alignment, borderStyle, lineWidth, charLimit, comb, doNotScroll, readonly, rotation,"
       "  defaultValue, rect, textFont, textSize]; }",
       "right,dashed,3,9,true,true,true,90,new,10,500,110,480,Courier,10.5"},
      {"with (text) { var before = bgColor; fillColor = color.cyan; strokeColor = color.dkGray;"
       " textColor = ['RGB', 'x', 1, 0, 7]; [before, bgColor, borderColor, textColor].join(' '); }",
       "T CMYK,1,0,0,0 G,0.25 RGB,0,1,0"},
      {"with (getField('first')) { multiline = true; password = true; [multiline, password]; }",
       "true,true"},
      {"push.print = false; [push.display == display.noPrint, push.hidden]", "true,false"},
      {"push.display = 'noView'; [push.display, push.print, push.hidden]", "3,true,true"},
      {"push.display = display.hidden; [push.display, push.print]", "1,false"},
      {"radio.hidden = true; radio.hidden = false; radio.radiosInUnison = true;"
       "radio.exportValues = ['small', 'large'];"
       "[radio.hidden, radio.radiosInUnison, radio.exportValues]",
       "false,true,small,large"},
      {"list.currentValueIndices.name", "TypeError"},
      {"list.currentValueIndices = [2, 0]; [list.value.length, list.value, "
       "list.currentValueIndices]",
       "2,a,c,0,2"},
      {"with (list) { multipleSelection = false; editable = true; commitOnSelChange = true;"
       " currentValueIndices = [1, 2]; [value, editable, commitOnSelChange, multipleSelection]; }",
       "b,true,true,false"},
      {"getField('second').calcOrderIndex = 0; getField('first').calcOrderIndex", "1"},

      {"text.comb = 1", invalid_set},
      {"text.alignment = 'Left'", invalid_set},
      {"text.display = 4", invalid_set},
      {"text.fillColor = ['CMYK', 0, 0, 0]", invalid_set},
      {"text.rect = [1, 2, 3]", invalid_set},
      {"text.textSize = 'large'", invalid_set},
      {"list.currentValueIndices = [3]", invalid_set},
      {"list.multiline = true", invalid_set},
      {"text.rotation = 45", "RangeError: Invalid argument value"},
      {"box.charLimit", "InvalidGet: Get not possible, invalid or unknown"},
      {"box.radiosInUnison", general_error},
  });
  EXPECT_THAT(ReadKeys(form.document),
              AllOf(HasSubstr("/Q:2"), HasSubstr("/MaxLen:9"), HasSubstr("/BG:[1,0,0,0]"),
                    HasSubstr("/R:90"), HasSubstr("/DV:u:new"), HasSubstr("/Rect:[10,480,110,500]"),
                    HasSubstr("/Courier10.5Tf"), HasSubstr("/F:2,"), HasSubstr("/large:")));
}

TEST(ScriptFields, HaveMethods) {
  ScriptedForm form(MakeShowcase());
  form.Expect({
      {"list.clearItems(); list.numItems", "0"},
      {"with (list) { setItems([['Fig', 'f'], 'Pear', 'Plum']); insertItemAt('Äpfel');"
       " insertItemAt('Last', 'l', -1); value = 'Pear'; deleteItemAt(); deleteItemAt(-1);"
       " deleteItemAt(2); value = 'Fig'; [numItems, getItemAt(0, false), getItemAt(2, false), "
       "getItemAt(9)]; }",
       "3,Äpfel,Last,"},
      {"box.checkThisBox(0); radio.checkThisBox(1, true);"
       "[box.value, radio.value, radio.isBoxChecked(0), radio.isBoxChecked(1)]",
       "Yes,L,false,true"},
      {"box.checkThisBox(0, false); [box.value, radio.checkThisBox(1, false).message]",
       "Off,A radio button cannot be unchecked using this method"},
      {"box.defaultIsChecked(0); radio.defaultIsChecked(0); radio.defaultIsChecked(1, false);"
       "[box.isDefaultChecked(0), radio.isDefaultChecked(0), radio.isDefaultChecked(1)]",
       "true,true,false"},
      {"push.buttonSetCaption('Go'); push.buttonSetCaption('Gone', 1);"
       "[push.buttonGetCaption(), push.buttonGetCaption(1), push.buttonGetCaption(2)]",
       "Go,Gone,"},
      {"text.setAction('Validate', 'event.rc = false'); text.value = 1; text.value", "7"},
      {"text.setAction('Validate', null); text.value = 1; text.value", "1"},
      {"getField('second').setFocus(); pageNum", "Page Open|1"},
      {"radio.getArray()[0] == radio", "true"},
      {"with (text) '' + browseForFileToSubmit() + buttonSetIcon() + signatureSetSeedValue() +"
       " buttonGetIcon() + buttonImportIcon() + getLock() + signatureGetModifications() +"
       " signatureGetSeedValue() + signatureInfo() + setLock() + signatureSign() +"
       " signatureValidate()",
       "undefinedundefinedundefinednullnullnullnullnullnullfalsefalse1"},
      {"text.getArray.call(this).message", "Field method called with a non-field object"},
      {"list.setItems('a').name", "TypeError"},
      {"text.setAction('MouseUp', '1')", general_error},
      {"radio.checkThisBox(2)", general_error},
      {"text.clearItems()", general_error},
      {"box.isBoxChecked()", missing_argument},
  });
  EXPECT_THAT(ReadKeys(form.document),
              AllOf(HasSubstr("/Opt:[u:Äpfel,[u:f,u:Fig],[u:l,u:Last]]"), HasSubstr("/V:u:f"),
                    HasSubstr("/V:/L"), HasSubstr("/DV:/S"), HasSubstr("/AC:u:Gone")));
}

TEST(ScriptDocument, TellsAndChangesWhatItIs) {
  FormFile file = MakeShowcase();
  file.script += "var opened_as = documentFileName;";
  ScriptedForm form(file);
  const std::string path = std::filesystem::canonical(form.folder / "form.pdf");
  form.Expect({
      {"[opened_as, path, URL, filesize, baseURL]", "form.pdf," + path + ",file://" + path + "," +
                                                        std::to_string(file.Write().size()) +
                                                        ",http://base/"},
      {"docID", "0A0B0000000000000000000000000000,FF000000000000000000000000000000"},
      {"numPages = 9; [numPages, numFields, getNthFieldName(1), getNthFieldName()]", "3,7,text,"},
      {"getNthFieldName(7)", "RangeError: Invalid argument value"},
      {"'' + permStatusReady + external + hidden + securityHandler + bookmarkRoot + selectedAnnots"
       " + numTemplates + metadata + mouseX + mouseY + layout",
       "truetruefalsenullnullnullnull00SinglePage"},
      {"dirty = false; var was = requiresFullSave; Title = 'Täx'; [was, dirty, info.Title]",
       "false,true,Täx"},
      {"Subject = 's'; Keywords = 'k'; Creator = 'c'; info.Author = 5; info.Department = 7;"
       "info.CreationDate = 'D:20200105140509+01\\'00\\''; var names = []; for (n in info) "
       "names.push(n);"
       "[Author, info.Department, info.Other, info.CreationDate, names.length, 'Department' in "
       "info]",
       "5,7,,Sun, 05 Jan 2020 13:05:09 UTC,8,false"},
      {"zoom = 50; zoom = 5000; zoomType = zoomtype.fitH; [zoom, zoomType]", "50,FitHeight"},
      {"var state = viewState; gotoNamedDest('end'); [pageNum, zoomType]", "2,FitWidth"},
      {"pageNum = 1; viewState = state; [pageNum, zoomType]", "Page Open|0,FitHeight"},
      {"delay = true; var was = delay; delay = false; [was, delay]", "true,false"},
      {"calculate = false; text.value = 1; var was = getField('first').value; calculateNow();"
       "[was, getField('first').value, calculate]",
       ",1,true"},
      {"resetForm(['list']); var was = text.value; resetForm('text'); [was, text.value]",
       "1,usual"},
      {"box.checkThisBox(0); resetForm(); box.value", "Off"},
      {"resetForm(['text', undefined])", "TypeError: expecting an array"},
      {"with (getAnnot(0, 'n')) [name, author, style, type, contents, noteIcon, popupOpen, page,"
       " modTime.length, modTime.substring(4, 7)]",
       "n,Ada,D,Text,Hi,Key,true,0,25,Jan"},
      {"[getAnnots().length, getAnnots(1).length, getAnnots({nPage: 1}).length,"
       " getAnnots({nSortBy: ANSB_Page}).length, getAnnot(1, 'n') === null]",
       "1,0,0,1,true"},
      {"getAnnots(3)", "TypeError: Page number does not exist!"},
      {"with (getDataObject(' ab.txt')) [name, path, description, size, MIMEType, "
       "dataObjects.length]",
       "ab.txt,ab.txt,null,3,text/plain,1"},
      {"[addField('a', 'text', 0, [1, 2, 3, 4]), importAnFDF(), saveAs(), mailDoc(), numFields][4]",
       "Not done: addField adds no field|Not done: importAnFDF reads no file|"
       "Not done: saveAs saves nothing|Not done: mailDoc sends no mail|7"},
      {"addField('a', 'text', 0, [1, 2, 3])", invalid_set},
      {"getField.call({}, 'text')",
       "TypeError: PDF document method invoked with something that is not a document"},
      {"app = 1; app.constants.align.center = 5; [app.constants.align.center, border.u, "
       "font.ZapfD]",
       "1,u,ZapfDingbats"},
      {"with (getPrintParams()) [NumCopies, DuplexType, duplexType, booklet.subsetTo,"
       " constants.interactionLevel.silent, PrintParams.NumCopies]",
       "1,DuplexType,1,-1,silent,NumCopies"},
      {"deletePages(0, 2)", "TypeError: Cannot delete all pages"},
      {"var gone = getField('second'); deletePages(7); deletePages({nStart: 1, nEnd: 2}); numPages",
       "1"},
      {"gone.anything", "DeadObject: Object is dead"},
  });
  EXPECT_THAT(ReadKeys(form.document),
              AllOf(HasSubstr("/Title:u:Täx"), HasSubstr("/Department:u:7"),
                    HasSubstr("/Keywords:u:k"), HasSubstr("/Count:1")));
}

TEST(ScriptDocument, FollowsAndMovesItsView) {
  ScriptedForm form(
      {.fields = {{"a", {{"V", "console.println(eval(event.value))"}}}}, .pages = {"", ""}});
  ShownDocument shown(std::move(form.document));
  const auto run = [&](const char* script) {
    shown.document.ObjectByName("a").Attribute("Value").SetValue(script);
    return form.TakeConsole();
  };
  shown.Mouse(MouseKind::Move, shown.At({2000, 4000}));
  EXPECT_EQ(run("[mouseX, mouseY]"), "100,600");
  EXPECT_EQ(run("var s = viewState; s.pageViewY = 2000; viewState = s; viewState.pageViewY"),
            "2000");
  EXPECT_EQ(run("layout = 'TwoPageRight'; layout = 'none'; layout"), "TwoPageLeft");
}

TEST(ScriptDocument, AsksTheHost) {
  ScriptedForm form({});
  std::vector<std::string> heard;
  IqvEvents& events = form.document.Events();
  events.Alert.Add([&](auto*, IqvAlertEventArgs& alert) {
    heard.push_back(alert.title + ":" + alert.message.substr(0, 25) + std::to_string(alert.type));
    return 4;
  });
  events.SendEmail.Add([&](auto*, IqvEmailEventArgs& mail) {
    heard.push_back(mail.cTo + "," + mail.cCc + "," + mail.cSubject);
    return 1;
  });
  events.ClickHyperlink.Add([&](auto*, IqvEventArgs& link) {
    heard.push_back(link.hyperlink);
    return 1;
  });
  form.Expect(
      {{"app.launchURL('http://x'); extractPages(); insertPages(); replacePages();"
        "[app.alert('Sûr?', 2, 3, 'Ask'), app.mailMsg(true, 'to', undefined, '', 'Hi')]",
        "4,1"}});
  EXPECT_THAT(heard, ElementsAre("http://x", "Reminder:To be implemented: extrac0",
                                 "Reminder:To be implemented: insert0",
                                 "Reminder:To be implemented: replac0", "Ask:Sûr?3", "to,,Hi"));
}

}  // namespace
