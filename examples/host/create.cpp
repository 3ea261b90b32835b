/*
 * Builds a PDF from a blank document, with one linked text on page 1 and a bookmark that refers to
 * it by name.
 */
#include <folvane.h>

using namespace Varkel::Folvane;

int main() {
  IqvDocument document;
  document.InitBlank();
  const IqvObject text = document.GetPage(1).CreateObject(IqvObjectType::qvObjectTypeText);
  // Left, top, right, bottom: 6560 wide and 760 high.
  text.SetCoordinates({1440, 1440, 8000, 2200});  // twips: 1440 to the inch
  text.Attribute("TextFont").SetValue("Helvetica,24");
  text.Attribute("Text").SetValue("Hello, world");
  text.Attribute("HyperLink").SetValue("https://example.org/");
  document.RootBookmark().InsertChild(0, "Greeting", text.Name());
  return document.Save("hello.pdf") ? 0 : 1;
}
