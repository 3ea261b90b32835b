/*
 * Describes the entries of a dictionary of decoding parameters and turns them into the values that
 * a filter works with. The key table ties the entries to the members that hold them; GetParameters
 * copies members and puts a usable number where a size or count is zero or negative. JBIG2Globals
 * stands in the table only and isn't passed on by GetParameters.
 */
#include "pdf/syntax/streams/decode_params.h"

std::span<const DictionaryEntries> qvPDFDecodeParams::GetKeyTable() const {
  using enum KeyType;
  using Self = qvPDFDecodeParams;
  // Static, because the caller gets a view of the table and not a copy.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Integer, &Self::K>(1, "K", {.since = 10, .help = u"Fax coding scheme"}),
      Key<Boolean, &Self::EndOfLine>(2, "EndOfLine", {.help = u"Lines end with a code"}),
      Key<Boolean, &Self::EncodedByteAlign>(3, "EncodedByteAlign",
                                            {.help = u"Lines begin on bytes"}),
      Key<Integer, &Self::Columns>(4, "Columns", {.help = u"Width of a line"}),
      Key<Integer, &Self::Rows>(5, "Rows", {.help = u"Number of lines"}),
      Key<Boolean, &Self::EndOfBlock>(6, "EndOfBlock",
                                      {.standard = 1, .help = u"Data ends with a code"}),
      Key<Boolean, &Self::BlackIs1>(7, "BlackIs1", {.help = u"Black pixels are 1"}),
      Key<Integer, &Self::DamagedRowsBeforeError>(8, "DamagedRowsBeforeError",
                                                  {.help = u"Damaged lines that are tolerated"}),
      Key<Integer, &Self::Colors>(9, "Colors", {.help = u"Components of a pixel"}),
      Key<Integer, &Self::Predictor>(10, "Predictor", {.help = u"How pixels were predicted"}),
      Key<Integer, &Self::BitsPerComponent>(11, "BitsPerComponent",
                                            {.help = u"Bits of a component"}),
      Key<Integer, &Self::EarlyChange>(12, "EarlyChange",
                                       {.standard = 1, .since = 12, .help = u"When codes grow"}),
      Key<Integer, &Self::ColorTransform>(13, "ColorTransform",
                                          {.standard = -1, .help = u"Colours were transformed"}),
      Key<Object, &Self::JBIG2Globals>(
          14, "JBIG2Globals",
          {.object_type = "PDFCoreObject", .since = 14, .help = u"Segments that pictures share"}),
  };
  return keys;
}

FilterParameters qvPDFDecodeParams::GetParameters(FilterId filter) const {
  constexpr int fax_columns = 1728;
  // Zero and negative values both fall back: Colors 0 becomes 1, Columns -5 becomes 1728 for CCITT
  // and 1 for other filters.
  const auto or_default = [](int value, int otherwise) { return value > 0 ? value : otherwise; };
  FilterParameters parameters;
  parameters.Predictor = or_default(Predictor, 1);
  parameters.Colors = or_default(Colors, 1);
  parameters.BitsPerComponent = or_default(BitsPerComponent, 8);
  // Not through or_default, because 0 is a valid choice here and would turn into the fallback.
  parameters.EarlyChange = EarlyChange;
  parameters.Columns = or_default(Columns, filter == FilterId::CCITT ? fax_columns : 1);
  // Taken as it is, since a negative K has a meaning of its own: Group 4 coding.
  parameters.K = K;
  parameters.Rows = or_default(Rows, 0);
  parameters.EndOfLine = EndOfLine;
  parameters.EncodedByteAlign = EncodedByteAlign;
  parameters.EndOfBlock = EndOfBlock;
  parameters.BlackIs1 = BlackIs1;
  parameters.DamagedRowsBeforeError = DamagedRowsBeforeError;
  parameters.ColorTransform = ColorTransform;
  return parameters;
}
