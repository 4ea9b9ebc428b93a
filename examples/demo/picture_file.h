// Reads a picture that a user has named, and explains when that isn't possible.
#pragma once

#include <idrel/face.h>

#include <string>

// False after it has printed what is wrong and what to do about it.
bool readPictureFile(const std::string& fileName, qmx_DCR& record);
