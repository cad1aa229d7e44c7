/*
 * Turns a file of tables into one binary data file for each table and an XML description of them
 * all. MakeDataSet reads the tables, ReadFields looks up the types, and MakeDataFile has PutRecord
 * write each value through the function of its type. The order of the fields ties it together: it
 * decides the order of a record's values, its bytes and its description. An error gathers its
 * place on the way out, as in "file: heroes: record 2: speed: ...", and ends the whole data set.
 */
#include "pack/data_set.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <pugixml.hpp>
#include <span>
#include <sstream>
#include <string_view>
#include <type_traits>
#include <utility>

#include "engine/base/error.h"
#include "engine/base/format.h"
#include "engine/object/value_cast.h"
#include "pack/data_file.h"
#include "pack/settings.h"

namespace scenix::pack {

namespace {

template <class T>
void PutNumber(DataFileWriter& file, const Value& value) {
  const T number = FromValue<T>(value);
  // Comparing with the source catches integers that changed on the way, such as 1.5 that became 1.
  // Floating types are exempt, as 0.1 has no exact float and would be refused.
  if (std::is_integral_v<T> && static_cast<double>(number) != value.ToDouble()) {
    throw Error("it doesn't hold " + ToText(value));
  }
  file.Put(number);
}

void PutText(DataFileWriter& file, const Value& value) {
  const std::string text = FromValue<std::string>(value);
  // A zero byte ends each text in the file, so one inside would cut it short.
  if (text.find('\0') != std::string::npos) throw Error("a text can't hold a zero byte");
  file.Text(text);
}

// `size` must equal the bytes that `put` adds to the record, because RecordLength relies on it. A
// string counts 4, for the place that Text writes there; its characters lie outside the record.
struct FieldType {
  std::string_view name;
  uint32_t size;  // in a record
  void (*put)(DataFileWriter& file, const Value& value);
};

constexpr FieldType kTypes[] = {
    {"int8", 1, &PutNumber<int8_t>},   {"uint8", 1, &PutNumber<uint8_t>},
    {"int16", 2, &PutNumber<int16_t>}, {"uint16", 2, &PutNumber<uint16_t>},
    {"int32", 4, &PutNumber<int32_t>}, {"uint32", 4, &PutNumber<uint32_t>},
    {"int64", 8, &PutNumber<int64_t>}, {"float", 4, &PutNumber<float>},
    {"double", 8, &PutNumber<double>}, {"string", 4, &PutText},
};

struct Field {
  std::string name;
  // Points into kTypes, which lasts as long as the program.
  const FieldType* type;
};

std::vector<Field> ReadFields(const ValueMap& source) {
  std::vector<Field> fields;
  for (const auto& [name, type] : source) {
    const auto* known = std::ranges::find(kTypes, ToText(type), &FieldType::name);
    if (known == std::end(kTypes)) throw Error(name + ": there is no type " + ToText(type));
    fields.push_back({name, known});
  }
  return fields;
}

// For an int32, a string and a float this is 4 + 4 + 4 = 12.
uint32_t RecordLength(std::span<const Field> fields) {
  uint32_t length = 0;
  for (const Field& field : fields) length += field.type->size;
  return length;
}

void PutRecord(DataFileWriter& file, std::span<const Field> fields, const Value& record) {
  const ValueList* const values = record.AsList();
  // The count must match exactly: values have no names, so a missing one would shift all that
  // follow into the wrong fields.
  if (values == nullptr || values->size() != fields.size()) {
    throw Error(Format("it needs a list of {0} values", fields.size()));
  }
  for (size_t i = 0; i < fields.size(); ++i) {
    try {
      fields[i].type->put(file, (*values)[i]);
    } catch (const Error& error) {
      throw Error(fields[i].name + ": " + error.what());
    }
  }
}

std::string MakeDataFile(std::span<const Field> fields, const ValueList& records) {
  DataFileWriter file;
  // Build divides the bytes by this length to count the records: 24 bytes at 12 each make 2.
  file.Records(RecordLength(fields));
  for (size_t i = 0; i < records.size(); ++i) {
    try {
      PutRecord(file, fields, records[i]);
    } catch (const Error& error) {
      // Counted from 1, for the people who write the file.
      throw Error(Format("record {0}: {1}", i + 1, error.what()));
    }
  }
  return file.Build();
}

// The document that tells the client which data files there are and what their records hold.
class Description {
 public:
  void Add(const std::string& table, std::span<const Field> fields) {
    // Uses count_ before it is raised below, so the first table gets "Record0" and FILEID 0.
    const std::string structure = "Record" + std::to_string(count_);
    pugi::xml_node file = files_.append_child("file");
    file.append_attribute("FILEID") = count_++;
    file.append_attribute("BIN_FILE_NAME") = table.c_str();
    file.append_attribute("STRCUT_NAME") = structure.c_str();
    file.append_attribute("RECORD_LEN") = RecordLength(fields);
    file.append_attribute("STR_ENCODING") = 1;  // UTF-8
    // The structure's name is the element's name here, which is how a file entry finds its fields.
    pugi::xml_node record = structures_.append_child(structure.c_str());
    for (const Field& each : fields) {
      pugi::xml_node field = record.append_child("field");
      field.append_attribute("NAME") = each.name.c_str();
      // A string_view needn't end in a zero byte, so it is copied to a string for c_str.
      field.append_attribute("FIELD_TYPE") = std::string(each.type->name).c_str();
    }
  }
  std::string Text() const {
    std::ostringstream text;
    document_.save(text, " ");
    return text.str();
  }

 private:
  // Must stay the first member: the nodes below are handles into this document and are made from
  // it in order of declaration.
  pugi::xml_document document_;
  pugi::xml_node root_ = document_.append_child("DataSet");
  pugi::xml_node files_ = root_.append_child("FileInfo");
  pugi::xml_node structures_ = root_.append_child("StructDefine");
  int count_ = 0;
};

BundleContent AsText(std::string name, std::string_view content) {
  return {std::string(asset_kind::kText), std::move(name), Bytes(content.begin(), content.end())};
}

}  // namespace

std::vector<BundleContent> MakeDataSet(const std::string& name, const std::filesystem::path& file) {
  Description description;
  std::vector<BundleContent> contents;
  for (const auto& [table, source] : ReadMap(file)) {
    try {
      const ValueMap* const named = source["fields"].AsMap();
      const ValueList* const records = source["records"].AsList();
      // Either pointer is null when the entry isn't of the expected kind. An empty list of records
      // is accepted and gives a file without any.
      if (named == nullptr || records == nullptr) throw Error("it has no fields or no records");
      const std::vector<Field> fields = ReadFields(*named);
      contents.push_back(AsText(table, MakeDataFile(fields, *records)));
      // Called once for each table in the order of the data files, so that FILEID matches a file's
      // position in `contents`.
      description.Add(table, fields);
    } catch (const Error& error) {
      throw Error(Format("{0}: {1}: {2}", file.string(), table, error.what()));
    }
  }
  // Added last, when the description knows every table.
  contents.push_back(AsText(name + ".dsr", description.Text()));
  return contents;
}

}  // namespace scenix::pack
