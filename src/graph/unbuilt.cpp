// Bodies that somebody calls but that nobody has built yet.
#include "core/unbuilt.h"

#include <type_traits>

#include "graph/batch2d.h"
#include "graph/bitmap.h"
#include "graph/display.h"
#include "graph/gpu_buffer.h"
#include "graph/gpu_queue.h"
#include "graph/lazy_image.h"
#include "graph/movie.h"
#include "graph/pixels.h"
#include "graph/shader.h"
#include "graph/sprite.h"
#include "graph/svg.h"
#include "graph/thick_polyline.h"
#include "graph/variants.h"

// batch2d.h
void AppendToBatch(std::span<const BatchVertex>, std::span<const int>) { UNBUILT(); }
void FlushSpriteBatch() { UNBUILT(); }
void FlushBatchAndSetTexture(ALLEGRO_BITMAP*) { UNBUILT(); }
void BatchSpriteQuad(const AtlasSprite*, float, float, float, float, float) { UNBUILT(); }
void BatchSpriteQuadTinted(const AtlasSprite*, float, float, float, float, float, const Color&) { UNBUILT(); }
void BatchSpriteNatural(const AtlasSprite*, float, float, float) { UNBUILT(); }
void BatchSpriteScaled(const AtlasSprite*, float, float, float, float) { UNBUILT(); }
void BatchSpriteScaledTinted(const AtlasSprite*, float, float, float, const Color&) { UNBUILT(); }
void BatchSpriteScaledTintedAtDepth(const AtlasSprite*, float, float, float, float, float, const Color&) { UNBUILT(); }
void BatchSpriteSized(const AtlasSprite*, float, float, float, float) { UNBUILT(); }
void BatchSpriteSizedTinted(const AtlasSprite*, float, float, float, float, const Color&) { UNBUILT(); }
void BatchSpriteAt(const AtlasSprite*, float, float, float) { UNBUILT(); }
void BatchSpriteAtDepth(const AtlasSprite*, float, float, float, float) { UNBUILT(); }
void BatchAtlasSpriteTinted(const AtlasSprite*, const Color&, float, float, float, float, float) { UNBUILT(); }
void BatchBitmap(ALLEGRO_BITMAP*, float, float, float) { UNBUILT(); }
void BatchBitmapQuad(ALLEGRO_BITMAP*, float, float, float, float, float) { UNBUILT(); }
void BatchBitmapQuadTinted(ALLEGRO_BITMAP*, const Color&, float, float, float, float, float) { UNBUILT(); }
void BatchFilledRect(float, float, float, float, const Color&, float) { UNBUILT(); }
void BatchRectOutline(float, float, float, float, const Color&, float, float) { UNBUILT(); }
void BatchShadedRect(float, float, float, float, const Color&, const Color&) { UNBUILT(); }
void BatchShadedRectAtDepth(float, float, float, float, float, const Color&, const Color&) { UNBUILT(); }
void BatchGradientRectHorizontal(float, float, float, float, const Color&, const Color&, float) { UNBUILT(); }
void BatchGradientRectVertical(float, float, float, float, const Color&, const Color&, float) { UNBUILT(); }
void BatchRoundedRect(float, float, float, float, float, const Color&) { UNBUILT(); }
void BatchRoundedRect(float, float, float, float, float, float, const Color&, float) { UNBUILT(); }
void BatchPatternRect(LazyImage*, float, float, float, float, const Color&, float, float) { UNBUILT(); }
void BatchGradientPanel(float, float, float, float, float, float, const Color&, const Color&, ALLEGRO_BITMAP*) {
    UNBUILT();
}
void BatchGlowFrame(float, float, float, float, float, const Color&, float) { UNBUILT(); }
void BatchOuterGlowFrame(float, float, float, float, float, const Color&, float) { UNBUILT(); }
void BatchGlow(float, float, float, float, const Color&, float) { UNBUILT(); }
void BatchTriangle(float, float, float, float, float, float, const Color&, float) { UNBUILT(); }
void BatchFadingTriangle(float, float, float, float, float, float, float, const Color&) { UNBUILT(); }
void BatchThickLine(float, float, float, float, const Color&, float, float) { UNBUILT(); }
void BatchThickLineGradient(float, float, float, float, const Color&, const Color&, float, float) { UNBUILT(); }
void BatchArrowHead(float, float, float, float, float, float, float, const Color&, const Color&) { UNBUILT(); }
void BatchDart(float, float, float, float, float, float, float, const Color&) { UNBUILT(); }
void BatchSoftDiamond(float, float, float, float, const Color&) { UNBUILT(); }
void BatchFilledCircle(float, float, float, const Color&, float) { UNBUILT(); }
void DrawFilledCircle(float, float, float, const Color&) { UNBUILT(); }
void BatchSoftDisc(float, float, float, float, const Color&, float) { UNBUILT(); }
void BatchSoftRing(float, float, float, float, const Color&, float) { UNBUILT(); }
void BatchSoftEllipseRing(float, float, float, float, float, const Color&, float) { UNBUILT(); }
void BatchEllipseRing(float, float, float, float, float, const Color&, float) { UNBUILT(); }
void BatchEllipseSector(float, float, float, float, float, float, float, const Color&, float, float) { UNBUILT(); }
void BatchArcBand(float, float, float, float, float, float, const Color&, const Color&, float, bool) { UNBUILT(); }
void BatchExtenderBandUp(LazyImage*, const Color&, float, float, float) { UNBUILT(); }
void BatchExtenderBandDown(LazyImage*, const Color&, float, float, float) { UNBUILT(); }
void ClearLineBatch() { UNBUILT(); }
void AddLineToBatch(float, float, float, float, const Color&) { UNBUILT(); }
void BatchLine(float, float, float, float, const Color&, const Color&) { UNBUILT(); }
void FlushLineBatch() { UNBUILT(); }
void RotateAndTranslatePoints(float*, float*, int, float, float, float) { UNBUILT(); }

