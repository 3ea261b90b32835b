// What marked content says that objects stand for, whatever their glyphs are. Objects that stand
// for one text together share the very same string.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>

class qvPDFObject;

using qvActualTexts = std::unordered_map<const qvPDFObject*, std::shared_ptr<const std::u16string>>;
