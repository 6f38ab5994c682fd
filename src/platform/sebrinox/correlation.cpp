/*
 * Measures how alike two pictures are, either as they lie or for all shifts at once through their
 * spectra, which must have equal sizes.
 */
#include "platform/sebrinox/correlation.h"

double Correlation(const cv::Mat& a, const cv::Mat& b)
{
    return a.dot(b) / std::max(cv::norm(a) * cv::norm(b), 1e-6);
}

cv::Mat PaddedSpectrum(const cv::Mat1f& detail, double padding)
{
    const auto side = [padding](int length) { return cv::getOptimalDFTSize(int(length * padding)); };
    cv::Mat1f padded(side(detail.rows), side(detail.cols), 0.f);
    detail.copyTo(padded(cv::Rect({}, detail.size())));
    cv::dft(padded, padded, 0, detail.rows);
    return padded;
}

cv::Mat1f CrossCorrelation(const cv::Mat& firstSpectrum, const cv::Mat& secondSpectrum)
{
    cv::Mat1f products;
    // Conjugating the second spectrum makes this a correlation; without that, the product would
    // give a convolution.
    cv::mulSpectrums(firstSpectrum, secondSpectrum, products, 0, true);
    cv::idft(products, products, cv::DFT_REAL_OUTPUT | cv::DFT_SCALE);
    return products;
}
