/*
 * Translates the elements of a model scene into calls on the scene object. Cameras, display modes
 * and instance settings become one call each. Colors, matrices, visibilities and cutting planes
 * get a handler from the scene, which waits in m_change while child elements add channels, planes
 * or user attributes, and is notified when its own element ends. The caller therefore has to
 * report the end of each element, with the same depth as its start, and reset() drops whatever is
 * still waiting.
 */
#include "dwf/presentation/ModelSceneReader.h"

#include <algorithm>
#include <cfloat>
#include <set>

#include "dwf/package/limits.h"
#include "dwf/presentation/ModelViewNode.h"
#include "dwf/presentation/SceneChanges.h"
#include "dwf/presentation/SceneWords.h"
#include "dwfcore/NumberText.h"
#include "dwfcore/limits.h"

namespace DWFPackaging {

using namespace DWFXML;
using namespace DWFXML::Scene;
using DWFCore::limits::kKeptTextCost;

namespace {

// Empty when the attribute is absent.
std::string_view textOf(const Attributes& attributes, std::string_view name) {
    const char* const text = attributes.find(name);
    return text ? text : "";
}

// Never infinite, which could not be written in a way that reads back.
float narrowed(double number) { return float(std::clamp<double>(number, -FLT_MAX, FLT_MAX)); }
// A text of 1e39 gives FLT_MAX, about 3.4e38.
float parseFloat(std::string_view text) { return narrowed(parseDouble(text)); }

// An absent attribute is parsed as an empty text, so a caller that must tell absence from a number
// has to look first. The array has as many numbers as there are names.
template <size_t N>
std::array<float, N> numbersOf(const Attributes& attributes, const char* const (&names)[N]) {
    std::array<float, N> numbers;
    for (size_t i = 0; i < N; ++i) numbers[i] = parseFloat(textOf(attributes, names[i]));
    return numbers;
}

template <class Value, size_t N>
std::optional<Value> meaningOf(std::string_view word, const std::pair<Value, std::string_view> (&table)[N]) {
    for (const auto& [value, known] : table)
        if (known == word) return value;
    return std::nullopt;
}

void readCamera(DWFModelScene& scene, const Attributes& attributes) {
    // This one attribute decides whether there is a camera at all. Any projection word but
    // kPerspective, or none, means orthographic.
    if (!attributes.find(Attribute::positionX)) return;
    const bool perspective = textOf(attributes, Attribute::projectionType) == kPerspective;
    const auto camera = [&](auto... numbers) {
        return W3DCamera(numbers..., perspective ? W3DCamera::perspective : W3DCamera::orthographic);
    };
    // The numbers become constructor arguments in the order of kCameraNumbers, which has to match
    // that of the W3DCamera parameters.
    scene.setCamera(std::apply(camera, numbersOf(attributes, kCameraNumbers)),
                    textOf(attributes, Attribute::smoothTransition) == "true");
}

void readMatrix(TK_Matrix& change, const Attributes& attributes) {
    std::array<double, 16> numbers;
    // Starts from the handler's own matrix, so that elements which read() leaves alone keep their
    // values. The matrix must hold exactly 16 numbers, as neither copy checks the size.
    std::ranges::copy(change.matrix, numbers.begin());
    attributes.read(Attribute::elements, numbers);
    std::ranges::transform(numbers, change.matrix.begin(), narrowed);
}

void readColor(TK_Color& color, const Attributes& attributes) {
    if (const char* const mask = attributes.find(Attribute::mask)) color.SetGeometry(parseDecimal32(mask));
    if (const char* const gloss = attributes.find(Attribute::gloss)) color.SetGloss(parseFloat(gloss));
    if (const char* const index = attributes.find(Attribute::index)) color.SetIndex(parseFloat(index));
}

void readChannel(TK_Color& color, const Attributes& attributes) {
    const auto which = meaningOf(textOf(attributes, Attribute::type), kChannels);
    if (!which) return;
    const auto isThere = [&](const char* name) { return attributes.find(name) != nullptr; };
    // A color is taken whole or not at all: red and green without blue change nothing. The name
    // below is read either way.
    if (canBeColored(*which) && std::ranges::all_of(kColorNumbers, isThere)) {
        const auto [red, green, blue] = numbersOf(attributes, kColorNumbers);
        color.SetChannelColor(*which, red, green, blue);
    }
    if (const char* const name = attributes.find(Attribute::name)) color.SetChannelName(*which, name);
}

}  // namespace

ModelSceneReader::ModelSceneReader(DWFXMLCallback& callback) : m_callback(callback) {}
ModelSceneReader::~ModelSceneReader() = default;

// A pending change is deleted without being notified, so it never reaches its scene.
void ModelSceneReader::reset() {
    m_change.reset();
    m_unnamedInstanceDepth.reset();
    m_nodes.clear();
}

// A declaration that would not be written again goes along with the attributes that need it.
void ModelSceneReader::readUserAttributes(const Attributes& attributes) {
    auto& change = dynamic_cast<DWFModelSceneChangeHandler&>(*m_change);
    std::set<std::string_view> prefixes;
    attributes.forEach([&](std::string_view name, std::string_view value) {
        // For a:b the name is b and the prefix a: with its colon, as UserAttribute wants it, while
        // the set below holds a alone for the namespace lookup. Attributes without a prefix are
        // passed over.
        const size_t colon = name.find(':');
        if (colon == name.npos) return;
        change.addUserAttribute(name.substr(colon + 1), value, name.substr(0, colon + 1));
        prefixes.insert(name.substr(0, colon));
    });
    const XMLNamespaces* const namespaces = m_callback.namespaces();
    if (!namespaces) return;
    for (const std::string_view prefix : prefixes) {
        const XMLNamespaces::Declaration* const declaration = namespaces->find(prefix);
        if (!declaration || declaration->depth == namespaces->depth() || declaration->xmlns.empty()) continue;
        const auto depth = unsigned(declaration->depth - 1);  // of the declaring element, as readers count
        // m_nodes holds the depths of the open model view nodes, ascending because they nest, as
        // the search requires. A declaration at depth 5 is looked up as 4 and passed over if such
        // a node made it.
        if (std::ranges::binary_search(m_nodes, depth)) continue;
        // Charged for each copy, since one declaration in the document may be recorded with many
        // changes.
        m_callback.budgetShare().spend(limits::kLinkCost + (prefix.size() + declaration->xmlns.size()) * kKeptTextCost);
        change.addUserAttribute(prefix, declaration->xmlns, Prefix::xmlns);
    }
}

template <class Handler>
Handler& ModelSceneReader::begin(Handler& change, unsigned depth) {
    // Takes the handler over before its attributes are read, so that it is freed if reading them
    // throws. A change still pending is dropped unnotified.
    m_change.reset(&change);
    m_changeDepth = depth;
    return change;
}

void ModelSceneReader::startElement(DWFContentPresentationModelViewNode* scene, std::string_view name,
                                    const char** list, unsigned depth) {
    const Attributes attributes(list);
    if (m_change && name == Element::UserAttributes) return readUserAttributes(attributes);
    if (!scene) return;
    // Any change may open the current instance again, whose id is then written again.
    m_callback.budgetShare().spend(scene->currentInstanceID().chars() * kKeptTextCost);

    if (name == Element::InstanceAttributes) {
        const DWFString id(textOf(attributes, Attribute::id));
        scene->setCurrentInstanceID(id);
        // Remembers the outermost unnamed instance, inside which startInstanceChange() is not
        // called. With unnamed ones at 7 and 8 the value stays 7, so the end of 8 does not lift
        // it; a named one lifts it at once.
        m_unnamedInstanceDepth = id.empty() ? std::optional(m_unnamedInstanceDepth.value_or(depth)) : std::nullopt;
    } else if (name == Element::Camera) {
        readCamera(*scene, attributes);
    } else if (name == Element::DisplayMode) {
        if (const auto mode = meaningOf(textOf(attributes, Attribute::mode), kDisplayModes))
            scene->setDisplayMode(*mode);
    } else if (name == Element::CuttingPlane) {
        begin(scene->getCuttingPlaneHandler(), depth);
        m_planesLeft = parseDecimal32(textOf(attributes, Attribute::count));
    } else if (name == Element::Plane) {
        readPlane(attributes);
    } else if (!m_unnamedInstanceDepth) {
        startInstanceChange(*scene, name, attributes, depth);
    }
}

void ModelSceneReader::startInstanceChange(DWFModelScene& scene, std::string_view name, const Attributes& attributes,
                                           unsigned depth) {
    if (name == Element::Color) {
        readColor(begin(scene.getColorHandler(), depth), attributes);
    } else if (name == Element::Channel) {
        // A channel belongs to the pending color; with another change pending, or none, it is
        // passed over.
        if (auto* const color = dynamic_cast<TK_Color*>(m_change.get())) readChannel(*color, attributes);
    } else if (name == Element::ModellingMatrix || name == Element::TextureMatrix) {
        // Checked before a handler is requested, so that an incomplete element leaves no change
        // behind.
        if (!attributes.find(Attribute::elements)) return;
        const bool modelling = name == Element::ModellingMatrix;
        readMatrix(begin(modelling ? scene.getModellingMatrixHandler() : scene.getTextureMatrixHandler(), depth),
                   attributes);
    } else if (name == Element::Visibility) {
        const char* const mask = attributes.find(Attribute::mask);
        const char* const value = attributes.find(Attribute::value);
        if (!mask || !value) return;
        TK_Visibility& visibility = begin(scene.getVisibilityHandler(), depth);
        visibility.SetGeometry(parseDecimal32(mask));
        visibility.value = parseDecimal32(value);
    } else if (name == Element::InstanceVisibility) {
        // Any other word, or no state at all, hides the instance.
        scene.setVisibility(textOf(attributes, Attribute::state) == kOn);
    } else if (name == Element::InstanceTransparency) {
        scene.setTransparency(textOf(attributes, Attribute::state) == kOn);
    } else if (name == Element::GeometricVariation) {
        if (const char* const index = attributes.find(Attribute::index))
            scene.setGeometricVariationIndex(parseDecimal32(index));
    } else if (name == Element::AttributeLock || name == Element::AttributeUnlock) {
        if (const auto code = meaningOf(textOf(attributes, Attribute::type), kAttributeCodes))
            name == Element::AttributeLock ? scene.lockAttribute(*code) : scene.unlockAttribute(*code);
    }
}

// Takes planes up to the count that the cutting plane declared: with a count of 2 the third is
// ignored. One without its first number is skipped and uses up none of the count. The numbers of
// all planes follow one another in a flat list.
void ModelSceneReader::readPlane(const Attributes& attributes) {
    auto* const change = dynamic_cast<TK_Cutting_Plane*>(m_change.get());
    if (!change || m_planesLeft <= 0 || !attributes.find(Attribute::a)) return;
    --m_planesLeft;
    for (const float number : numbersOf(attributes, kPlaneNumbers)) change->planes.push_back(number);
}

void ModelSceneReader::endElement(unsigned depth) {
    if (!m_nodes.empty() && m_nodes.back() == depth) m_nodes.pop_back();
    if (m_unnamedInstanceDepth == depth) m_unnamedInstanceDepth.reset();
    // Ends of children pass by: with a color begun at 8, the end of a channel at 9 leaves it
    // pending.
    if (!m_change || m_changeDepth != depth) return;
    // The handler stays in m_change until the call has returned, because it is this reader's until
    // then; if the call throws, it is still freed here.
    m_change->NotifyObserver(nullptr);
    (void)m_change.release();
}

}  // namespace DWFPackaging
