#pragma once

#include "view/commands.h"

// The rows that stitch images and that fuse exposures: those which a browser or strip in front has selected, or else
// the open ones that the user chooses.
Command StitchCommand();
Command HdrCommand();
