/*
 * Turns strings into streams and streams back into strings, so that tests can compare what the
 * packaging classes read and write as plain text. A null stream or an absent XML declaration
 * becomes a marker inside the text, which a test can expect or which shows up in the message of a
 * failed comparison.
 */
#pragma once

// Small parts and streams for tests of packages.

#include <string>
#include <utility>
#include <vector>

#include "dwf/opc/PhysicalLayer.h"
#include "dwf/opc/RelationshipContainer.h"
#include "dwfcore/BufferStream.h"
#include "tests/core/failure.h"

namespace testing_support {

using Texts = std::vector<std::string>;

// Made with new, so the caller has to delete it or hand it to something that does.
inline DWFCore::DWFInputStream* newStream(std::string bytes) {
    return new DWFCore::DWFBufferInputStream(std::move(bytes));
}

inline std::string bytesOf(const std::unique_ptr<DWFCore::DWFInputStream>& stream) {
    return stream ? readAll(*stream) : "(no stream)";
}

// A document without its declaration.
inline std::string bodyOf(const std::unique_ptr<DWFCore::DWFInputStream>& stream) {
    const std::string xml = bytesOf(stream);
    // The search starts at 1 to pass the bracket that opens the declaration, and so stops at the
    // root element even when blanks or a line break come before it.
    return xml.starts_with("<?xml ") ? xml.substr(xml.find('<', 1)) : "(no declaration) " + xml;
}

inline void parseInto(DWFCore::DWFXMLCallback& reader, std::string xml) {
    DWFCore::DWFBufferInputStream stream(std::move(xml));
    DWFCore::DWFXMLParser(&reader).parseDocument(stream);
}

// Each as "<last segment of its type> <target>".
inline Texts linksOf(const DWFPackaging::OPCRelationshipContainerInterface& source) {
    Texts links;
    for (const DWFPackaging::OPCRelationship* link : source.relationships()) {
        const DWFCore::DWFString type = DWFPackaging::OPCPartName::fileName(link->type());
        links.push_back(type.utf8() + " " + link->targetURI().utf8());
    }
    return links;
}

// Keeps what a package writes.
struct RecordingWriter : DWFPackaging::OPCPhysicalLayerWriter {
    void open() override {}
    void write(const DWFCore::DWFString& name, DWFCore::DWFInputStream* stream) override {
        names.push_back(name.utf8());
        bytes.push_back(readAll(*stream));
    }
    void close() override {}

    // Filled in step with bytes, so equal indexes belong to the same part.
    Texts names;
    Texts bytes;
};

}  // namespace testing_support