// bitmap.h
ALLEGRO_BITMAP* CreateVideoBitmap(int, int, int) {
    UNBUILT();
    return {};
}
ALLEGRO_BITMAP* CreateBitmapWithFallback(int, int, int) {
    UNBUILT();
    return {};
}
void DestroyVideoBitmap(ALLEGRO_BITMAP*) { UNBUILT(); }
void SetVideoMemoryBudget(int) { UNBUILT(); }
ALLEGRO_BITMAP* MakeBitmap(const Pixels&, bool) {
    UNBUILT();
    return {};
}
Pixels ReadBitmapPixels(ALLEGRO_BITMAP*) {
    UNBUILT();
    return {};
}
bool WriteBitmapPixels(ALLEGRO_BITMAP*, const Pixels&, bool) {
    UNBUILT();
    return {};
}
void UpdateMipmaps(ALLEGRO_BITMAP*) { UNBUILT(); }
int CopyBitmapPixels(ALLEGRO_BITMAP*, ALLEGRO_BITMAP*, int, int) {
    UNBUILT();
    return {};
}
bool ResizeBitmap(ALLEGRO_BITMAP*, ALLEGRO_BITMAP*) {
    UNBUILT();
    return {};
}
void ApplyContrast(ALLEGRO_BITMAP*, int) { UNBUILT(); }
void BuildAlphaMask(std::vector<uint8_t>&, ALLEGRO_BITMAP*, int, int) { UNBUILT(); }

// display.h
bool CreateDisplay(int, int, bool) {
    UNBUILT();
    return {};
}
void DestroyDisplay() { UNBUILT(); }
ALLEGRO_DISPLAY* GetDisplay() {
    UNBUILT();
    return {};
}
UIScaleFactors ComputeUIScale(int, int) {
    UNBUILT();
    return {};
}
void SetDisplaySize(int, int) { UNBUILT(); }
void RegisterGpuResources(const std::string&, std::function<void()>, std::function<void()>) { UNBUILT(); }
void UnregisterGpuResources(const std::string&) { UNBUILT(); }
void ReleaseGraphicsForDeviceReset() { UNBUILT(); }
void FreeRenderResources() { UNBUILT(); }
void CreateRenderResources() { UNBUILT(); }
void SetClipRect(float, float, float, float) { UNBUILT(); }
void SetClipRect() { UNBUILT(); }
void SetBlendMode(BlendMode) { UNBUILT(); }
void ResetDrawingState() { UNBUILT(); }

// gpu_buffer.h
void DrawGpuTriangles(GpuBuffer&, GpuBuffer&, int, int) { UNBUILT(); }

