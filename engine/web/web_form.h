#pragma once

#include <span>
#include <string>

#include "engine/web/web_request.h"

namespace scenix {

// One part of a multipart form. Without a file name it is a plain field, without a content type it
// is sent as none.
struct WebFormPart {
  std::string name;
  std::string fileName = {};
  std::string contentType = {};
  Bytes content = {};
};

// A POST of a form to `url`: of names and values in their order, or of parts that may be files.
WebRequestOptions MakeForm(std::string url, const WebHeaders& fields);
WebRequestOptions MakeMultipartForm(std::string url, std::span<const WebFormPart> parts);

}  // namespace scenix
