#pragma once

class CScopeView;
struct Target;

// The view whose picture the capture commands take: the played video in front, else the live picture, else a video
// behind the captures that were taken of it. Null when there is none.
CScopeView* CapturedView(const Target& target);
