#pragma once

#include "capture/record/timelapse.h"

class QFormLayout;
class SettingControls;

// When and how often a time-lapse takes its pictures, as the user last chose. Each edition keeps its own.
TimeLapseSettings ReadTimeLapseSettings(const Services& services);

// The rows of a page for these settings.
void AddScheduleRows(QFormLayout* form, SettingControls& settings, const Services& services);
