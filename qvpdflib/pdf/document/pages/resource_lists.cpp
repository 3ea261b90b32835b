/*
 * Sorts a resource into the list of its category by its type, and drops form XObjects.
 */
#include "pdf/document/pages/resource_lists.h"

void qvPDFResourceLists::AddResource(qvRef<qvPDFResource> resource) {
  switch (resource->GetResourceType()) {
    case ResourceType::Font:
      return Fonts.Add(std::move(resource));
    case ResourceType::Pattern:
      return Patterns.Add(std::move(resource));
    case ResourceType::XObject: {
      // The subtype may stand in the member or only among the keys, so both are asked. Both
      // branches must be void, hence void() for a form.
      const bool is_form = resource->Subtype == "Form" || resource->Get("Subtype").IsName("Form");
      return is_form ? void() : Images.Add(std::move(resource));
    }
    case ResourceType::ColorSpace:
      return ColorSpaces.Add(std::move(resource));
    case ResourceType::ExtGState:
      return GraphicStates.Add(std::move(resource));
    case ResourceType::Properties:
      return Properties.Add(std::move(resource));
    case ResourceType::Shading:
      return Shadings.Add(std::move(resource));
  }
}
