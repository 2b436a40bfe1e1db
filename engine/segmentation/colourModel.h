// The distribution of colours in an object, or in its background, learnt from samples.
#pragma once

#include "engine/segmentation/kMeans.h"

namespace TARU {

// A mixture of normal distributions in CIE Lab.
class SegColourModel {
public:
    // Without samples every likelihood is 0. Throws std::bad_alloc.
    void learn(const std::vector<LabColour>& samples);

    // The density at this colour, without the factor (2 pi)^(-3/2), which all components share.
    float likelihood(const LabColour& colour) const;

private:
    struct Component {
        float weight = 0; // the share of the samples; 0 for an unused component
        float mean[3];
        float inverseCovariance[3][3];
        float determinant; // of the covariance
    };

    Component components_[segClusters];
};

} // namespace TARU