// gpu_queue.h
void SetMainThread() { UNBUILT(); }
bool IsMainThread() {
    UNBUILT();
    return {};
}
void HandToMainThread(std::function<void()>) { UNBUILT(); }
bool RunOnMainThread(const std::function<void()>&) {
    UNBUILT();
    return {};
}
void RunGpuQueue(double) { UNBUILT(); }
void DrainGpuQueue() { UNBUILT(); }
void CloseGpuQueue() { UNBUILT(); }
int CountGpuTasks() {
    UNBUILT();
    return {};
}

// lazy_image.h
LazyImage* GetLazyImage(const std::string&) {
    UNBUILT();
    return {};
}
LoadedImage* AcquireLazyImage(LazyImage*) {
    UNBUILT();
    return {};
}
ALLEGRO_BITMAP* GetLoadedImageBitmap(LoadedImage*) {
    UNBUILT();
    return {};
}
ALLEGRO_BITMAP* GetLazyImageBitmap(LazyImage*) {
    UNBUILT();
    return {};
}
void GetLazyImageSize(LazyImage*, int&, int&) { UNBUILT(); }
void MakeLazyImageMipmapped(LazyImage*, bool) { UNBUILT(); }
ALLEGRO_LOCKED_REGION* LockLoadedImage(LoadedImage*, int, int) {
    UNBUILT();
    return {};
}
void UnlockLoadedImage(LoadedImage*) { UNBUILT(); }
void PrepareLazyImages(const std::string*, int) { UNBUILT(); }
void SetImageMemoryBudget(int64_t) { UNBUILT(); }
int64_t GetImageMemoryUsed() {
    UNBUILT();
    return {};
}
void TrimLazyImages() { UNBUILT(); }
void EvictLazyImage(LazyImage*) { UNBUILT(); }
void EvictAllLazyImages() { UNBUILT(); }
void LockImageCache() { UNBUILT(); }
void UnlockImageCache() { UNBUILT(); }
void DrawLazyImageQuad(LazyImage*, float, float, float, float, float) { UNBUILT(); }
void DrawLazyImageStretched(LazyImage*, float, float, float, float, float, const Color&) { UNBUILT(); }
void DrawLazyImageRegion(LazyImage*, float, float, float, float, float, float, float, float, float, const Color&) {
    UNBUILT();
}
void ReadImageSizeCache() { UNBUILT(); }
void WriteImageSizeCache() { UNBUILT(); }

// movie.h
const Movie* GetMovie(const std::string&) {
    UNBUILT();
    return {};
}
const AtlasSprite* GetMovieFrameForSize(const Movie*, int, float) {
    UNBUILT();
    return {};
}
void CreateMovieTable() { UNBUILT(); }
void FreeMovieTable() { UNBUILT(); }

// pixels.h
std::optional<Pixels> DecodePixels(const uint8_t*, size_t) {
    UNBUILT();
    return {};
}
std::optional<Pixels> LoadPixels(const std::string&) {
    UNBUILT();
    return {};
}
bool GetPictureSize(const uint8_t*, size_t, int&, int&) {
    UNBUILT();
    return {};
}
std::vector<uint8_t> EncodeWebP(const Pixels&, float) {
    UNBUILT();
    return {};
}
std::vector<uint8_t> EncodePng(const Pixels&) {
    UNBUILT();
    return {};
}
void MultiplyByOpacity(Pixels&) { UNBUILT(); }
Pixels ResizePixels(const Pixels&, int, int) {
    UNBUILT();
    return {};
}
void ApplyContrast(Pixels&, int) { UNBUILT(); }

// shader.h
Shader* CreateShader(const char*, const char*) {
    UNBUILT();
    return {};
}
Shader* TryCreateShader(const char*, const char*) {
    UNBUILT();
    return {};
}
void UseShader(Shader*) { UNBUILT(); }
Shader* GetCurrentShader() {
    UNBUILT();
    return {};
}
void SetShaderUniform(const char*, int) { UNBUILT(); }
void SetShaderUniform(const char*, bool) { UNBUILT(); }
void SetShaderUniform(const char*, float) { UNBUILT(); }
void SetShaderUniform(const char*, const Color&) { UNBUILT(); }
void SetShaderUniform(const char*, const ALLEGRO_TRANSFORM&) { UNBUILT(); }
void SetShaderUniform(const char*, const float*, int, int) { UNBUILT(); }
void SetShaderTexture(const char*, ALLEGRO_BITMAP*, TextureUnit) { UNBUILT(); }

