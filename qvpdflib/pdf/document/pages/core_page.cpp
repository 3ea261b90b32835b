/*
 * Gathers what a page refers to into lists of objects, and describes these lists in a key table.
 * The page does the reading: asking it for its resource map and for each annotation makes it load
 * whatever it hasn't read yet, so a rebuild can be costly. The lists are a snapshot, and a later
 * change of the page's entries shows only after the next rebuild.
 */
#include "pdf/document/pages/core_page.h"

#include "pdf/document/annotations/annot.h"
#include "pdf/document/pages/page.h"
#include "pdf/syntax/reading/source.h"

std::span<const DictionaryEntries> qvPDFCorePage::GetKeyTable() const {
  using enum KeyType;
  // The first rows point to members of the base class, so this one table covers its lists as well
  // as those added here. It is static because the span that is returned only refers to it.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Objects, &qvPDFResourceLists::Fonts>(20, "Fonts", {.read_only = true, .help = u"Fonts"}),
      Key<Objects, &qvPDFResourceLists::Patterns>(21, "Patterns",
                                                  {.read_only = true, .help = u"Patterns"}),
      Key<Objects, &qvPDFResourceLists::Images>(22, "Images",
                                                {.read_only = true, .help = u"Pictures"}),
      Key<Objects, &qvPDFResourceLists::ColorSpaces>(23, "ColorSpaces",
                                                     {.read_only = true, .help = u"Colour spaces"}),
      Key<Objects, &qvPDFResourceLists::GraphicStates>(
          24, "GraphicStates", {.read_only = true, .help = u"Graphics states"}),
      Key<Objects, &qvPDFResourceLists::Shadings>(25, "Shadings",
                                                  {.read_only = true, .help = u"Shadings"}),
      Key<Objects, &qvPDFResourceLists::Properties>(
          26, "Properties", {.read_only = true, .help = u"Layers and marks"}),
      Key<Objects, &qvPDFCorePage::Annotations>(27, "Annotations",
                                                {.read_only = true, .help = u"Annotations"}),
      Key<Objects, &qvPDFCorePage::VP>(
          28, "VP",
          {.object_type = "Viewport", .read_only = true, .since = 17, .help = u"Viewports"}),
      Key<Objects, &qvPDFCorePage::LGIDict>(
          29, "LGIDict",
          {.object_type = "LGIDict", .read_only = true, .since = 17, .help = u"Places on earth"}),
  };
  return keys;
}

void qvPDFCorePage::RebuildResourceLists(qvPDFPage& page) {
  SetDefaults();
  SetObjectNumber(page.GetSourceNumber());
  for (const auto& [key, link] : page.GetResourceMap().GetLinks()) {
    qvRef<qvPDFResource> resource(link.Get());
    if (resource) AddResource(std::move(resource));
  }
  for (std::size_t i = 0; i < page.GetAnnotCount(); ++i) {
    // Entries that are no annotation are left out, so positions can differ from the page's: if
    // entry 1 of three is none, entry 2 stands at 1 here.
    if (qvPDFAnnot* annotation = page.GetAnnot(i))
      Annotations.Add(qvRef<qvPDFCoreObject>(annotation));
  }
  const auto fill = [&](qvPDFObjArray<qvPDFCoreObject>& list, const char* key,
                        const char* type_name) {
    qvPDFSource* const source = page.GetSource();
    // The page hands out references as they stand, so they are followed here. A new page has no
    // source, and its value is taken directly.
    const qvVariant value = source ? source->Resolve(page.Get(key)) : page.Get(key);
    list.SetOrigin(source, type_name);
    // A missing key or a value of another kind leaves the list without values from the page.
    if (const CVariantArray* array = value.GetArray()) list.SetValues(*array);
  };
  fill(VP, "VP", "Viewport");
  fill(LGIDict, "LGIDict", "LGIDict");
}
