#pragma once

// Which of OpenCV's accelerations are used, for support work. Not while a job computes with it.

bool dulex_get_ipp();        // of all threads
void dulex_set_ipp(bool on); // stays off where OpenCV was built without it
void dulex_set_simd(bool on);

void ApplyIppSwitch(); // OpenCV has the switch for each thread: call this first on a thread that computes
