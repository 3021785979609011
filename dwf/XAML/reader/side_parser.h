#pragma once

#include <memory>

#include "dwf/XAML/file.h"
#include "dwf/XAML/reader/parser.h"

// Reads the side file: each element that names a class becomes an object in the file's queue, wherever it stands but in
// a macro draw. One that its class refuses is dropped without a word, and any other element is looked through.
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

    // An element whose children or text are being read. The object is null if its class has refused it.
    struct Container {
        std::unique_ptr<WT_Object> object;
        const Class_Reader* reader;
        size_t depth;
        std::string text = {};
    };

    bool is_child(std::string_view name) const;
    void read_child(std::string_view name, const xaml::Attribute_Map& attributes);
    void read_object(const Class_Reader& reader, const xaml::Attribute_Map& attributes);
    void close_container();
    void charge_object(const Class_Reader& reader, const WT_Object& object);
    void hold(size_t bytes);

    WT_XAML_File& m_file;
    std::vector<Container> m_open;
    int64_t m_named = 0;  // the number of the last name
    size_t m_queued_bytes = 0;
};
