#pragma once

// What the readers of package documents have in common. A reader turns elements into objects and hands each to a
// virtual provide operation, which a derived class overrides to keep what it wants. An object that is provided
// belongs to the receiver. Not thread-safe.

#include <memory>
#include <string_view>
#include <utility>

#include "dwfcore/Attributes.h"
#include "dwfcore/XMLParser.h"

namespace DWFCore {

// Follows the nesting of a document and takes the accepted prefixes off its element names.
class DWFXMLReader : public DWFXMLFormatCallback {
public:
    // Reads one whole document. However that ends, the reader is ready for the next, which a DWFXMLParser of the
    // caller's own cannot see to when the XML breaks off.
    void parse(DWFInputStream& document);

    void notifyStartElement(const char* name, const char** attributes) override;
    void notifyEndElement(const char* name) override;
    void notifyCharacterData(const char* characters, int length) override;

protected:
    explicit DWFXMLReader(Prefixes prefixes = {}) : m_prefixes(prefixes) {}

    virtual void onStartElement(std::string_view name, const char** attributes) = 0;
    virtual void onEndElement(std::string_view /*name*/) {}
    // One run of text may come in several calls.
    virtual void onText(std::string_view /*text*/) {}
    // Drops whatever is half read. Runs before each root element and after a failure; must not throw.
    virtual void onReset() {}

    // Of the element that starts or ends; 0 for the root.
    unsigned depth() const { return m_depth; }
    Prefixes prefixes() const { return m_prefixes; }
    // For onStartElement(): nothing inside this element is reported, nor its end.
    void skipElement() { m_skippedDepth = m_depth; }

private:
    static constexpr unsigned kNotSkipping = ~0u;

    bool skipping() const { return m_skippedDepth != kNotSkipping; }
    void reset();
    template <class Step>
    void resettingOnFailure(Step&& step);

    Prefixes m_prefixes;
    unsigned m_depth = 0;
    unsigned m_skippedDepth = kNotSkipping;
};

// Reads one whole document into any callback. One that is a DWFXMLReader is ready for the next, however that ends.
void parseInto(DWFXMLCallback& callback, DWFInputStream& document);

// Lets a second reader of the same class see every value first, and replace or withhold it.
// `Reader` is the class that derives from this and declares the provide operations.
template <class Reader>
class DWFFilterChain {
public:
    Reader* getFilter() const { return m_filter; }
    // Null for none. The filter stays the caller's.
    void setFilter(Reader* filter) { m_filter = filter; }

protected:
    // What the filter makes of a value.
    template <class Operation, class Value>
    Value _filtered(Operation operation, Value value) const {
        return m_filter ? Value((m_filter->*operation)(value)) : value;
    }

    // Hands a value through the filter to this reader: _provide(&Reader::provideName, name).
    template <class Operation, class Value>
    auto _provide(Operation operation, Value value) {
        return (static_cast<Reader*>(this)->*operation)(_filtered(operation, std::move(value)));
    }

    // The same for an object that the reader has built, with whatever else the operation takes. A filter that answers
    // null keeps the object for itself, and this reader hears nothing of it. One that throws has not taken it.
    template <class Operation, class Object, class... Context>
    Object* _provideBuilt(Operation operation, std::unique_ptr<Object> object, Context&&... context) {
        Object* const passed = m_filter ? (m_filter->*operation)(object.get(), context...) : object.get();
        (void)object.release();
        return passed ? (static_cast<Reader*>(this)->*operation)(passed, context...) : nullptr;
    }

private:
    Reader* m_filter = nullptr;
};

// Gives a reader a filter for the length of a block, so that no later read calls one that is gone.
template <class Reader>
class ScopedFilter {
public:
    ScopedFilter(Reader& reader, Reader* filter) : m_reader(reader), m_former(reader.getFilter()) {
        m_reader.setFilter(filter);
    }
    ScopedFilter(const ScopedFilter&) = delete;
    ScopedFilter& operator=(const ScopedFilter&) = delete;
    ~ScopedFilter() { m_reader.setFilter(m_former); }

private:
    Reader& m_reader;
    Reader* m_former;
};

}  // namespace DWFCore
