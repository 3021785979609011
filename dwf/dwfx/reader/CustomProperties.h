#pragma once

// The part that holds the properties which an application gives a DWFx package. Parse into it to read one: the
// properties of nested sets end up in the one set too. Not thread-safe.

#include <memory>

#include "dwf/opc/Part.h"
#include "dwf/package/PropertySet.h"
#include "dwfcore/XMLReader.h"

namespace DWFPackaging {

class DWFXCustomPropertiesReader : public DWFXMLFormatCallback, public DWFFilterChain<DWFXCustomPropertiesReader> {
public:
    // Keep the property or hand it on. What the last reader hands on is dropped.
    virtual std::unique_ptr<DWFProperty> provideProperty(std::unique_ptr<DWFProperty> property) { return property; }

    void notifyStartElement(const char* name, const char** attributes) override;
    void notifyEndElement(const char* name) override;

private:
    std::unique_ptr<DWFProperty> m_current;
};

// The operations on properties are those of DWFPropertyContainer. The package names the part.
class DWFXCustomProperties : public OPCXMLPart, public DWFXCustomPropertiesReader {
public:
    void addProperty(DWFProperty* property, bool own) { m_set.addProperty(property, own); }
    DWFProperty* addProperty(const DWFString& name, const DWFString& value, const DWFString& category = {},
                             const DWFString& type = {}, const DWFString& units = {}) {
        return m_set.addProperty(name, value, category, type, units);
    }
    void removeProperty(DWFProperty* property, bool deleteIfOwned) { m_set.removeProperty(property, deleteIfOwned); }
    DWFProperty* findProperty(const DWFString& name, const DWFString& category = {}) {
        return m_set.findProperty(name, category);
    }
    IteratorPtr<DWFProperty*> getProperties(const DWFString& category = {}) { return m_set.getProperties(category); }

    DWFPropertySet& properties() { return m_set; }

    std::unique_ptr<DWFProperty> provideProperty(std::unique_ptr<DWFProperty> property) override;
    void serializeXML(DWFXMLSerializer& serializer) override;

private:
    DWFPropertySet m_set;
};

}  // namespace DWFPackaging
