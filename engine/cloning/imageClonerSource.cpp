#include "engine/cloning/imageCloner.h"

// The OpenCL kernel that computes what Membrane does on the processor: one pixel for each work item. Macros
// in the build options tune it for a device:
//
//     SWAP_XY          dimension 0 of the work items runs along x, not along y
//     FAST_MATH        uses native functions, which are less exact
//     VECTOR           computes cosines and sines with dot()
//     MEM_TO_REG       copies each seam point into variables before it is used
//     LOAD_EARLY       reads the object's pixel before the loop over the seam, not after it
//     PREFETCH         prefetches the object's pixel, unless it is read early
//     NO_RETURN        skips pixels outside the region by a branch, not by an early return
//     T_CYCLIC         gives each work item a second pixel: x plus the number of work items along x
//     TILE_LOCAL_MEM   copies the seam into local memory, in chunks that the work items of a group share
//     RUN_SIMPLIFIED   weights seam points by their inverse squared distance, not by mean-value coordinates
const char* const TARU::imageClonerSource = R"(
#define CLONE_LARGE_INF 100000000.0f
#define CLONE_SMALL_INF 0.00000001f
#define __ABS(a) ((a) < 0 ? -(a) : (a))
#define __MAXX(a, b) ((a) > (b) ? (a) : (b))
#define __MINN(a, b) ((a) < (b) ? (a) : (b))

#ifdef FAST_MATH
#define DIVIDE(a, b) native_divide(a, b)
#define LIMIT(a) clamp(a, 0.0f, 255.0f)
#else
#define DIVIDE(a, b) ((a) / (b))
#define LIMIT(a) __MAXX(0.0f, __MINN(255.0f, a))
#endif

#if defined SWAP_XY || defined RUN_SIMPLIFIED
#define ALONG_X 0
#define ALONG_Y 1
#else
#define ALONG_X 1
#define ALONG_Y 0
#endif

/* Adds a colour difference to the object's pixel, saturates and truncates. The tolerance keeps a whole number
   that rounding errors have made slightly smaller. */
uchar4 shifted(uchar4 from, float4 colour)
{
    const float tolerance = 1.0f / 64;
    return (uchar4)((uchar)LIMIT(from.x + colour.x + tolerance), (uchar)LIMIT(from.y + colour.y + tolerance),
                    (uchar)LIMIT(from.z + colour.z + tolerance), 255);
}

#ifdef RUN_SIMPLIFIED

float4 membrane(int x, int y, global const int2* seam, global const float4* dColor, int numBdPoints)
{
    float4 colour = 0;
    float weights = 0;
    for (int i = 0; i < numBdPoints; ++i) {
        const float2 toPixel = (float2)(x - seam[i].x, y - seam[i].y);
        const float square = toPixel.x * toPixel.x + toPixel.y * toPixel.y;
        const float weight = square > 0 ? native_recip(square) : 1;
        colour += weight * dColor[i];
        weights += weight;
    }
    return native_divide(colour, (float4)(weights));
}

#else

/* Returns the unit vector from a seam point to the pixel in x and y, and 1 / their distance in z. */
float3 look(int x, int y, int2 seam)
{
    const float2 toPixel = (float2)(x - seam.x, y - seam.y);
    const float square = toPixel.x * toPixel.x + toPixel.y * toPixel.y;
#ifdef FAST_MATH
    const float near = square > 0 ? native_rsqrt(square) : CLONE_LARGE_INF;
#else
    const float near = square > 0 ? 1 / native_sqrt(square) : CLONE_LARGE_INF;
#endif
    return (float3)(toPixel.x * near, toPixel.y * near, near);
}

/* The tangent of half the angle between two unit vectors: (1 - cos) / sin for obtuse angles, sin / (1 + cos)
   for others, so that the subtraction never cancels. */
float halfTangent(float3 a, float3 b)
{
#ifdef VECTOR
    const float cosine = dot(a.xy, b.xy), sine = __ABS(dot(a.yx, (float2)(b.x, -b.y)));
#else
    const float cosine = a.x * b.x + a.y * b.y, sine = __ABS(a.y * b.x - a.x * b.y);
#endif
    return cosine < 0 ? DIVIDE(1 - cosine, __MAXX(sine, CLONE_SMALL_INF)) : DIVIDE(sine, 1 + cosine);
}

/* The state of the loop over the seam. A point's weight needs the angles to both neighbours, so each point is
   added when the next one is known. */
typedef struct {
    float3 last;   /* look() of the latest point, which isn't added yet */
    float tangent; /* of half the angle between the directions to this point and to the one before */
    float4 colour; /* the sum of the weighted colour differences */
    float weights;
} Chain;

