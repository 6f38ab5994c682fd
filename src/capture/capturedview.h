#pragma once

class CScopeView;
struct Target;

// What the capture commands take their pictures of: the played video in front, else the live picture, else a video
// behind the captures that were taken of it. Null when there is none.
CScopeView* CapturedView(const Target& target);
