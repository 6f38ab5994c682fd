#pragma once

#include "platform/sebrinox/cvimage.h"

#include <opencv2/imgproc.hpp>

// Blotches of all sizes, as floats around the middle of 0..1.
inline cv::Mat Blotches(cv::Size size, int seed)
{
    cv::RNG random(seed);
    cv::Mat scene(size, CV_32F, cv::Scalar(0.5));
    for (const int cell : {3, 7, 20}) {
        cv::Mat layer(size / cell, CV_32F);
        random.fill(layer, cv::RNG::UNIFORM, -0.12, 0.12);
        cv::resize(layer, layer, size, 0, 0, cv::INTER_CUBIC);
        scene += layer;
    }
    return scene;
}

// The matrix has its top row first. Colour images get three equal channels.
inline PackedDib DibOfScene(const cv::Mat& scene, int bitCount, int white)
{
    PackedDib image(scene.cols, scene.rows, bitCount);
    cv::Mat pixels = EditMat(image), plane;
    cv::flip(cv::min(scene, 1), plane, 0);
    plane.convertTo(plane, pixels.depth(), white);
    cv::merge(std::vector(pixels.channels(), plane), pixels);
    return image;
}

inline cv::Mat SceneOfDib(const PackedDib& image, int white)
{
    cv::Mat scene;
    cv::extractChannel(ReadMat(image), scene, 0);
    scene.convertTo(scene, CV_32F, 1.0 / white);
    cv::flip(scene, scene, 0);
    return scene;
}
