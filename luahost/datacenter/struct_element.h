/*
 * Describes the types of records as a graph: a structure has named fields, and a field refers to
 * another element for its type, with a count and a pointer flag of its own. The interfaces give
 * read access, while the concrete classes add the setters used to build the graph. Base types are
 * elements too, told apart by an identifier that also indexes the tables of names and sizes.
 */
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace basetools::DataCenterLite {

// The values are indices into the tables of CBasetype, so a new type needs an entry at the same
// place in each of them, and en_DATATYPE_MAX has to stay one past the last.
enum EN_DATATYPE_ID : uint32_t {
  en_DATATYPE_MIN = 0,
  en_DATATYPE_INT8 = 0,
  en_DATATYPE_INT16 = 1,
  en_DATATYPE_INT32 = 2,
  en_DATATYPE_INT64 = 3,
  en_DATATYPE_UINT8 = 4,
  en_DATATYPE_UINT16 = 5,
  en_DATATYPE_UINT32 = 6,
  en_DATATYPE_UINT64 = 7,
  en_DATATYPE_FLOAT = 8,
  en_DATATYPE_DOUBLE = 9,
  en_DATATYPE_DATA = 10,
  en_DATATYPE_STRING = 11,
  en_DATATYPE_MAX = 12,  // a structure
};

// The tables run parallel to EN_DATATYPE_ID: 4 is uint8 in descriptions, byte in messages, and 1
// byte long.
struct CBasetype {
  // The names in descriptions, and those that messages show.
  static constexpr std::array<std::string_view, en_DATATYPE_MAX> arrOrmTypeName = {
      "int8",   "int16",  "int32", "int64",  "uint8", "uint16",
      "uint32", "uint64", "float", "double", "data",  "string"};
  static constexpr std::array<std::string_view, en_DATATYPE_MAX> arrCSTypeName = {
      "sbyte", "short", "int",   "long",   "byte",    "ushort",
      "uint",  "ulong", "float", "double", "byte []", "string"};
  // Bytes of a value in a record; a string's is its offset.
  static constexpr std::array<int32_t, en_DATATYPE_MAX> arrTypeSize = {1, 2, 4, 8, 1, 2,
                                                                       4, 8, 4, 8, 1, 4};

  // `id` must be below en_DATATYPE_MAX, because the index isn't checked. Ask IsBaseType first.
  static constexpr std::string_view GetOrmTypeName(EN_DATATYPE_ID id) { return arrOrmTypeName[id]; }
  static constexpr std::string_view GetCSTypeName(EN_DATATYPE_ID id) { return arrCSTypeName[id]; }
};

class IStructElement;

class IStructFieldElement {
 public:
  virtual ~IStructFieldElement() = default;
  virtual const std::string& GetName() const = 0;
  virtual const IStructElement& GetFieldTypeElement() const = 0;
  virtual int32_t GetCountProperty() const = 0;  // N for a static array of N, else at most 1
  virtual bool IsPointerType() const = 0;
};

// The type of a field: a base type, or a structure of named fields.
class IStructElement {
 public:
  virtual ~IStructElement() = default;
  virtual std::string_view GetName() const = 0;
  virtual int32_t GetFieldCount() const = 0;
  // Null when there is none.
  virtual const IStructFieldElement* GetFieldByIndex(int32_t iIndex) const = 0;
  virtual const IStructFieldElement* GetFieldByName(std::string_view strFieldName) const = 0;
  virtual bool IsBaseType() const = 0;
  virtual EN_DATATYPE_ID GetBaseTypeID() const = 0;
};

class CStructFieldElement final : public IStructFieldElement {
 public:
  // Keeps the address of the type, not a copy, so the type must outlive the field.
  explicit CStructFieldElement(const IStructElement& pFieldType) : m_pFieldType(&pFieldType) {}

  const std::string& GetName() const override;
  const IStructElement& GetFieldTypeElement() const override;
  int32_t GetCountProperty() const override;
  bool IsPointerType() const override;

  void SetName(std::string_view strName) { m_strName = strName; }
  void SetFieldTypeElement(const IStructElement& pFieldType) { m_pFieldType = &pFieldType; }
  void SetCountProperty(int32_t iCount);
  void SetAsPointer(bool bIsPointer);

 private:
  std::string m_strName;
  const IStructElement* m_pFieldType;
  // CStructElementMgr stores 0 for a described count of 1, so a single value doesn't look like an
  // array.
  int32_t m_iCountProperty = 0;
  bool m_bIsPointer = false;
};

class CStructElement final : public IStructElement {
 public:
  std::string_view GetName() const override;
  int32_t GetFieldCount() const override;
  const CStructFieldElement* GetFieldByIndex(int32_t iIndex) const override;
  const CStructFieldElement* GetFieldByName(std::string_view strFieldName) const override;
  bool IsBaseType() const override;
  EN_DATATYPE_ID GetBaseTypeID() const override;

  void SetName(std::string_view strName) { m_strName = strName; }
  void SetBaseTypeID(EN_DATATYPE_ID enBaseTypeID);
  // False when there is a field of that name.
  bool AddField(CStructFieldElement pFieldElement);

 private:
  std::string m_strName;
  std::vector<CStructFieldElement> m_arrField;
  // An element is a structure until SetBaseTypeID says otherwise.
  EN_DATATYPE_ID m_enBaseTypeID = en_DATATYPE_MAX;
};

}  // namespace basetools::DataCenterLite
