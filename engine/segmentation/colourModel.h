// What colours an object or its background has, learnt from samples.
#pragma once

#include "engine/segmentation/kMeans.h"

namespace TARU {

// A mixture of normal distributions in CIE Lab.
class SegColourModel {
public:
    // Without samples no colour is likely. Throws without memory.
    void learn(const std::vector<LabColour>& samples);

    // Without the factor that all distributions share.
    float likelihood(const LabColour& colour) const;

private:
    struct Component {
        float weight = 0; // the part of the samples; 0 when there is none
        float mean[3];
        float inverse[3][3]; // of the covariance
        float determinant;
    };

    Component components[segClusters];
};

} // namespace TARU
