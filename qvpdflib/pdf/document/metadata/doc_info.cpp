/*
 * Ties the keys of the information dictionary to the members of qvPDFDocInfo, packs printer
 * settings into the form they are stored in, and hands out a document's dictionary as this class.
 */
#include "pdf/document/metadata/doc_info.h"

#include "pdf/document/document.h"

std::span<const DictionaryEntries> qvPDFDocInfo::GetKeyTable() const {
  using enum KeyType;
  // Static, since the span that is returned must outlive the call. String goes with qvString
  // members, Text and Block with std::string ones. Copies has a standard value of 1, the same that
  // its member starts with.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFDocInfo::Type>(1, "Type", {.since = 10, .help = u"Type"}),
      Key<String, &qvPDFDocInfo::Title>(2, "Title", {.since = 11, .help = u"Title"}),
      Key<String, &qvPDFDocInfo::Producer>(3, "Producer",
                                           {.since = 10, .help = u"Program that made the file"}),
      Key<String, &qvPDFDocInfo::Version>(4, "Version", {.since = 10, .help = u"Version"}),
      Key<String, &qvPDFDocInfo::Creator>(
          5, "Creator", {.since = 10, .help = u"Program that it was written with"}),
      Key<String, &qvPDFDocInfo::Author>(6, "Author", {.since = 10, .help = u"Author"}),
      Key<String, &qvPDFDocInfo::Subject>(7, "Subject", {.since = 11, .help = u"Subject"}),
      Key<String, &qvPDFDocInfo::Keywords>(8, "Keywords", {.since = 11, .help = u"Keywords"}),
      Key<Date, &qvPDFDocInfo::CreationDate>(9, "CreationDate",
                                             {.since = 10, .help = u"When it was made"}),
      Key<Date, &qvPDFDocInfo::ModDate>(10, "ModDate", {.since = 11, .help = u"Last change"}),
      Key<Integer, &qvPDFDocInfo::Copies>(11, "Copies",
                                          {.standard = 1, .since = 10, .help = u"Copies to print"}),
      Key<Integer, &qvPDFDocInfo::Duplex>(12, "Duplex", {.since = 10, .help = u"On both sides?"}),
      Key<Integers, &qvPDFDocInfo::PrintSequence>(13, "PrintSequence",
                                                  {.since = 10, .help = u"Pages to print"}),
      Key<Text, &qvPDFDocInfo::TargetPrinter>(14, "TargetPrinter",
                                              {.since = 10, .help = u"Printer"}),
      Key<Text, &qvPDFDocInfo::MediaMap>(15, "MediaMap", {.since = 10, .help = u"Paper trays"}),
      Key<Block, &qvPDFDocInfo::TargetPrinterDevmode>(
          16, "TargetPrinterDevmode", {.since = 10, .help = u"Settings of the printer"}),
      Key<Integer, &qvPDFDocInfo::Collate>(17, "Collate", {.since = 10, .help = u"Copy by copy?"}),
  };
  return keys;
}

void qvPDFDocInfo::SetDevMode(std::string_view record) {
  // The record must not be a view of TargetPrinterDevmode itself, which is emptied before the
  // record is copied.
  TargetPrinterDevmode.clear();
  // Four bytes of the size go in front, the lowest first: 300 bytes give 2C 01 00 00. The cast
  // keeps the low eight bits of each shifted size. For an empty record the loop never runs, so the
  // member stays empty instead of holding a count of 0.
  for (int shift = 0; shift < 32 && !record.empty(); shift += 8)
    TargetPrinterDevmode += static_cast<char>(record.size() >> shift);
  TargetPrinterDevmode += record;
}

qvPDFDocInfo& qvGetDocInfo(qvPDFDocument& document) {
  // Throws std::bad_cast when the document's information dictionary is of another class.
  return dynamic_cast<qvPDFDocInfo&>(document.GetInfo());
}
