/*
 * Turns the drawables and attributes that a W2D reader reports into objects of a vector. The
 * callbacks of drawables first filter out what is hidden, transparent or part of a preview, and
 * then Always hands the object to its handler and keeps the result in the context's status.
 * Handlers of attributes leave pen, layer and link in the context, where the drawables after them
 * find them. A drawable becomes a record that Add checks and puts into the vector; only then can
 * it be rotated or linked, since both need its handle.
 */
#include "Common/DrawingActions.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "Common/LineStyles.h"
#include "Common/TextAngles.h"
#include "Common/TextFaces.h"
#include "Common/W2dStream.h"
#include "Common/limits.h"
#include "dwf/XAML/drawables/shapes.h"
#include "dwf/duzizu/drawables/ellipse.h"
#include "dwf/duzizu/drawables/image.h"
#include "dwf/duzizu/drawables/polyline.h"
#include "dwf/duzizu/drawables/polytriangle.h"
#include "dwf/duzizu/drawables/text.h"
#include "dwf/duzizu/rendition.h"
#include "dwfcore/Truncate.h"
#include "platform/text/unicode.h"

namespace dwffilter {
namespace {

// What an action works with. The rendition is const because its other accessors mark members as changed.
struct Drawing {
    // Handlers get a const Drawing and still change the context through this reference. That is
    // how an attribute reaches the drawables that follow it.
    LoadContext& context;
    const WT_Rendition& rendition;
    ImageDecodeFunction decodeImage;
};

// The quotient is a double, so a large angle can't overflow. Half of full_turn gives 180.
constexpr double Degrees(uint32_t angle) { return angle * (360.0 / WT_Ellipse::full_turn); }
constexpr Point3 PointOf(WT_Logical_Point point) { return {double(point.x), double(point.y), 0, 0}; }

// Red goes into the lowest byte: r 255, g 128, b 0 gives 0x0080FF. The alpha is dropped here, so
// areas that can't be seen have to be held back earlier, by UnlessTransparent.
RastiqColor ColorOf(const WT_Color& color) {
    const WT_Color_RGBA rgba = color.rgba();
    return rgba.r | rgba.g << 8 | rgba.b << 16;
}

// ---- Records ----

std::span<Point3> CopyW2dPoints(LoadContext& context, std::span<const WT_Logical_Point> source) {
    // The points go into a buffer of the context. Callers ask admitPoints first, so that a list
    // that is too long is refused before it is copied.
    const std::span<Point3> points = context.points.take(source.size());
    std::ranges::transform(source, points.begin(), PointOf);
    return points;
}

// A weight of 0 or 1 gets a real width of 0, which no later scaling can widen. A weight of 5 sets
// both widths to 5.
void FillPen(Pen& pen, const Drawing& drawing) {
    const int32_t weight = drawing.context.penWeight;
    pen.style = drawing.context.penStyle;
    pen.width = weight;
    pen.widthY = 0;
    pen.realWidth = weight > 1 ? weight : 0;
    pen.color = ColorOf(drawing.rendition.color());
}

// The kernel's hatch that comes nearest to the pattern in force; none for a solid fill.
std::optional<int32_t> HatchOf(const WT_Rendition& rendition) {
    // The user's hatch comes before the user's fill pattern, and both before the numbered
    // patterns. Only the first line's angle is looked at; a second line merely makes the hatch a
    // cross.
    if (const auto& lines = rendition.user_hatch_pattern().patterns(); !lines.empty()) {
        const double angle = lines[0]->angle;  // in radians
        // Doubling the angle makes a direction and its opposite equal. The limit lies at 22.5
        // degrees from either axis: 10 degrees gives a sine of 0.34 and is horizontal, 80 degrees
        // is vertical by its negative cosine, 45 is rising and 135 falling.
        const bool isSlanted = std::abs(std::sin(2 * angle)) > std::numbers::sqrt2 / 2;
        if (lines.size() > 1) return isSlanted ? VECTIQ_HATCH_DIAGONAL_CROSS : VECTIQ_HATCH_CROSS;
        if (isSlanted) return std::sin(2 * angle) > 0 ? VECTIQ_HATCH_RISING : VECTIQ_HATCH_FALLING;
        return std::cos(2 * angle) > 0 ? VECTIQ_HATCH_HORIZONTAL : VECTIQ_HATCH_VERTICAL;
    }
    // The pattern's own dots are not looked at; whatever they show, the area gets this one hatch.
    if (rendition.user_fill_pattern().fill_pattern()) return VECTIQ_HATCH_DIAGONAL_CROSS;
    switch (rendition.fill_pattern().pattern_id()) {
        case WT_Fill_Pattern::Horizontal_Bars: return VECTIQ_HATCH_HORIZONTAL;
        case WT_Fill_Pattern::Vertical_Bars: return VECTIQ_HATCH_VERTICAL;
        case WT_Fill_Pattern::Slant_Left: return VECTIQ_HATCH_FALLING;
        case WT_Fill_Pattern::Slant_Right: return VECTIQ_HATCH_RISING;
        case WT_Fill_Pattern::Checkerboard:
        case WT_Fill_Pattern::Square_Dots: return VECTIQ_HATCH_CROSS;
        case WT_Fill_Pattern::Crosshatch:
        case WT_Fill_Pattern::Diamonds:
        case WT_Fill_Pattern::User_Defined: return VECTIQ_HATCH_DIAGONAL_CROSS;
        // Without a hatch FillArea keeps the solid brush, and a triangle strip is drawn as single
        // triangles.
        default: return {};
    }
}

// REQUIRES: the pen is filled.
void FillBrush(ObjectRecord& record, int32_t style = VECTIQ_BRUSH_SOLID) {
    record.brush.style = style;
    // Outline and fill share one colour, which is why the pen has to come first.
    record.brush.color = record.pen.color;
}

// A hatched area gets a thin outline, which shows where the area is smaller than the hatch, and is what can be saved.
void FillArea(ObjectRecord& record, const WT_Rendition& rendition) {
    FillBrush(record);
    const std::optional<int32_t> hatch = HatchOf(rendition);
    if (!hatch) return;
    // The hatch keeps the colour that FillBrush has set above.
    record.brush.style = VECTIQ_BRUSH_HATCHED;
    record.brush.hatch = *hatch;
    record.pen.style = VECTIQ_PEN_SOLID;
    record.pen.realWidth = 0;
}

// With the current pen, and hollow.
ObjectRecord NewRecord(const Drawing& drawing, int32_t type, std::span<Point3> points) {
    ObjectRecord record;
    Vectiq_InitObjectRecord(&record);
    record.type = type;
    // The record only refers to the caller's points, so these have to live until it has been
    // added. A caller may still move them up to then.
    record.points = points.data();
    record.pointCount = static_cast<int32_t>(points.size());
    FillPen(record.pen, drawing);
    return record;
}

// The one way into the vector for the handlers here. The allowance is checked first, so a refused
// object is neither noted for the ground nor added. Effort has to be spent before this call to
// count for the object at hand.
int Add(LoadContext& context, const ObjectRecord& record, ObjectHandle& object) {
    FLT_TRY(context.allowance.check(context.vector));
    context.ground.note(record);
    FLT_TRY(Vectiq_AddObject(context.vector, &context.layers.current, record.type, &record, &object));
    // Set once; later objects leave it alone.
    if (!context.firstObject) context.firstObject = object;
    return FLT_SUCCESS;
}

int Rotate(LoadContext& context, ObjectHandle object, double degrees, const Point3& center) {
    const Point3 angles{0, 0, degrees, 0};
    return Vectiq_RotateObject(context.vector, &angles, object, &center, 0);
}

bool FillLinkRecord(LinkRecord& link, std::u16string_view address) {
    // An address over the limit is not cut, since a shortened one would lead elsewhere. The object
    // is then kept without a link.
    if (address.size() > limits::kLinkAddressChars) return false;
    link = {};
    unicode::set_field(link.address, address);
    return true;
}

// The first object after a URL gets a link record of its own, and those after it share that one
// through `linked`. Only the new record costs effort.
int AttachCurrentLink(LoadContext& context, ObjectHandle object) {
    if (!context.url) return FLT_SUCCESS;
    if (context.linked) return Vectiq_ShareLink(context.vector, object, context.linked);
    LinkRecord link;
    if (!FillLinkRecord(link, context.url->address().units())) return FLT_SUCCESS;
    FLT_TRY(Vectiq_AttachLink(context.vector, object, &link));
    const char16_t* name = context.url->friendly_name().unicode();
    // Without a friendly name the address itself serves as the name.
    FLT_TRY(Vectiq_SetLinkName(context.vector, object, name ? name : link.address));
    context.allowance.spendEffort(limits::kLinkEffort);
    context.linked = object;
    return FLT_SUCCESS;
}

// ---- Lines and polygons ----

int AddLines(LoadContext& context, const ObjectRecord& record, bool withLink = true) {
    ObjectHandle object;
    FLT_TRY(Add(context, record, object));
    // Set as soon as the object is in the vector, before the link is tried. From here on a drawing
    // that breaks off is shown as far as it goes.
    context.drawn = true;
    return withLink ? AttachCurrentLink(context, object) : FLT_SUCCESS;
}

int OnW2dPolyline(const WT_Polyline& line, const Drawing& drawing) {
    const int32_t count = line.count();
    if (count < 1) return FLT_SUCCESS;
    FLT_TRY(drawing.context.allowance.admitPoints(drawing.context.vector, count));
    // The kernel has types of its own for one point and for two, so the count decides which is
    // used.
    const int32_t type = count == 1 ? VECTIQ_POINT : count == 2 ? VECTIQ_LINE : VECTIQ_POLYLINE;
    return AddLines(drawing.context, NewRecord(drawing, type, CopyW2dPoints(drawing.context, line.points())));
}

int OnW2dPolygon(const WT_Polygon& polygon, const Drawing& drawing) {
    if (polygon.count() < 2) return FLT_SUCCESS;
    FLT_TRY(drawing.context.allowance.admitPoints(drawing.context.vector, polygon.count()));
    ObjectRecord record = NewRecord(drawing, VECTIQ_POLYGON, CopyW2dPoints(drawing.context, polygon.points()));
    FillArea(record, drawing.rendition);
    record.fillRule = polygon.is_winding() ? VECTIQ_FILL_WINDING : VECTIQ_FILL_ALTERNATE;
    return AddLines(drawing.context, record);
}

int OnW2dPolytriangle(const WT_Polytriangle& strip, const Drawing& drawing) {
    if (strip.count() < 3) return FLT_SUCCESS;
    std::span points = strip.points();
    // The strip of a closed outline has a point twice, and the triangle that this adds would darken a small area.
    if (points.size() > 3 && points[0] == points[1]) points = points.subspan(1);
    // In a strip a b c a the second triangle, b c a, covers the first once more, so only a b c is
    // kept.
    if (points.size() == 4 && points.front() == points.back()) points = points.first(3);
    if (points.size() > 3 && HatchOf(drawing.rendition)) {
        // As a whole, or the outlines of the triangles would cross the hatch.
        WT_Polygon area;
        // The points of a strip go to and fro between its two sides, while an outline runs along
        // one side and back along the other. Each point therefore moves to its place in that
        // order. OnW2dPolygon then asks the allowance itself, which is why this branch does not.
        const std::span outline = area.overwrite(points.size());
        for (size_t i = 0; i < points.size(); ++i) outline[xaml::place_in_outline(i, points.size())] = points[i];
        return OnW2dPolygon(area, drawing);
    }
    FLT_TRY(drawing.context.allowance.admitPoints(drawing.context.vector, points.size()));
    // All points are copied once, but the record covers just the first three of them.
    ObjectRecord triangle = NewRecord(drawing, VECTIQ_POLYGON, CopyW2dPoints(drawing.context, points).first(3));
    FillArea(triangle, drawing.rendition);
    // The record's window moves on by one point for each triangle, so nothing is copied again.
    // Five points start `left` at 3 and give the triangles 0 1 2, 1 2 3 and 2 3 4. The last one,
    // with `left` at 1, takes the link.
    for (size_t left = points.size() - 2; left > 0; --left, ++triangle.points) {
        FLT_TRY(AddLines(drawing.context, triangle, left == 1));
    }
    return FLT_SUCCESS;
}

// ---- Ellipses ----

struct Arc {
    double start, sweep;

