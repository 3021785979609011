#pragma once

#include <memory>

#include "dwf/XAML/file.h"
#include "dwf/XAML/reader/parser.h"

// Reads the side file: each element that names a class becomes an object in the file's queue. An element that its
// class refuses is dropped without a word, and any other element is looked through.
class WT_XAML_W2X_Parser final : public xaml::Parser {
public:
    WT_XAML_W2X_Parser(WT_XAML_File& file, xaml::Turn& turn) : Parser(file.w2xInputStream.get(), turn), m_file(file) {}

    // Pays for memory that an object of this turn takes. Throws beyond `limits::queued_bytes`, and as `spend` does.
    void charge(size_t bytes);

    struct Class_Reader;

private:
    int64_t number_of(std::string_view name, const xaml::Attribute_Map& attributes) override;
    void processStartElement(std::string_view name, const xaml::Attribute_Map& attributes, int64_t number) override;
    void processEndElement() override;
    void processText(std::string_view text) override;

    void read_object(const Class_Reader& reader, const xaml::Attribute_Map& attributes);

    WT_XAML_File& m_file;
    // The object whose children or text are being read.
    std::unique_ptr<WT_Object> m_open;
    const Class_Reader* m_open_reader = nullptr;
    std::string m_text;
    size_t m_queued_bytes = 0;
};
