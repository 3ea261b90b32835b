// Tells a document's error list of values that can't be what their key asks for. The values
// themselves stay as they are. Null is never damage, nor is an array or a dictionary where the
// engine expects something simpler: the format has more forms than the key tables know.
#pragma once

#include <cstdint>

#include "pdf/syntax/objects/key_table.h"

// Of a value that stands in the object of that number, for the row that took it or refused it.
void qvReportDamage(qvPDFSource& source, std::uint32_t number, std::string_view type_name,
                    const DictionaryEntries& key, const qvVariant& value);
// The same for an array of decimals that no table has.
void qvReportDamagedNumbers(qvPDFSource& source, std::uint32_t number, const qvVariant& value);
// For what a name in a dictionary of resources stands for.
void qvReportDamagedResource(qvPDFSource& source, const qvVariant& value);
