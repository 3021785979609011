/*
 * Builds content documents as text, serves them to a reader from memory and turns what was loaded
 * back into short strings that a test can compare. A Library puts its body into a Shelf under the
 * name its content asks for, and the content reads it from there at the first load. The writing
 * helpers return the text inside the root element, so that a body can be compared with the one
 * that was put in. Changing a stored document has no effect on a content already loaded until that
 * is unloaded.
 */
#pragma once

// Content libraries for tests: hand-written documents, the packages around them, and short ways to look inside.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "dwf/package/content/ContentManager.h"
#include "tests/package/packages.h"
#include "tests/support/strings.h"

namespace DWFPackaging::test {

// A small house, in the very form in which it is written.
inline const std::string kHouse =
    R"(<dwf:SharedProperties>)"
    R"(<dwf:Properties id="fire" label="Fire" schemaId="safety" refs="law ">)"
    R"(<dwf:Property name="rating" value="30" units="min"/></dwf:Properties>)"
    R"(<dwf:Properties id="law"><dwf:Property name="code" value="B2"/></dwf:Properties>)"
    R"(</dwf:SharedProperties><dwf:Classes>)"
    R"(<dwf:Class id="door" label="Door" classRefs="part "><dwf:Property name="kind" value="door"/></dwf:Class>)"
    R"(<dwf:Class id="part"><dwf:Property name="kind" value="part"/><dwf:Property name="maker" value="us"/>)"
    R"(<dwf:Properties id="costs" setId="money"><dwf:Property name="price" value="9"/></dwf:Properties></dwf:Class>)"
    R"(</dwf:Classes><dwf:Features>)"
    R"(<dwf:Feature id="lock" classRefs="part "/>)"
    R"(</dwf:Features><dwf:Entities>)"
    R"(<dwf:Entity id="frame" entityRefs="oak " featureRefs="lock "/>)"
    R"(<dwf:Entity id="oak" refs="fire " classRefs="door "><dwf:Property name="wood" value="oak"/></dwf:Entity>)"
    R"(</dwf:Entities><dwf:Objects>)"
    R"(<dwf:Object id="back" refs="costs " entityRef="oak"/>)"
    R"(<dwf:Object id="front" entityRef="frame" featureRefs="lock ">)"
    R"(<dwf:Object id="leaf" entityRef="oak"><dwf:Property name="wood" value="ash" category="real"/></dwf:Object>)"
    R"(</dwf:Object></dwf:Objects><dwf:Groups>)"
    R"(<dwf:Group id="all" contentElementRefs="lock ways "/>)"
    R"(<dwf:Group id="ways" contentElementRefs="front back leaf "/>)"
    R"(</dwf:Groups>)";

inline std::string contentDocument(const std::string& body) {
    return R"(<dwf:Content version="1.5">)" + body + "</dwf:Content>";
}

// The version differs from that of contentDocument, so a mix-up of the two would show.
inline std::string instancesDocument(const std::string& instances) {
    return R"(<dwf:SectionContent version="9"><dwf:Instances>)" + instances + "</dwf:Instances></dwf:SectionContent>";
}

// What stands inside the root element.
inline std::string inside(const std::string& document) {
    // Without an XML declaration, find gives npos, and npos + 1 wraps round to 0, the start of the
    // text. With one, the search starts behind it, so its own version is not taken for the root's.
    // An empty root such as version="1.5"/> ends with the text, and the result is "".
    const size_t begin = document.find('>', document.find("version=\"", document.find("?>") + 1)) + 1;
    return begin == document.size() ? "" : document.substr(begin, document.rfind('<') - begin);
}

inline std::string bodyOf(DWFContent& content) { return inside(written(content, DWFXMLSerializable::eContent)); }

inline std::string instancesOf(DWFContent& content, const DWFString& resourceID) {
    // Chooses the resource whose instances the next line writes, so it has to come first.
    content.setCurrentResourceID(resourceID);
    return written(content, DWFXMLSerializable::eSectionContent);
}

inline void readInstances(DWFContent& content, const DWFString& resourceID, const std::string& instances) {
    DWFBufferInputStream document(instancesDocument(instances));
    content.loadResourceInstances(resourceID, document);
}

template <class Elements>
std::string ids(const Elements& elements) {
    std::string list;
    for (auto* element : elements) list += (list.empty() ? "" : " ") + element->id().utf8();
    return list;
}

inline std::string texts(const IteratorPtr<DWFString>& iterator) {
    std::string list;
    for (const DWFString& text : iterator) list += (list.empty() ? "" : " ") + text.utf8();
    return list;
}

inline std::string values(const IteratorPtr<DWFProperty*>& properties) {
    std::string list;
    for (DWFProperty* property : properties)
        list += (list.empty() ? "" : " ") + property->name().utf8() + "=" + property->value().utf8();
    return list;
}

using testing_support::repeated;

// A package reader that serves documents out of a map, which a test may change.
struct Shelf : DWFPackageReader {
    // A name that is not in the map gives a null stream, which is how a test makes a document go
    // missing.
    std::unique_ptr<DWFInputStream> extract(const DWFString& name, bool) override {
        const auto found = documents.find(name.utf8());
        return found == documents.end() ? nullptr : std::make_unique<DWFBufferInputStream>(found->second);
    }

    Entries documents;
};

// A content that is yet to be loaded from a document with this body.
struct Library {
    explicit Library(const std::string& body) { store(body); }

    // Replaces the document under the same name. A content that is already loaded has to be
    // unloaded before it sees the new text.
    void store(const std::string& body) { shelf.documents["c.content.xml"] = contentDocument(body); }
    DWFContent& loaded() {
        content.load();
        return content;
    }

    // The order matters: the manager and the content point to the shelf, and the content is made
    // by the manager. Destruction runs the other way, so the shelf goes last.
    Shelf shelf;
    DWFContentManager manager{&shelf};
    DWFContent& content = *manager.addContent(u"c", &shelf);
};

}  // namespace DWFPackaging::test
