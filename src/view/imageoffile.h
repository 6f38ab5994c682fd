#pragma once

#include "view/chosenimage.h"

ChosenImage ImageOfFile(const QString& path); // which is read only when it is loaded
