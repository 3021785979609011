#pragma once

// One named value. A package may hold very many, so the texts are pooled and the record that points to them is paged
// out while it is not in use. Returned texts are valid as long as the library is loaded. Not thread-safe.

#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "dwf/package/XMLSerializable.h"
#include "dwfcore/Ownable.h"
#include "dwfcore/XMLBuildable.h"
#include "dwfcore/paging/Proxy.h"

namespace DWFPackaging {

// A copy has the texts and the further attributes of its source, but neither its owner nor its observers.
class DWFProperty : public DWFXMLBuildable, public DWFXMLSerializable, public DWFOwnable {
public:
    // By namespace prefix, without the colon: the (name, value) pairs in the order of their addition.
    using tAttributeMap = std::map<DWFString, std::vector<std::pair<DWFString, DWFString>>>;

    struct tPropertyContent {
        const DWFString* name = &DWFString::Empty();
        const DWFString* category = &DWFString::Empty();
        const DWFString* type = &DWFString::Empty();
        const DWFString* units = &DWFString::Empty();
        const DWFString* value = &DWFString::Empty();
        tAttributeMap attributes;
    };

    // The image holds addresses in the string pool, so only this process can read it.
    struct tPropertyArchive {
        static std::vector<uint8_t> save(const tPropertyContent& content);
        static void load(tPropertyContent& content, const std::vector<uint8_t>& image);
    };

    DWFProperty() = default;
    DWFProperty(const DWFString& name, const DWFString& value, const DWFString& category = {},
                const DWFString& type = {}, const DWFString& units = {});
    DWFProperty(const DWFProperty&) = default;
    DWFProperty& operator=(const DWFProperty&) = default;
    ~DWFProperty() override;

    const DWFString& name() const;
    const DWFString& category() const;
    const DWFString& type() const;
    const DWFString& units() const;
    const DWFString& value() const;

    // A container goes on finding the property under the name and category that it had when it was added.
    void setName(const DWFString& name);
    void setCategory(const DWFString& category);
    void setType(const DWFString& type);
    void setUnits(const DWFString& units);
    void setValue(const DWFString& value);

    // An empty name or value is a DWFInvalidArgumentException.
    void addXMLAttribute(const DWFXMLNamespace& xmlNamespace, const DWFString& name, const DWFString& value);
    // A copy, because the original may be paged out at any time.
    tAttributeMap attributes() const;
    // The original, to be changed. From then on the property stays in memory.
    tAttributeMap& attributes();

    // Attributes beyond the five are kept; those without a prefix under "unknown".
    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    using Proxy = DWFProxy<tPropertyContent, tPropertyArchive>;
    // Keeps the content from being paged out. Copying leaves it with the property that it belongs to.
    struct Pin {
        Pin() = default;
        Pin(const Pin&) {}
        Pin& operator=(const Pin&) { return *this; }

        std::unique_ptr<Proxy::Access<tPropertyContent>> access;
    };

    Proxy m_content;
    Pin m_pin;
};

}  // namespace DWFPackaging