// sprite.h
SpriteRegion GetSpriteRegion(const AtlasSprite*) {
    UNBUILT();
    return {};
}
float GetSpriteNaturalWidth(const AtlasSprite*) {
    UNBUILT();
    return {};
}
float GetSpriteNaturalHeight(const AtlasSprite*) {
    UNBUILT();
    return {};
}
int GetSpriteWidth(const AtlasSprite*) {
    UNBUILT();
    return {};
}
int GetSpriteHeight(const AtlasSprite*) {
    UNBUILT();
    return {};
}
void DrawSprite(const AtlasSprite*, float, float) { UNBUILT(); }
void DrawSpriteQuad(const AtlasSprite*, float, float, float, float, float) { UNBUILT(); }
void DrawSpriteQuadTinted(const AtlasSprite*, float, float, float, float, float, const Color&) { UNBUILT(); }
void DrawSpriteStretched(const AtlasSprite*, float, float, float, float) { UNBUILT(); }
void DrawSpriteSized(const AtlasSprite*, float, float, float, float) { UNBUILT(); }
void DrawSpriteSizedTinted(const AtlasSprite*, float, float, float, float, const Color&) { UNBUILT(); }
void DrawSpriteSizedAtDepth(const AtlasSprite*, float, float, float, float, float) { UNBUILT(); }
void DrawSpriteSizedRotated(const AtlasSprite*, float, float, float, float, float, float) { UNBUILT(); }
void DrawSpriteRotated(const AtlasSprite*, float, float, float, float, float, float, float, const Color&) { UNBUILT(); }
void DrawSpriteRotated(const AtlasSprite*, float, float, float, float, const Color&) { UNBUILT(); }
void DrawRotatingSprite(const Movie*, float, float, float, float, float, int) { UNBUILT(); }
bool IsSpriteOpaqueAt(const AtlasSprite*, float, float, float, float, float, float) {
    UNBUILT();
    return {};
}
void MakeSpriteQuad(const AtlasSprite*, float, float, float, float, float, float, const Color&, SpriteQuadVertex[4]) {
    UNBUILT();
}

// svg.h
std::optional<SvgImage> ParseSvg(const char*, size_t) {
    UNBUILT();
    return {};
}
std::optional<SvgImage> ParseSvgFile(const std::string&) {
    UNBUILT();
    return {};
}
std::vector<SvgPoint> FlattenSvgPath(const SvgPath&, float) {
    UNBUILT();
    return {};
}
Pixels RasterizeSvg(const SvgImage&, int, int) {
    UNBUILT();
    return {};
}

// thick_polyline.h
std::vector<PolylinePoint>& ResetThickPolylineBuffer() {
    UNBUILT();
    static std::remove_cvref_t<std::vector<PolylinePoint>&> none;
    return none;
}
void BatchThickPolyline(const std::vector<PolylinePoint>&, const Color&, float, float, float, LazyImage*, bool) {
    UNBUILT();
}
void AppendThickPolyline(const MapStruct*, const std::vector<PolylinePoint>&, const Color&, float, float, float,
                         LazyImage*, bool) {
    UNBUILT();
}

// variants.h
const AtlasSprite* GetImageVariant(const ImageVariants*, int) {
    UNBUILT();
    return {};
}
const Movie* GetMovieVariant(const MovieVariants*, int) {
    UNBUILT();
    return {};
}
bool IsVariantFile(const std::string&) {
    UNBUILT();
    return {};
}

UIScaleFactors UIScale;
Size2 DisplaySize;
bool VirtualCoordinates;
int64_t VideoMemoryUsed, VideoMemoryBudget;
int VideoBitmapCount, MapContrast;
bool VideoMemoryExhausted, MipmapsForAllImages;
Batch2D SpriteBatch;
ShaderTable ShaderSet;
ImageVariants::ImageVariants(const std::string&, bool) { UNBUILT(); }
MovieVariants::MovieVariants(const std::string&, bool) { UNBUILT(); }
void BatchPointerArrow(float, float, float, float, float, float, float, const Color&) { UNBUILT(); }
ImageVariants ImageVariantsFromMovieFrame(const MovieVariants&, int) {
    UNBUILT();
    return {};
}
