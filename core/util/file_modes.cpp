/*
 * Registers the two enums with their values as the program starts, so that scripts can use them.
 */
#include "core/util/file_modes.h"

#include "engine/object/register.h"

namespace Druv::Base {

const bool kFileAccess =
    scenix::RegisterEnum<FileAccess, FileAccess::Read, FileAccess::Write, FileAccess::ReadWrite>();
const bool kFileShare =
    scenix::RegisterEnum<FileShare, FileShare::None, FileShare::Read, FileShare::Write,
                         FileShare::ReadWrite, FileShare::Delete>();

}  // namespace Druv::Base