    // The start counts too: an ellipse from 90 to 90 degrees sweeps 360 but is still added as an
    // arc. The tolerance takes up what is lost in converting the angles.
    bool whole() const { return std::abs(start) < 0.1 && std::abs(sweep - 360) < 0.1; }
};

// The sweep is above 0 and at most 360. REQUIRES: 0 <= start < 360, 0 <= end.
Arc NormaliseArcAngles(double start, double end) {
    // Adding 360 keeps the dividend above 0. From 350 to 10 the sum is 20, which is the sweep;
    // equal angles, and 0 to 360 as well, leave a remainder of 0 and stand for the full turn.
    const double sweep = std::fmod(end - start + 360, 360);
    return {start, sweep == 0 ? 360 : sweep};
}

// Only a whole ellipse is filled, and only an outline is tilted.
int AddEllipse(const WT_Ellipse& ellipse, const Drawing& drawing, bool filled) {
    const Arc arc = NormaliseArcAngles(Degrees(ellipse.start()), Degrees(ellipse.end()));
    const bool round = ellipse.major() == ellipse.minor();
    // Spent ahead of Add, whose check then counts this curve as well.
    drawing.context.allowance.spendEffort(limits::kCurveEffort);
    const int32_t wholeType = round ? VECTIQ_CIRCLE : VECTIQ_ELLIPSE;
    const int32_t partType = !round ? VECTIQ_ELLIPTICAL_ARC : filled ? VECTIQ_CHORD : VECTIQ_ARC;

    Point3 center = PointOf(ellipse.centre());
    ObjectRecord record = NewRecord(drawing, arc.whole() ? wholeType : partType, {&center, 1});
    record.radiusX = ellipse.major();
    record.radiusY = ellipse.minor();
    if (arc.whole()) {
        filled ? FillArea(record, drawing.rendition) : FillBrush(record, VECTIQ_BRUSH_HOLLOW);
    } else {
        record.startAngle = arc.start;
        record.sweepAngle = arc.sweep;
    }

    ObjectHandle object;
    FLT_TRY(Add(drawing.context, record, object));
    if (!filled && !round) FLT_TRY(Rotate(drawing.context, object, Degrees(ellipse.tilt()), center));
    return AttachCurrentLink(drawing.context, object);
}

int OnW2dFilledEllipse(const WT_Filled_Ellipse& ellipse, const Drawing& drawing) {
    return AddEllipse(ellipse, drawing, true);
}

int OnW2dOutlineEllipse(const WT_Outline_Ellipse& ellipse, const Drawing& drawing) {
    return AddEllipse(ellipse, drawing, false);
}

// ---- Texts ----

// A narrow text is made lower instead, in which case the answer is true.
bool SetupTextFont(FontRecord& record, const WT_Font& font) {
    constexpr uint32_t kIgnoreRotation = 0x2000;
    const double rotation = font.flags().value() & kIgnoreRotation ? 0 : Degrees(font.rotation().value());
    // A scale of 1024 is the normal width.
    const double widthScale = font.width_scale().value() / 1024.0;
    const WT_Font_Style style = font.style().value();

    // Only a scale below 1 changes the height: 200 at a scale of 512 becomes 100, and the answer
    // true makes OnW2dText mark the text as compressed. At 2048 the height stays 200.
    record.height = DWFCore::trunc_i32(font.height().value() * std::min(widthScale, 1.0));
    // Kept in tenths of a degree; TextAngle divides by 10 to get degrees.
    record.escapement = record.orientation = EscapementOf(rotation);
    record.weight = style.bold ? VECTIQ_WEIGHT_BOLD : 0;
    record.italic = style.italic;
    record.underline = style.underlined;
    record.charSet = font.charset().value();
    record.pitchAndFamily = font.pitch().value() | font.family().value();
    unicode::set_field(record.faceName, font.font_name().value().units());
    return widthScale < 1;
}

int32_t AlignmentOf(const WT_Text_HAlign& horizontal) {
    switch (horizontal.alignment()) {
        case WT_Text_HAlign::Center: return VECTIQ_ALIGN_BASELINE | VECTIQ_ALIGN_CENTER;
        case WT_Text_HAlign::Right: return VECTIQ_ALIGN_BASELINE | VECTIQ_ALIGN_RIGHT;
        default: return VECTIQ_ALIGN_BASELINE;
    }
}

// How far the baseline lies above the text's position.
double BaselineRise(const WT_Text_VAlign& vertical, const ObjectRecord& text) {
    if (vertical.alignment() == WT_Text_VAlign::Baseline) return 0;
    const text::Font* const font = text::findFont(FaceOf(text.font));
    // Without a font there are no metrics to go by, and the text stays at its position.
    if (!font) return 0;
    // As a share of the cell: a descent of 200 in a cell of 1000 gives 0.2, which leaves 0.8 above
    // the baseline. The height may be negative, so its absolute value turns the share into a
    // distance.
    const double descent = font->metrics().descent / font->metrics().cellHeight;
    return std::abs(text.textHeight) * vertical.baseline_rise(1 - descent, descent);
}

// Bounds whose baseline is upright count for more than the font's rotation.
double TextAngle(const WT_Text& text, const FontRecord& font) {
    const auto corners = text.bound_points().box();
    // Two corners with the same x mean that the baseline is upright, and their order tells whether
    // it runs up, at 90, or down, at 270. Otherwise an escapement of 450 gives 45 degrees.
    if (corners.empty() || corners[0].x != corners[1].x) return font.escapement / 10.0;
    return corners[1].y > corners[0].y ? 90 : 270;
}

std::u16string CharactersOf(const WT_Counted_String& text, const WT_Font& font) {
    const bool symbols = font.charset().value() == WT_Font_Option_Charset::symbol;
    return symbols && text.is_ascii() ? unicode::from_windows1252(text.ascii()) : std::u16string(text.units());
}

int OnW2dText(const WT_Text& text, const Drawing& drawing) {
    if (text.string().empty()) return FLT_SUCCESS;
    Allowance& allowance = drawing.context.allowance;
    // One unit for each character, spent before the check, so that an overlong text is refused
    // before its characters are copied.
    allowance.spendEffort(text.string().length());
    FLT_TRY(allowance.check(drawing.context.vector));
    const std::u16string characters = CharactersOf(text.string(), drawing.rendition.font());
    const Point3 position = PointOf(text.position());
    Point3 baseline = position;
    ObjectRecord record = NewRecord(drawing, VECTIQ_TEXT, {&baseline, 1});
    FillBrush(record);
    record.text = characters.c_str();
    record.alignment = AlignmentOf(drawing.rendition.text_halign());
    if (SetupTextFont(record.font, drawing.rendition.font())) record.alignment |= VECTIQ_ALIGN_COMPRESSED;
    // This has to come before BaselineRise, which searches for the face. Without its name a text
    // is still drawn.
    if (!allowance.admitFace(record.font)) unicode::set_field(record.font.faceName, u"");
    record.textHeight = record.font.height;
    const double angle = TextAngle(text, record.font);
    // Rotate makes the turn below. Left in the font as well, it would be applied twice.
    record.font.escapement = 0;
    // The factor has to be in the height before BaselineRise uses it.
    if (drawing.context.kind == FileKind::Dwfx) record.textHeight *= CellHeightInEms(record.font);
    // The record refers to this point, so it moves along. The rotation below is about the original
    // position, which lets the rise turn with the text.
    baseline.y += BaselineRise(drawing.rendition.text_valign(), record);

    ObjectHandle object;
    FLT_TRY(Add(drawing.context, record, object));
    if (angle != 0) FLT_TRY(Rotate(drawing.context, object, angle, position));
    return AttachCurrentLink(drawing.context, object);
}

// ---- Images ----

// In a stream the visibility is not for images.
int OnW2dImage(const WT_Image& image, const Drawing& drawing) {
    LoadContext& context = drawing.context;
    if (context.kind == FileKind::Dwfx && !drawing.rendition.visibility().visible()) return FLT_SUCCESS;
    if (!drawing.decodeImage) return FLT_SUCCESS;
    // What is shown again is neither decoded nor kept again. The hash is keyed, so no file can make two images share
    // one.
    const uint64_t hash = DWFCore::Hasher().add(image.data(), image.data_size()).value();
    const auto shown = context.images.find(hash);
    Bitmap bitmap;
    if (shown == context.images.end()) {
        // An image for which no room is left is passed over with success, so that the drawing goes
        // on without it.
        if (!context.allowance.mayDecodeImage(context.vector)) return FLT_SUCCESS;
        FLT_TRY(drawing.decodeImage(image.data(), &bitmap, sizeof(BitmapRecord), 24, 1, image.data_size(), 0, 0));
        if (!context.allowance.admitImage(context.vector, bitmap)) return FLT_SUCCESS;
    }
    Point3 corners[] = {PointOf(image.min_corner()), PointOf(image.max_corner())};
    ObjectRecord record = NewRecord(drawing, VECTIQ_IMAGE, corners);
    // For an image shown before, this bitmap is empty and the object gets the earlier one's bitmap
    // after it has been added.
    record.bitmap = &bitmap;
    ObjectHandle object;
    FLT_TRY(Add(context, record, object));
    if (shown != context.images.end()) return Vectiq_ShareBitmap(context.vector, object, shown->second);
    // Entered only once the object exists, since later copies share the bitmap through its handle.
    context.images[hash] = object;
    return FLT_SUCCESS;
}

// ---- Attributes ----

int DropInitialLayerIfEmpty(Vector* vector, LayerTable& layers) {
    // Once the layer is gone or taken over, `initial` is empty and this does nothing. A layer that
    // already holds objects is kept.
    if (!layers.initial || !Vectiq_IsLayerEmpty(vector, &*layers.initial)) return FLT_SUCCESS;
    FLT_TRY(Vectiq_DeleteLayer(vector, &*layers.initial));
    layers.initial.reset();
    return FLT_SUCCESS;
}

// A name that another number has taken leads to the newest layer.
int DefineLayer(Vector* vector, LayerTable& layers, uint16_t number, const WT_Layer& layer) {
    FLT_TRY(DropInitialLayerIfEmpty(vector, layers));
    LayerRecord record{sizeof record, {}, layer.flag()};
    unicode::set_field(record.name, layer.layer_name().units());
    LayerHandle handle{};
    const int result = Vectiq_AddLayer(vector, &record, &handle, VECTIQ_ACTIVATE_LAYER);
    if (result != VECTIQ_LAYER_EXISTS) {
        FLT_TRY(result);
    } else if (layers.initial && layers.initial->id == handle.id) {
        // The initial layer holds objects and has the very name that the file now defines. The
        // number takes it over, and from now on it is an ordinary layer that is no longer up for
        // deletion.
        layers.initial.reset();
    } else {
        // The number is not entered, so its next use comes through here again.
        return FLT_SUCCESS;
    }
    layers.byNumber[number] = layers.newest = handle;
    return FLT_SUCCESS;
}

int OnW2dLayer(const WT_Layer& layer, const Drawing& drawing) {
    LayerTable& layers = drawing.context.layers;
    const auto number = static_cast<uint16_t>(layer.layer_number());
    const auto known = layers.byNumber.find(number);
    if (known != layers.byNumber.end()) {
        // A number that is known only switches layers; the name that comes with it is not read
        // again.
        layers.current = known->second;
    } else {
        FLT_TRY(DefineLayer(drawing.context.vector, layers, number, layer));
        layers.current = layers.newest;
    }
    return Vectiq_SetActiveLayer(drawing.context.vector, &layers.current);
}

int OnW2dUrl(const WT_URL& url, const Drawing& drawing) {
    const auto links = url.url_list().items();
    // The last address in the list is the one in force, and an empty list ends the link.
    drawing.context.url = links.empty() ? std::nullopt : std::optional(links.back());
    // Without this the next object would share the link of the address before.
    drawing.context.linked = nullptr;
    return FLT_SUCCESS;
}

int OnW2dLineWeight(const WT_Line_Weight& weight, const Drawing& drawing) {
    // FillPen reads this for each new record, so objects already added keep their width.
    drawing.context.penWeight = weight.weight();
    return FLT_SUCCESS;
}

int OnW2dLinePattern(const WT_Line_Pattern& pattern, const Drawing& drawing) {
    drawing.context.penStyle = PenStyleOf(pattern.pattern_id());
    return FLT_SUCCESS;
}

// A preview repeats the drawing in small, on a sheet of its own. What follows it still counts on its attributes.
bool IsInPreview(const WT_Rendition& rendition) {
    const auto format = rendition.blockref().format();
    return format == WT_BlockRef::Thumbnail || format == WT_BlockRef::Preview || format == WT_BlockRef::Overlay_Preview;
}

int OnW2dBackground(const WT_Background& background, const Drawing& drawing) {
    LoadContext& context = drawing.context;
    // Writers state a background once, so a drawing without one may count on that of the preview ahead of it.
    const bool isInPreview = IsInPreview(drawing.rendition);
    // A preview's background counts only while nothing is drawn and the drawing has not stated its
    // own.
    if (isInPreview && (context.drawn || context.hasBackground)) return FLT_SUCCESS;
    // After a preview this stays false, so the drawing's own background can still replace the
    // colour, and the conversion may still choose another at the end.
    context.hasBackground = !isInPreview;
    return Vectiq_SetBackgroundColor(context.vector, ColorOf(background.color()));
}

// ---- The way from the file to the functions above ----

template <auto handle, class Object>
WT_Result Always(Object& object, WT_File& file) {
    LoadContext* context = ContextOf(file);
    if (!context) return WT_Result::Internal_Error;
    // The reader only learns that something failed; the reason stays in the status. The host
    // pointer is the decoder that InstallDrawingActions has put there.
    context->status = handle(object, {*context, file.rendition(), reinterpret_cast<ImageDecodeFunction>(file.host)});
    return context->status == FLT_SUCCESS ? WT_Result::Success : WT_Result::Internal_Error;
}

// The reader of a page looks in the rendition for the pen that a drawable without a name would get.
template <auto handle, class Attribute>
WT_Result AlsoInRendition(Attribute& attribute, WT_File& file) {
    WT_TRY(Attribute::default_callback(attribute, file));
    return Always<handle>(attribute, file);
}

template <auto handle, class Object>
WT_Result OutsidePreviews(Object& object, WT_File& file) {
    return IsInPreview(file.rendition()) ? WT_Result() : Always<handle>(object, file);
}

template <auto handle, class Object>
WT_Result IfVisible(Object& object, WT_File& file) {
    // The const accessor is used because the other one would mark the visibility as changed.
    if (!std::as_const(file.rendition()).visibility().visible()) return WT_Result::Success;
    return OutsidePreviews<handle>(object, file);
}

WT_Result TakePlotInfo(WT_Plot_Info& info, WT_File& file) {
    // The plot info left in the rendition sets the scale at the end, so that of a preview's small
    // sheet must not get there.
    return IsInPreview(file.rendition()) ? WT_Result() : WT_Plot_Info::default_callback(info, file);
}

// An index that the colour map lacks leaves the alpha at 0 too, but says nothing of it.
template <auto handle, class Area>
WT_Result UnlessTransparent(Area& area, WT_File& file) {
    const WT_Rendition& rendition = file.rendition();
    const WT_Color& color = rendition.color();
    // A colour given directly with alpha 0 is transparent, and so is an indexed one that the map
    // holds with alpha 0. With an index of 300 and a map that lacks it, the area is drawn.
    const bool isTransparent =
        color.rgba().a == 0 && (color.index() == WT_Color::no_index || rendition.color_map().contains(color.index()));
    return isTransparent ? WT_Result() : IfVisible<handle>(area, file);
}

}  // namespace

void InstallDrawingActions(WT_File& file, ImageDecodeFunction decodeImage) {
    // The decoder travels in the file's host pointer, which has to stay untouched while the file
    // is read, since Always casts it back.
    file.host = reinterpret_cast<void*>(decodeImage);
    file.polyline_callback = IfVisible<OnW2dPolyline>;
    file.polygon_callback = UnlessTransparent<OnW2dPolygon>;
    file.polytriangle_callback = UnlessTransparent<OnW2dPolytriangle>;
    file.filled_ellipse_callback = UnlessTransparent<OnW2dFilledEllipse>;
    file.outline_ellipse_callback = IfVisible<OnW2dOutlineEllipse>;
    file.text_callback = IfVisible<OnW2dText>;
    file.image_callback = OutsidePreviews<OnW2dImage>;
    // Layers, links, pens and backgrounds are followed in hidden parts and previews too, because
    // later drawables rely on them.
    file.layer_callback = Always<OnW2dLayer>;
    file.url_callback = Always<OnW2dUrl>;
    file.line_weight_callback = AlsoInRendition<OnW2dLineWeight>;
    file.line_pattern_callback = AlsoInRendition<OnW2dLinePattern>;
    file.background_callback = Always<OnW2dBackground>;
    file.plot_info_callback = TakePlotInfo;
    file.viewport_callback = W2dStreamNoop;
}

}  // namespace dwffilter
