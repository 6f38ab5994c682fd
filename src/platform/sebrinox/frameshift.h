#pragma once

#include <opencv2/core.hpp>
#include <optional>

// Finds how far the scene has moved between two frames of one size, fast enough for every frame of a camera. For the
// code behind this folder's headers only. Points count in the frames' pixels, in the order of their matrix rows.

// The data of a frame that matching needs.
class FrameSignature {
public:
    FrameSignature() = default;
    FrameSignature(const cv::Mat& gray, int workingWidth); // the wider, the more precise and the slower

    struct Match {
        cv::Point2d shift; // where the other frame's corner lies in this one
        double score;      // the correlation of their detail in the overlap, up to 1
        double sharpness;  // of the other frame there, as a ratio to this one
    };

    // Searches all shifts that leave that share of the frames overlapping.
    std::optional<Match> Find(const FrameSignature& other, double minOverlap) const;
    std::optional<Match> Refine(const FrameSignature& other, cv::Point2d shift) const; // from a nearly right shift

private:
    cv::Mat m_fine;
    cv::Mat_<float> m_spectrum; // of the detail of a small copy, padded so that shifts don't wrap
    cv::Mat_<double> m_energy;  // the integral image of its squares
    int m_fineStep = 1, m_coarseStep = 1;
};
