/*
 * Prints the name and value of each form field, then goes through the attributes of one object by
 * index to print their names and help texts.
 */
#include <folvane.h>

#include <iostream>

using namespace Varkel::Folvane;

int main() {
  IqvDocument document;
  if (!document.Open("form.pdf")) return 1;
  for (const IqvObject& field : document.Attribute("FormFields").Value().ToObjects())
    std::cout << field.Name() << " = " << field.Attribute("Value").Value().ToString() << "\n";

  const IqvObject price = document.ObjectByName("price");
  for (int i = 0; i < price.AttributeCount(); ++i) {
    const IqvAttribute attribute = price.AttributeByIndex(i);
    std::cout << attribute.Name() << ": " << attribute.HelpString() << "\n";
  }
}
