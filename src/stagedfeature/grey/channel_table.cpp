/*
 * Parses the handwritten feature and channel tables and derives channels from trained features.
 * readTable runs the loop common to both and leaves each row to a reader, which takes the quoted
 * name and then the items through readItems. Instructions are applied in qlf_deriveChannel, both
 * for a change inside the feature table and later for the rows of the channel table.
 */
#include "stagedfeature/grey/channel_table.h"

#include <string_view>

#include "kernel/basic/string_list.h"
#include "stagedfeature/feature/channel_instruction.h"

namespace {

krt_String readQuoted(ksm_InStream& in) {
  krt_String text;
  text.read(in);
  return text;
}

// What follows the name of a row: a separator, and items in parentheses with optional commas.
template <class ReadItem>
void readItems(ksm_InStream& in, const char* separator, const ReadItem& readItem) {
  in.expectKeyword(separator);
  in.expectKeyword("(");
  // The closing parenthesis is tried before each item, so an empty list and a comma after the last
  // item are both accepted.
  while (!in.acceptKeyword(")")) {
    readItem();
    in.acceptKeyword(",");
  }
}

template <class Row>
bool readTable(ksm_InStream& in, const char* heading, kbs_ObjectList& rows,
               void (*readRow)(ksm_InStream&, Row&)) {
  if (!in.isText() || !in.acceptKeyword(heading)) return false;
  // Cleared only after the heading has been found, so a stream without the table leaves the rows
  // as they were.
  rows.clear();
  while (!in.acceptKeyword("end_of_table")) {
    const krt_TmplPtr<Row> row = krt_new<Row>();
    readRow(in, *row);
    rows.appendEmpty().object = row;
  }
  return true;
}

void readFeatureRow(ksm_InStream& in, kbs_ObjectList& row) {
  row.appendEmpty().setClone(kbs_StringObj(readQuoted(in)));
  readItems(in, "=", [&] {
    kbs_ObjectRef& element = row.appendEmpty();
    element.read(in);
    qlf_Feature& feature = element.as<qlf_Feature>();
    // The changed feature takes the place of the one just read; it is complete before the element
    // lets go of its source.
    if (in.acceptKeyword("change:")) element.object = qlf_deriveChannel(feature, readQuoted(in));
  });
}

void readChannelRow(ksm_InStream& in, kbs_StringListObj& row) {
  // The name goes in first, so a row with two instructions becomes three strings, and users of the
  // row start at index 1.
  row.list.append(readQuoted(in));
  readItems(in, ":", [&] { row.list.append(readQuoted(in)); });
}

}  // namespace

bool qlf_readFeatureTable(ksm_InStream& in, kbs_ObjectList& rows) {
  return readTable(in, "feature table:", rows, readFeatureRow);
}

bool qlf_readChannelTable(ksm_InStream& in, kbs_ObjectList& rows) {
  return readTable(in, "channel table:", rows, readChannelRow);
}

kbs_ObjectList& qlf_featureRow(kbs_ObjectList& rows, const krt_String& name) {
  for (int32_t i = 0; i < rows.size(); ++i) {
    kbs_ObjectList& row = rows.elementAs<kbs_ObjectList>(i);
    if (row.elementAs<kbs_StringObj>(0).value == name) return row;
  }
  krt_fatal();
}

krt_TmplPtr<qlf_Feature> qlf_deriveChannel(qlf_Feature& feature, const krt_String& instruction) {
  const krt_String compact = qlf_compactInstruction(instruction);
  // The result is the very object in the table, so a change made through it would show up there.
  if (compact == "reference;") return &feature;
  const kbs_ObjectRef clone(feature);
  if (std::string_view(compact.c_str()).ends_with(';'))
    qlf_applyChannelInstruction(clone.as<qlf_Feature>(), compact);
  return &clone.as<qlf_Feature>();
}