void finishPoint(Chain* chain, float tangent, float4 colour)
{
    const float near = chain->last.z;
    const float weight = near >= CLONE_LARGE_INF ? 1 : (chain->tangent + tangent) * near;
    chain->colour += weight * colour;
    chain->weights += weight;
}

void goTo(Chain* chain, float3 next, float4 colourOfLast)
{
    const float tangent = halfTangent(chain->last, next);
    finishPoint(chain, tangent, colourOfLast);
    chain->last = next;
    chain->tangent = tangent;
}

float4 mean(const Chain* chain)
{
    return chain->colour * DIVIDE(1.0f, chain->weights);
}

#ifndef TILE_LOCAL_MEM
float4 membrane(int x, int y, global const int2* seam, global const float4* dColor, int numBdPoints)
{
    const int n = numBdPoints - 1;
    const float3 first = look(x, y, seam[0]);
    const float closing = halfTangent(first, look(x, y, seam[n]));
    Chain chain = {first, closing, 0, 0};
    for (int i = 0; i < n; ++i) {
#ifdef MEM_TO_REG
        const int2 next = seam[i + 1];
        const float4 colour = dColor[i];
        goTo(&chain, look(x, y, next), colour);
#else
        goTo(&chain, look(x, y, seam[i + 1]), dColor[i]);
#endif
    }
    finishPoint(&chain, closing, dColor[n]);
    return mean(&chain);
}
#endif

#endif

#ifdef TILE_LOCAL_MEM

kernel void imageCloning(global const int2* seam, global const float4* dColor, global const uchar* maskImage,
                         int2 imageSize, int numBdPoints, global const uchar4* sData, global uchar4* tData,
                         local int2* local_seam, local float4* local_dColor, int num_elements_in_local_mem)
{
    const int x = get_global_id(ALONG_X), y = get_global_id(ALONG_Y), pos = y * imageSize.x + x;
    const int own = get_local_id(ALONG_Y) * get_local_size(ALONG_X) + get_local_id(ALONG_X);
    const int all = get_local_size(0) * get_local_size(1);
    const int n = numBdPoints - 1;
    /* Work items without a pixel to paint go on too: they help to copy the seam, and every one must reach
       the barriers. */
    const bool computes = x < imageSize.x && y < imageSize.y && maskImage[pos] >= 2;

    local int2 firstSeam, lastSeam;
    local float4 lastColor;
    if (own == 0) {
        firstSeam = seam[0];
        lastSeam = seam[n];
        lastColor = dColor[n];
    }
    barrier(CLK_LOCAL_MEM_FENCE);
    const float3 first = look(x, y, firstSeam);
    const float closing = halfTangent(first, look(x, y, lastSeam));
    Chain chain = {first, closing, 0, 0};
    for (int read = 0; read < n; read += num_elements_in_local_mem) {
        const int count = __MINN(num_elements_in_local_mem, n - read);
        for (int i = own; i < count; i += all) {
            local_seam[i] = seam[1 + read + i];
            local_dColor[i] = dColor[read + i];
        }
        barrier(CLK_LOCAL_MEM_FENCE);
        if (computes)
            for (int i = 0; i < count; ++i)
                goTo(&chain, look(x, y, local_seam[i]), local_dColor[i]);
        barrier(CLK_LOCAL_MEM_FENCE);
    }
    if (computes) {
        finishPoint(&chain, closing, lastColor);
        tData[pos] = shifted(sData[pos], mean(&chain));
    }
}

#else

void paint(int x, int y, global const int2* seam, global const float4* dColor, global const uchar* maskImage,
           int2 imageSize, int numBdPoints, global const uchar4* sData, global uchar4* tData)
{
    const int pos = y * imageSize.x + x;
#ifdef NO_RETURN
    if (x < imageSize.x && y < imageSize.y && maskImage[pos] >= 2) {
#else
    if (x >= imageSize.x || y >= imageSize.y || maskImage[pos] < 2)
        return;
    {
#endif
#ifdef LOAD_EARLY
        const uchar4 from = sData[pos];
#endif
        const float4 colour = membrane(x, y, seam, dColor, numBdPoints);
#ifndef LOAD_EARLY
#ifdef PREFETCH
        prefetch(&sData[pos], 1);
#endif
        const uchar4 from = sData[pos];
#endif
        tData[pos] = shifted(from, colour);
    }
}

kernel void imageCloning(global const int2* seam, global const float4* dColor, global const uchar* maskImage,
                         int2 imageSize, int numBdPoints, global const uchar4* sData, global uchar4* tData)
{
    const int x = get_global_id(ALONG_X), y = get_global_id(ALONG_Y);
    paint(x, y, seam, dColor, maskImage, imageSize, numBdPoints, sData, tData);
#ifdef T_CYCLIC
    paint(x + get_global_size(ALONG_X), y, seam, dColor, maskImage, imageSize, numBdPoints, sData, tData);
#endif
}

#endif
)";
