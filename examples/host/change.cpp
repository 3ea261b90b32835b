/*
 * Fills in a form: it sets one field, turns the text on page 1 dark blue, and saves the result
 * under a new name.
 */
#include <folvane.h>

#include <iostream>

using namespace Varkel::Folvane;

int main() {
  IqvDocument document;
  if (!document.Open("form.pdf")) return 1;
  document.ObjectByName("name").Attribute("Value").SetValue("Grace Example");
  for (const IqvObject& object : document.GetPage(1).Objects()) {
    if (object.Type() == IqvObjectType::qvObjectTypeText)
      object.Attribute("TextColor").SetValue(IqvColor(0, 0, 160));
  }
  document.DuplicatePage(1);
  document.Undo();
  // Added before Save, or the handler would miss the pages being saved.
  document.Events().SavePage.Add([](IqvEventSender*, IqvEventArgs& page) {
    std::cout << "saving page " << page.value << "\n";
    return 1;
  });
  return document.Save("filled.pdf") ? 0 : 1;
}
