#pragma once

// How the key information of a signature names the signer's certificate. The items keep their texts exactly as they
// were read: nothing here decodes or checks a certificate.

#include <cstdint>
#include <memory>
#include <vector>

#include "dwfcore/Iterator.h"
#include "dwfcore/XMLSerializer.h"

namespace DWFPackaging {

// An element that holds nothing but a text, as most in a signature do.
void writeTextElement(DWFCore::DWFXMLSerializer& serializer, const char* name, const DWFCore::DWFString& prefix,
                      const DWFCore::DWFString& text);

class X509DataItem {
public:
    virtual ~X509DataItem() = default;

    // Every element that is written gets `prefix`.
    virtual void serializeXML(DWFCore::DWFXMLSerializer& /*serializer*/, const DWFCore::DWFString& /*prefix*/) {}
};

class X509IssuerSerial : public X509DataItem {
public:
    void serializeXML(DWFCore::DWFXMLSerializer& serializer, const DWFCore::DWFString& prefix) override;

    const DWFCore::DWFString& issuerName() const { return m_issuerName; }
    void setIssuerName(const DWFCore::DWFString& name) { m_issuerName = name; }

    // -1 until one is set. The numbers of real certificates do not fit and are clamped; their text is exact.
    int32_t serialNumber() const;
    void setSerialNumber(int32_t number);
    // The number as it was read, and as it is written.
    const DWFCore::DWFString& serialNumberText() const { return m_serialNumber; }
    void setSerialNumberText(const DWFCore::DWFString& text) { m_serialNumber = text; }

private:
    DWFCore::DWFString m_issuerName;
    DWFCore::DWFString m_serialNumber = u"-1";
};

// An item that is one element with a text.
class X509TextItem : public X509DataItem {
public:
    void serializeXML(DWFCore::DWFXMLSerializer& serializer, const DWFCore::DWFString& prefix) override;

    const DWFCore::DWFString& value() const { return m_value; }
    void setValue(const DWFCore::DWFString& value) { m_value = value; }

protected:
    enum class WhenEmpty { Write, LeaveOut };
    X509TextItem(const char* element, WhenEmpty whenEmpty) : m_element(element), m_whenEmpty(whenEmpty) {}

private:
    const char* m_element;
    WhenEmpty m_whenEmpty;
    DWFCore::DWFString m_value;
};

// The subject key identifier, in Base64.
class X509SKI : public X509TextItem {
public:
    X509SKI();
};

// The subject's distinguished name. Not written while empty.
class X509SubjectName : public X509TextItem {
public:
    X509SubjectName();
};

// The certificate, in Base64. Not written while empty.
class X509Certificate : public X509TextItem {
public:
    X509Certificate();
};

// The certificate revocation list, in Base64.
class X509CRL : public X509TextItem {
public:
    X509CRL();
};

class X509Data {
public:
    virtual ~X509Data() = default;

    // Takes ownership. Null is accepted, and passed over in writing.
    void addItem(X509DataItem* item) { m_items.emplace_back(item); }
    DWFCore::IteratorPtr<X509DataItem*> items() const;

    // Without items nothing is written.
    virtual void serializeXML(DWFCore::DWFXMLSerializer& serializer, const DWFCore::DWFString& prefix);

private:
    std::vector<std::unique_ptr<X509DataItem>> m_items;
};

}  // namespace DWFPackaging
