// Sums over correspondences (x, y) -> (u, v) for least-squares fits, in one number or in the lanes of a
// vector, and the squared errors of transforms.
#pragma once

namespace nmb {

template <class Number>
struct AffineSums {
    Number xx{}, xy{}, yy{}, x{}, y{};
    Number ux{}, uy{}, u{};
    Number vx{}, vy{}, v{};

    void add(Number px, Number py, Number pu, Number pv)
    {
        xx += px * px;
        xy += px * py;
        yy += py * py;
        x += px;
        y += py;
        ux += pu * px;
        uy += pu * py;
        u += pu;
        vx += pv * px;
        vy += pv * py;
        v += pv;
    }
};

template <class Number>
struct HomographySums {
    Number xx{}, xy{}, yy{}, x{}, y{};
    Number ux{}, uy{}, u{}, uxx{}, uxy{}, uyy{};
    Number vx{}, vy{}, v{}, vxx{}, vxy{}, vyy{};
    Number qx{}, qy{}, qxx{}, qxy{}, qyy{}; // q = u * u + v * v

    // pux is pu * px and so on, in a precision of the caller's choice.
    void add(Number px, Number py, Number pu, Number pv, Number pux, Number puy, Number pvx, Number pvy)
    {
        xx += px * px;
        xy += px * py;
        yy += py * py;
        x += px;
        y += py;
        ux += pux;
        uy += puy;
        u += pu;
        uxx += px * pux;
        uxy += px * puy;
        uyy += py * puy;
        vx += pvx;
        vy += pvy;
        v += pv;
        vxx += px * pvx;
        vxy += px * pvy;
        vyy += py * pvy;
        qx += pu * pux + pv * pvx;
        qy += pu * puy + pv * pvy;
        qxx += pux * pux + pvx * pvx;
        qxy += pux * puy + pvx * pvy;
        qyy += puy * puy + pvy * pvy;
    }

    void add(Number px, Number py, Number pu, Number pv)
    {
        add(px, py, pu, pv, pu * px, pu * py, pv * px, pv * py);
    }
};

// The normal equations for the first 8 elements of a homography whose last one is 1: the upper triangle, and
// the right-hand side.
template <class Number>
struct HomographyEquations {
    Number left[8][8] = {};
    Number right[8];

    HomographyEquations(const HomographySums<Number>& s, Number n)
        : left{{s.xx, s.xy, s.x, 0, 0, 0, -s.uxx, -s.uxy}, {0, s.yy, s.y, 0, 0, 0, -s.uxy, -s.uyy},
               {0, 0, n, 0, 0, 0, -s.ux, -s.uy},           {0, 0, 0, s.xx, s.xy, s.x, -s.vxx, -s.vxy},
               {0, 0, 0, 0, s.yy, s.y, -s.vxy, -s.vyy},    {0, 0, 0, 0, 0, n, -s.vx, -s.vy},
               {0, 0, 0, 0, 0, 0, s.qxx, s.qxy},           {0, 0, 0, 0, 0, 0, 0, s.qyy}},
          right{s.ux, s.uy, s.u, s.vx, s.vy, s.v, -s.qx, -s.qy}
    {
    }
};

template <class Number>
Number affineError(const float* affine, Number x, Number y, Number u, Number v)
{
    const Number ex = affine[2] + (affine[0] * x + affine[1] * y) - u;
    const Number ey = affine[5] + (affine[3] * x + affine[4] * y) - v;
    return ex * ex + ey * ey;
}

// Both are squared and larger by W * W than those of the plane.
template <class Number>
struct HomographyError {
    Number error, limit;

    HomographyError(const float* h, float threshold, Number x, Number y, Number u, Number v)
    {
        const Number w = h[8] + (h[6] * x + h[7] * y);
        const Number ex = h[2] + (h[0] * x + h[1] * y) - w * u;
        const Number ey = h[5] + (h[3] * x + h[4] * y) - w * v;
        error = ex * ex + ey * ey;
        limit = w * (w * threshold);
    }
};

} // namespace nmb
