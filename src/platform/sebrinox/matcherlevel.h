#pragma once

#include <complex>
#include <opencv2/core.hpp>
#include <vector>

// For matcher.cpp: the fine fit of a frame to the reference on one level of their pyramids.

// Points are complex numbers, so one factor both turns and scales.
struct Similarity {
    using Point = std::complex<double>;
    Point factor = 1, shift = 0;

    Point operator()(Point point) const { return factor * point + shift; }
    Similarity Zoomed(double zoom) const { return {factor, shift * zoom}; } // for another level
    cv::Matx23d Matrix() const
    {
        return {factor.real(), -factor.imag(), shift.real(), factor.imag(), factor.real(), shift.imag()};
    }
};

struct LevelFit {
    Similarity motion;
    double likeness = 0;        // a correlation in which faint detail counts nearly as much as strong one
    double variance = HUGE_VAL; // of the shift, in square pixels, up to a factor that all levels share
};

// The steepest points of a band-passed level of the reference: the flat rest would only add its noise.
class MatcherLevel {
public:
    explicit MatcherLevel(const cv::Mat1f& reference);

    // From a start that is right within two pixels or so.
    LevelFit Refine(const cv::Mat1f& frame, const Similarity& start) const;

private:
    struct Sample {
        float x, y, value, slopeX, slopeY;
    };
    struct Equations;
    Equations Compare(const cv::Mat1f& frame, const Similarity& motion) const;
    Equations Converge(const cv::Mat1f& frame, Similarity& motion, bool onlyShift) const;

    std::vector<Sample> m_samples;
    Similarity::Point m_centre; // of the samples; about it, turning and shifting hardly disturb each other
    double m_radius = 1;
};

inline float SignedRoot(float value)
{
    return std::copysign(std::sqrt(std::abs(value)), value);
}
