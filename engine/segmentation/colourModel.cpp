#include "engine/segmentation/colourModel.h"

#include <cmath>

namespace TARU {
namespace {

// Sums for the mean and the covariance. In single precision, rounding errors would give thousands of equal
// colours a variance.
struct Moments {
    double sums[3] = {}, products[3][3] = {};
    size_t count = 0;

    void add(const LabColour& x)
    {
        for (int i = 0; i < 3; ++i) {
            sums[i] += x[i];
            for (int j = i; j < 3; ++j)
                products[i][j] += double(x[i]) * x[j];
        }
        ++count;
    }
};

struct Covariance {
    double m[3][3];

    explicit Covariance(const Moments& moments)
    {
        const double part = 1.0 / double(moments.count);
        for (int i = 0; i < 3; ++i)
            for (int j = i; j < 3; ++j)
                m[i][j] = m[j][i] =
                    moments.products[i][j] * part - moments.sums[i] * part * moments.sums[j] * part;
    }

    double cofactor(int i, int j) const
    {
        const int i1 = (i + 1) % 3, i2 = (i + 2) % 3, j1 = (j + 1) % 3, j2 = (j + 2) % 3;
        return m[i1][j1] * m[i2][j2] - m[i1][j2] * m[i2][j1];
    }
    double determinant() const
    {
        return m[0][0] * cofactor(0, 0) + m[0][1] * cofactor(0, 1) + m[0][2] * cofactor(0, 2);
    }
};

} // namespace

void SegColourModel::learn(const std::vector<LabColour>& samples)
{
    for (Component& component : components_)
        component.weight = 0;
    if (samples.empty())
        return;
    const std::vector<int32_t> labels = segKMeans(samples);
    Moments moments[segClusters];
    for (size_t i = 0; i < samples.size(); ++i)
        moments[labels[i]].add(samples[i]);
    for (int32_t k = 0; k < segClusters; ++k) {
        if (!moments[k].count)
            continue;
        Component& component = components_[k];
        component.weight = float(double(moments[k].count) / double(samples.size()));
        Covariance covariance(moments[k]);
        // Equal colours, or colours in a line or a plane, have a covariance without an inverse.
        if (covariance.determinant() <= 1.1920929e-7)
            for (int i = 0; i < 3; ++i)
                covariance.m[i][i] += 0.01;
        const double determinant = covariance.determinant();
        component.determinant = float(determinant);
        for (int i = 0; i < 3; ++i) {
            component.mean[i] = float(moments[k].sums[i] / double(moments[k].count));
            for (int j = 0; j < 3; ++j)
                component.inverseCovariance[i][j] = float(covariance.cofactor(i, j) / determinant);
        }
    }
}

float SegColourModel::likelihood(const LabColour& colour) const
{
    float sum = 0;
    for (const Component& component : components_) {
        if (component.weight == 0)
            continue;
        float exponent = 0;
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j)
                exponent += (colour[i] - component.mean[i]) * component.inverseCovariance[i][j] *
                            (colour[j] - component.mean[j]);
        const double value = std::exp(-0.5 * exponent) / std::sqrt(double(component.determinant));
        sum += float(value) * component.weight;
    }
    return sum;
}

} // namespace TARU
