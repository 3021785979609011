/*
 * Fixes the texts of the format as compile-time constants, grouped in namespaces so that one word
 * can serve twice, as Element::Color and Attribute::color do. Names that go into the markup are
 * char, while roles, hidden properties and section types are char16_t, because they meet DWFString
 * values. A section takes its descriptor's root element and type key from here, and compares the
 * hidden properties it reads with the same constants. An identifier can be renamed freely, but a
 * changed text changes the format, and documents already written would no longer match.
 */
#pragma once

// Every name that the XML documents of a package use. Readers and writers take their texts from here and nowhere
// else. Names are matched exactly, after at most one prefix has been taken off (see dwfcore/Attributes.h).

#include <string_view>

namespace DWFPackaging::DWFXML {

// Prefixes of elements and attributes, with their colon.
namespace Prefix {
// The colon belongs to the text, so a full name comes from plain joining: "dwf:" and "Section"
// give "dwf:Section". Where the bare namespace name is needed, the last character has to come off,
// as startRoot() does when it declares the namespace.
inline constexpr char dwf[] = "dwf:";
inline constexpr char ePlot[] = "ePlot:";
inline constexpr char eModel[] = "eModel:";
// Data and signature descriptors both have the root element Section, so this prefix and Signatures
// are what separates them.
inline constexpr char Data[] = "Data:";
inline constexpr char eCommon[] = "eCommon:";
inline constexpr char Signatures[] = "Signatures:";
// Goes before the name of a namespace to declare it, as in xmlns:ePlot. XML reserves it for that,
// so it belongs in no set of prefixes that a reader takes off.
inline constexpr char xmlns[] = "xmlns:";
}  // namespace Prefix

// The two sets of prefixes that most readers accept.
inline constexpr std::string_view kManifestPrefixes[] = {Prefix::dwf};
// Each view is measured up to the terminator, so "ePlot:" counts six characters, colon included.
// Data and Signatures are not in this set: a reader that accepts only these takes nothing off
// "Data:Section", and the whole then differs from Element::Section.
inline constexpr std::string_view kCommonPrefixes[] = {Prefix::dwf, Prefix::eCommon, Prefix::ePlot, Prefix::eModel};

// The web addresses that documents quote begin with this. Nothing is ever fetched from there.
inline constexpr char kFormatHost[] = "http://schemas.rovuzoda.com";

// Ends the MIME type of a resource that is deflated and enciphered.
inline constexpr std::string_view kProtectedSuffix = "-p";

// Element names, written behind a prefix.
namespace Element {
// Sorted by letter without regard to case, so DisplayMode stands before DSAKeyValue. Each
// identifier repeats its text exactly; keep it so when adding one, since a slip in the text
// compiles and shows only as an element that is not found.
inline constexpr char AttributeLock[] = "AttributeLock";
inline constexpr char AttributeUnlock[] = "AttributeUnlock";
inline constexpr char Bookmark[] = "Bookmark";
inline constexpr char Camera[] = "Camera";
// This name, like DigestMethod, SignedInfo, KeyInfo and those that begin with X509, is fixed by
// the W3C XML Signature standard. Its spelling and case cannot be adapted to the rest of the list.
inline constexpr char CanonicalizationMethod[] = "CanonicalizationMethod";
inline constexpr char Channel[] = "Channel";
inline constexpr char Channels[] = "Channels";
inline constexpr char Class[] = "Class";
inline constexpr char Classes[] = "Classes";
inline constexpr char Color[] = "Color";
inline constexpr char Content[] = "Content";
inline constexpr char ContentElement[] = "ContentElement";
inline constexpr char ContentPresentation[] = "ContentPresentation";
inline constexpr char ContentPresentationResource[] = "ContentPresentationResource";
inline constexpr char ContentResource[] = "ContentResource";
// Differs from Content by one letter and is another element. Many names here come in such pairs,
// so a match has to compare the whole length; a test of the beginning alone would take Contents
// for Content.
inline constexpr char Contents[] = "Contents";
inline constexpr char CoordinateSystem[] = "CoordinateSystem";
inline constexpr char CoordinateSystems[] = "CoordinateSystems";
inline constexpr char CuttingPlane[] = "CuttingPlane";
inline constexpr char Dependencies[] = "Dependencies";
inline constexpr char Dependency[] = "Dependency";
inline constexpr char DigestMethod[] = "DigestMethod";
inline constexpr char DigestValue[] = "DigestValue";
inline constexpr char DisplayMode[] = "DisplayMode";
inline constexpr char DSAKeyValue[] = "DSAKeyValue";
inline constexpr char Entities[] = "Entities";
inline constexpr char Entity[] = "Entity";
inline constexpr char Exponent[] = "Exponent";
inline constexpr char Feature[] = "Feature";
inline constexpr char Features[] = "Features";
inline constexpr char FontResource[] = "FontResource";
inline constexpr char G[] = "G";
inline constexpr char GeometricVariation[] = "GeometricVariation";
// The root of both global descriptors that have one. The prefix, ePlot or eModel, says which kind
// it is.
inline constexpr char Global[] = "Global";
inline constexpr char GlobalObjectDefinition[] = "GlobalObjectDefinition";
inline constexpr char GraphicResource[] = "GraphicResource";
inline constexpr char Group[] = "Group";
inline constexpr char Groups[] = "Groups";
inline constexpr char ImageResource[] = "ImageResource";
inline constexpr char Instance[] = "Instance";
inline constexpr char InstanceAttributes[] = "InstanceAttributes";
inline constexpr char Instances[] = "Instances";
inline constexpr char InstanceTransparency[] = "InstanceTransparency";
inline constexpr char InstanceVisibility[] = "InstanceVisibility";
inline constexpr char Interface[] = "Interface";
inline constexpr char Interfaces[] = "Interfaces";
inline constexpr char J[] = "J";
inline constexpr char KeyInfo[] = "KeyInfo";
inline constexpr char KeyName[] = "KeyName";
inline constexpr char KeyValue[] = "KeyValue";
inline constexpr char Manifest[] = "Manifest";
inline constexpr char ModellingMatrix[] = "ModellingMatrix";
inline constexpr char ModelScene[] = "ModelScene";
inline constexpr char ModelViewNode[] = "ModelViewNode";
inline constexpr char Modulus[] = "Modulus";
inline constexpr char Node[] = "Node";
inline constexpr char Nodes[] = "Nodes";
inline constexpr char Object[] = "Object";
inline constexpr char ObjectDefinition[] = "ObjectDefinition";
inline constexpr char Objects[] = "Objects";
inline constexpr char P[] = "P";
// The root element depends on the kind of section: Page for ePlot, Space for eModel, and Section
// for data and signatures. The same words return in PageObjectDefinition, SpaceObjectDefinition
// and GlobalObjectDefinition.
inline constexpr char Page[] = "Page";
inline constexpr char PageObjectDefinition[] = "PageObjectDefinition";
inline constexpr char Paper[] = "Paper";
inline constexpr char PgenCounter[] = "PgenCounter";
inline constexpr char Plane[] = "Plane";
inline constexpr char Planes[] = "Planes";
inline constexpr char Presentation[] = "Presentation";
inline constexpr char Presentations[] = "Presentations";
inline constexpr char Properties[] = "Properties";
inline constexpr char Property[] = "Property";
inline constexpr char PropertyReference[] = "PropertyReference";
inline constexpr char PropertyReferences[] = "PropertyReferences";
// Starts with the full text of PropertyReference, and its plural starts with the full text of this
// one, so the order of tests matters to any code that compares beginnings.
inline constexpr char PropertyReferenceURI[] = "PropertyReferenceURI";
inline constexpr char PropertyReferenceURIs[] = "PropertyReferenceURIs";
inline constexpr char Q[] = "Q";
inline constexpr char Reference[] = "Reference";
inline constexpr char ReferenceNode[] = "ReferenceNode";
inline constexpr char Relationship[] = "Relationship";
inline constexpr char Relationships[] = "Relationships";
// The plain form beside the typed ones. DescribedSection has a provide method for this one and for
// the font, graphic, image, signature and content presentation resources; a further typed resource
// that sections should keep needs both a name here and a provide method there.
inline constexpr char Resource[] = "Resource";
inline constexpr char Resources[] = "Resources";
inline constexpr char RSAKeyValue[] = "RSAKeyValue";
inline constexpr char Section[] = "Section";
inline constexpr char SectionContent[] = "SectionContent";
inline constexpr char Sections[] = "Sections";
inline constexpr char Seed[] = "Seed";
inline constexpr char SharedProperties[] = "SharedProperties";
// Not to be confused with Role::Signature, which is the role of a resource, spelled with a small
// letter and held as char16_t.
inline constexpr char Signature[] = "Signature";
inline constexpr char SignatureMethod[] = "SignatureMethod";
inline constexpr char SignatureResource[] = "SignatureResource";
inline constexpr char SignatureValue[] = "SignatureValue";
inline constexpr char SignedInfo[] = "SignedInfo";
inline constexpr char Source[] = "Source";
inline constexpr char Space[] = "Space";
inline constexpr char SpaceObjectDefinition[] = "SpaceObjectDefinition";
inline constexpr char TextureMatrix[] = "TextureMatrix";
inline constexpr char Toc[] = "Toc";
inline constexpr char Units[] = "Units";
inline constexpr char UserAttributes[] = "UserAttributes";
inline constexpr char View[] = "View";
inline constexpr char Views[] = "Views";
inline constexpr char Visibility[] = "Visibility";
inline constexpr char X509Certificate[] = "X509Certificate";
inline constexpr char X509CRL[] = "X509CRL";
inline constexpr char X509Data[] = "X509Data";
inline constexpr char X509IssuerName[] = "X509IssuerName";
inline constexpr char X509IssuerSerial[] = "X509IssuerSerial";
inline constexpr char X509SerialNumber[] = "X509SerialNumber";
inline constexpr char X509SKI[] = "X509SKI";
inline constexpr char X509SubjectName[] = "X509SubjectName";
inline constexpr char Y[] = "Y";
}  // namespace Element

// Attribute names.
namespace Attribute {
// Sorted without regard to case, like the elements. The case of the texts is not uniform: duration
// with a small letter would not match Duration, and cameraPosition would not match CameraPosition.
// XML tells the two spellings apart, so copy the text as it stands.
inline constexpr char a[] = "a";
inline constexpr char activeIconURI[] = "activeIconURI";
inline constexpr char Algorithm[] = "Algorithm";
inline constexpr char author[] = "author";
inline constexpr char b[] = "b";
inline constexpr char blue[] = "blue";
inline constexpr char c[] = "c";
inline constexpr char CameraPosition[] = "CameraPosition";
inline constexpr char canonicalName[] = "canonicalName";
inline constexpr char category[] = "category";
inline constexpr char characterCode[] = "characterCode";
inline constexpr char children[] = "children";
inline constexpr char CinematicType[] = "CinematicType";
inline constexpr char classRefs[] = "classRefs";
inline constexpr char clip[] = "clip";
inline constexpr char closed[] = "closed";
// On an ePlot root this is written only when the colour is not white. A missing attribute
// therefore means white, which is also the value a DWFEPlotSection starts with, so leaving it out
// loses nothing.
inline constexpr char color[] = "color";
inline constexpr char colorDepth[] = "colorDepth";
inline constexpr char contentElementRefs[] = "contentElementRefs";
inline constexpr char contentId[] = "contentId";
// The plural is an attribute of its own, not another spelling of contentId. The pairs entityRef
// and entityRefs, and node and nodes, need the same care.
inline constexpr char contentIds[] = "contentIds";
inline constexpr char count[] = "count";
inline constexpr char creationTime[] = "creationTime";
inline constexpr char d[] = "d";
inline constexpr char defaultIconURI[] = "defaultIconURI";
inline constexpr char description[] = "description";
inline constexpr char Duration[] = "Duration";
inline constexpr char effectiveResolution[] = "effectiveResolution";
inline constexpr char elements[] = "elements";
inline constexpr char entityRef[] = "entityRef";
inline constexpr char entityRefs[] = "entityRefs";
inline constexpr char exclusivity[] = "exclusivity";
inline constexpr char expandedIconURI[] = "expandedIconURI";
inline constexpr char extents[] = "extents";
inline constexpr char featureRefs[] = "featureRefs";
inline constexpr char fieldHeight[] = "fieldHeight";
inline constexpr char fieldWidth[] = "fieldWidth";
inline constexpr char geometricVariation[] = "geometricVariation";
inline constexpr char gloss[] = "gloss";
inline constexpr char green[] = "green";
inline constexpr char height[] = "height";
inline constexpr char hidden[] = "hidden";
// Identifies a resource within its section: one that a descriptor provides takes the place of the
// one that the manifest listed under the same href.
inline constexpr char href[] = "href";
inline constexpr char id[] = "id";
inline constexpr char index[] = "index";
inline constexpr char InOutDistance[] = "InOutDistance";
inline constexpr char internalId[] = "internalId";
inline constexpr char invertColors[] = "invertColors";
inline constexpr char label[] = "label";
inline constexpr char LeftRightAngle[] = "LeftRightAngle";
inline constexpr char LeftRightDistance[] = "LeftRightDistance";
inline constexpr char LockCamera[] = "LockCamera";
inline constexpr char logfontName[] = "logfontName";
inline constexpr char mask[] = "mask";
inline constexpr char mime[] = "mime";
inline constexpr char mode[] = "mode";
inline constexpr char modificationTime[] = "modificationTime";
// On a descriptor's root this carries the section's title, not its name. Only a global section
// with an empty title writes its name here. Reading hands the text to provideName(), which sets
// the title, so such a section can come back with its former name as its title.
inline constexpr char name[] = "name";
inline constexpr char node[] = "node";
inline constexpr char nodes[] = "nodes";
inline constexpr char object[] = "object";
// Left out of the eModel root, which is the one kind with writesObjectID off, so code that reads a
// Space element cannot count on it.
inline constexpr char objectId[] = "objectId";
inline constexpr char orientation[] = "orientation";
inline constexpr char originalExtents[] = "originalExtents";
inline constexpr char originX[] = "originX";
inline constexpr char originY[] = "originY";
inline constexpr char originZ[] = "originZ";
inline constexpr char parentObjectId[] = "parentObjectId";
// Written on the roots of ePlot, eModel and data sections, but not on signature or global ones.
// The value is a double, so a sheet can be placed between two others: 1.5 falls between 1 and 2.
inline constexpr char plotOrder[] = "plotOrder";
inline constexpr char positionX[] = "positionX";
inline constexpr char positionY[] = "positionY";
inline constexpr char positionZ[] = "positionZ";
inline constexpr char primaryContentId[] = "primaryContentId";
inline constexpr char privilege[] = "privilege";
inline constexpr char projectionType[] = "projectionType";
// Ends in a capital ID, whereas objectId, contentId, setId and schemaId end in Id.
inline constexpr char propertyReferenceID[] = "propertyReferenceID";
inline constexpr char provider[] = "provider";
inline constexpr char red[] = "red";
inline constexpr char refs[] = "refs";
inline constexpr char renderableRef[] = "renderableRef";
inline constexpr char request[] = "request";
inline constexpr char resetFlags[] = "resetFlags";
inline constexpr char resourceURI[] = "resourceURI";
inline constexpr char role[] = "role";
inline constexpr char rotation[] = "rotation";
inline constexpr char scanned[] = "scanned";
inline constexpr char scannedResolution[] = "scannedResolution";
inline constexpr char schemaId[] = "schemaId";
inline constexpr char schemaLocation[] = "schemaLocation";
inline constexpr char setId[] = "setId";
inline constexpr char show[] = "show";
inline constexpr char size[] = "size";
inline constexpr char smoothTransition[] = "smoothTransition";
inline constexpr char state[] = "state";
inline constexpr char targetX[] = "targetX";
inline constexpr char targetY[] = "targetY";
inline constexpr char targetZ[] = "targetZ";
inline constexpr char title[] = "title";
inline constexpr char transform[] = "transform";
inline constexpr char TransitionType[] = "TransitionType";
inline constexpr char transparent[] = "transparent";
inline constexpr char type[] = "type";
inline constexpr char units[] = "units";
inline constexpr char UpDownAngle[] = "UpDownAngle";
inline constexpr char UpDownDistance[] = "UpDownDistance";
inline constexpr char upVectorX[] = "upVectorX";
inline constexpr char upVectorY[] = "upVectorY";
inline constexpr char upVectorZ[] = "upVectorZ";
inline constexpr char uri[] = "uri";
inline constexpr char useDefaultPropertyIfMissing[] = "useDefaultPropertyIfMissing";
inline constexpr char value[] = "value";
// A descriptor's root states its version twice, here and at the end of its namespace value.
// startRoot() formats the number once and uses that text for both, so the two cannot disagree.
inline constexpr char version[] = "version";
inline constexpr char visible[] = "visible";
inline constexpr char width[] = "width";
inline constexpr char zOrder[] = "zOrder";
}  // namespace Attribute

// Properties that say what made a package.
namespace PackageProperty {
// These are char, unlike the names in HiddenProperty, so comparing one with a char16_t text needs
// a conversion first.
inline constexpr char SourceProductVendor[] = "SourceProductVendor";
inline constexpr char SourceProductName[] = "SourceProductName";
inline constexpr char SourceProductVersion[] = "SourceProductVersion";
inline constexpr char DWFProductVendor[] = "DWFProductVendor";
inline constexpr char DWFProductVersion[] = "DWFProductVersion";
inline constexpr char DWFPackagingVersion[] = "DWFPackagingVersion";
inline constexpr char DWFFormatVersion[] = "DWFFormatVersion";
// The one name in this group whose text differs from its identifier, by the leading underscore. A
// lookup with the identifier's spelling would miss it.
inline constexpr char PasswordEncryptedDocument[] = "_PasswordEncryptedDocument";
}  // namespace PackageProperty

// Properties in which a descriptor carries members of its section, and their category.
namespace HiddenProperty {
// provideProperty() recognises the three names below without looking at the category. The category
// does count when it searches for a property already present: the same name under another category
// is a different property there.
inline constexpr char16_t Category[] = u"hidden";
// For kinds with readsLabels, provideProperty() hands the value to setLabel() and then adds the
// property itself too. On signature and global sections it stays an ordinary property.
inline constexpr char16_t Label[] = u"_Label";
inline constexpr char16_t LabelIconResourceID[] = u"_LabelIconResourceID";
// Takes the same path as _Label, but ends in setInitialURI(). A further member carried this way
// needs a name here and a line of its own in provideProperty().
inline constexpr char16_t InitialURI[] = u"_InitialURI";
}  // namespace HiddenProperty

// What a resource is for.
namespace Role {
// An identifier cannot begin with a digit, so the 2d and 3d of the text move to its end. The texts
// contain single spaces, which are part of the match.
inline constexpr char16_t Graphics2D[] = u"2d streaming graphics";
inline constexpr char16_t Graphics3D[] = u"3d streaming graphics";
inline constexpr char16_t Descriptor[] = u"descriptor";
inline constexpr char16_t Thumbnail[] = u"thumbnail";
inline constexpr char16_t VectorOverlay2D[] = u"2d vector overlay";
inline constexpr char16_t VectorMarkup2D[] = u"2d vector markup";
// The capitals are part of the text: "rml markup" would be another role.
inline constexpr char16_t RMLMarkup[] = u"RML markup";
inline constexpr char16_t Preview[] = u"preview";
inline constexpr char16_t OverlayPreview[] = u"overlay preview";
inline constexpr char16_t MarkupPreview[] = u"markup preview";
inline constexpr char16_t RasterOverlay[] = u"raster overlay";
inline constexpr char16_t RasterMarkup[] = u"raster markup";
inline constexpr char16_t Font[] = u"font";
inline constexpr char16_t Metadata[] = u"metadata";
inline constexpr char16_t PackageSignature[] = u"package signature";
inline constexpr char16_t SectionSignature[] = u"section signature";
inline constexpr char16_t FilesetSignature[] = u"fileset signature";
// The role that DWFSignatureResource gives itself and that DWFSignatureSection::getSignature()
// asks for. The three roles above end in the same word but are different texts, so a resource with
// the role "package signature" yields null there.
inline constexpr char16_t Signature[] = u"signature";
inline constexpr char16_t ObjectDefinition[] = u"object definition";
// Contains the whole of "object definition", so searching for that text inside a role would also
// find this one. Compare complete roles, here and for the two content presentation roles.
inline constexpr char16_t MarkupObjectDefinition[] = u"markup object definition";
inline constexpr char16_t Texture[] = u"texture";
inline constexpr char16_t ContentPresentation[] = u"content presentation";
inline constexpr char16_t MarkupContentPresentation[] = u"markup content presentation";
inline constexpr char16_t Animation[] = u"animation";
inline constexpr char16_t Note[] = u"note";
// Spelled with a capital D, as is "3D markup", whereas "3d streaming graphics" has a small one.
// Using the constants avoids mixing them up.
inline constexpr char16_t MarkupGraphics3D[] = u"3D markup graphics";
inline constexpr char16_t Markup3D[] = u"3D markup";
inline constexpr char16_t ContentDefinition[] = u"content definition";
inline constexpr char16_t Icon[] = u"icon";
inline constexpr char16_t ObservationMesh[] = u"observation mesh";
inline constexpr char16_t GeographicCoordinateSystem[] = u"geographic coordinate system";
inline constexpr char16_t GraphicsExtension2D[] = u"2d graphics extension";
inline constexpr char16_t GraphicsDictionary2D[] = u"2d graphics dictionary";
inline constexpr char16_t RasterReference[] = u"raster reference";
// No writer here uses it; it decides by which resource a password is tested.
inline constexpr char16_t RightsDocument[] = u"Rights Document";
}  // namespace Role

// The type keys of the section kinds.
namespace SectionType {
// KindFactory takes these as template arguments, which is why they are named arrays: a string
// literal is not allowed there. Being inline, each is one object in the whole program, so a
// factory type is the same type in every source file that names it.
inline constexpr char16_t EPlot[] = u"com.rovuzoda.dwf.ePlot";
inline constexpr char16_t EModel[] = u"com.rovuzoda.dwf.eModel";
inline constexpr char16_t Data[] = u"com.rovuzoda.dwf.Data";
// Ends in a small "signatures", although the prefix and the interface name have a capital and the
// Data key above keeps its own.
inline constexpr char16_t Signatures[] = u"com.rovuzoda.dwf.signatures";
// Begins with the complete ePlot key, so a test of the beginning alone would take a global section
// for a sheet. The eModel pair behaves the same way.
inline constexpr char16_t EPlotGlobal[] = u"com.rovuzoda.dwf.ePlotGlobal";
inline constexpr char16_t EModelGlobal[] = u"com.rovuzoda.dwf.eModelGlobal";
}  // namespace SectionType

}  // namespace DWFPackaging::DWFXML

namespace DWFPackaging::DWFXXML {

// The MIME type of a graphic resource that is XAML and goes into its section's fixed page.
inline constexpr char16_t kFixedPageMIME[] = u"application/vnd.zevo-package.dwfx-fixedpage+xml";

}  // namespace DWFPackaging::DWFXXML
