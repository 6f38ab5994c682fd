/*
 * Decides which option effects act on a picture, and in what order. Two tables tie options to
 * functions: one changes the light and scale before the sensor is read, the other edits the
 * picture at one of three later stages. An effect runs only when the settings have a range for its
 * option, which is why the effects may use that range without a test.
 */
#include "platform/sarnix/simulated/effects.h"

#include "platform/sarnix/simulated/readouteffects.h"

using enum CameraOptionCode;

namespace {

struct ShotEffect {
    CameraOptionCode option;
    void (*apply)(Shot& shot, OptionValue value);
};
// Level 50 and bias 50 are neutral: each multiplies the light by 1. A closed shutter multiplies it
// by 0.
constexpr ShotEffect kShotEffects[] = {
    {LightLevel, [](Shot& shot, OptionValue level) { shot.light *= double(level) / 50; }},
    {MechanicalShutter, [](Shot& shot, OptionValue closed) { shot.light *= !closed; }},
    {VoltageBias, [](Shot& shot, OptionValue bias) { shot.light *= 0.8 + double(bias) / 250; }},
    {Skip, [](Shot& shot, OptionValue skips) { shot.scale = skips ? 1 : shot.scale; }}, // no pixels are averaged
};

// In the order in which they act.
struct PictureEffect {
    CameraOptionCode option;
    EffectStage stage;
    void (*apply)(PackedDib& image, const CameraSettings& settings);
};
// Dead pixels are added before the defects are corrected, so that the correction can find them.
// The bit rate comes last, and its blocks thus show the pseudo colours.
constexpr PictureEffect kPictureEffects[] = {
    {ShutterMode, EffectStage::Sensor, ApplyShutterMode},
    {AntiShutterEffect, EffectStage::Sensor, ApplyShutterEffect},
    {AntiBlooming, EffectStage::Sensor, ApplyBlooming},
    {Cds, EffectStage::Sensor, ApplyCds},
    {HdrK, EffectStage::Sensor, ApplyHdrMerge},
    {AdOffset, EffectStage::Sensor, ApplyAdOffset},
    {HardwareDefectCorrection, EffectStage::Sensor, AddDeadPixels},
    {HotPixelThreshold, EffectStage::Sensor, CorrectDefects},
    {TestPattern, EffectStage::Sensor, DrawTestPattern},
    {DemosaicMethod, EffectStage::Developed, ApplyDemosaicMethod},
    {NoiseReduction, EffectStage::Developed, ReduceNoise},
    {DenoiseLevel, EffectStage::Developed, ReduceNoise},
    {SharpenStrength, EffectStage::Developed, ApplyUnsharpMask},
    {Sharpness, EffectStage::Developed, ApplySharpness},
    {ToneMapping, EffectStage::Developed, ApplyToneMapping},
    {PseudoColorMap, EffectStage::Levelled, ApplyPseudoColor},
    {BitRate, EffectStage::Levelled, ApplyBitRate},
};

} // namespace

void ApplyEffects(Shot& shot, const CameraSettings& settings)
{
    ApplySensorModes(shot, settings);
    for (const ShotEffect& effect : kShotEffects)
        if (settings.Range(effect.option)) effect.apply(shot, settings[effect.option]);
    // Transmission belongs to the devices in the light path, so it counts whatever options the
    // model has.
    shot.light *= settings.optics.transmission;
}

void ApplyEffects(PackedDib& image, const CameraSettings& settings, EffectStage stage)
{
    for (const PictureEffect& effect : kPictureEffects)
        if (effect.stage == stage && settings.Range(effect.option)) effect.apply(image, settings);
}
