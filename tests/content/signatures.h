/*
 * Supplies a complete signature document and a helper that turns an element back into text, so
 * that tests can compare the two as strings. The pieces of the document join without line breaks,
 * because a comparison with written output is exact.
 */
#pragma once

#include <string>

#include "tests/package/packages.h"

namespace DWFPackaging::test {

// In the very form in which it is written. The serial number has twenty bytes.
inline const std::string kSignature =
    R"(<Signature xmlns="http://www.w3.org/2000/09/xmldsig#"><SignedInfo><CanonicalizationMethod/>)"
    R"(<SignatureMethod Algorithm="http://www.w3.org/2000/09/xmldsig#rsa-sha1"/>)"
    R"(<Reference uri="a.w2d"><DigestMethod Algorithm="http://www.w3.org/2000/09/xmldsig#sha1"/>)"
    R"(<DigestValue>AAAA</DigestValue></Reference></SignedInfo><SignatureValue>BBBB</SignatureValue>)"
    R"(<KeyInfo><KeyName>Jo &amp; Co</KeyName><X509Data><X509IssuerSerial><X509IssuerName>CN=Us</X509IssuerName>)"
    R"(<X509SerialNumber>730750818665451459101842416358141509827966271487</X509SerialNumber></X509IssuerSerial>)"
    R"(<X509SKI>a2V5</X509SKI><X509SubjectName>CN=Jo</X509SubjectName><X509Certificate>Y2VydA==</X509Certificate>)"
    R"(<X509CRL>Y3Js</X509CRL></X509Data></KeyInfo></Signature>)";

// Serializes into memory. The text may outgrow the 256 given here, as kSignature does. The
// serializer is detached before release() hands over the text, so it no longer holds the stream by
// then.
template <class Element>
std::string writtenWithPrefix(Element& element, const DWFString& prefix = {}) {
    DWFUUID ids;
    DWFBufferOutputStream output(256);
    DWFXMLSerializer serializer(ids);
    serializer.attach(output);
    element.serializeXML(serializer, prefix);
    serializer.detach();
    return output.release();
}

}  // namespace DWFPackaging::test
