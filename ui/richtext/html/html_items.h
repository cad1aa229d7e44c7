#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/object/shared_ref.h"

// The tree that HtmlToRtf reads a text into.
namespace Druv::Script {

class HtmlItem {
 public:
  virtual ~HtmlItem() = default;
  virtual bool is_tag() const;
  virtual bool is_content() const;
  virtual bool is_symbol() const;
};
using HtmlItems = std::vector<scenix::SharedRef<HtmlItem>>;

// An element. One that closes itself is `closed`, and so is an end tag that closes nothing.
class HtmlTag : public HtmlItem {
 public:
  bool is_tag() const override;

  std::string ident;
  scenix::OrderedMap<std::string, std::string> attributes;
  HtmlItems content;
  bool closed = false;
};

// An entity: "amp" for "&amp;".
class HtmlSymbol : public HtmlItem {
 public:
  bool is_symbol() const override;

  std::string symbol;
};

class HtmlContent : public HtmlItem {
 public:
  bool is_content() const override;

  std::string content;
};

class HtmlBody : public HtmlItem {
 public:
  HtmlItems content;
};

}  // namespace Druv::Script
