#pragma once

// Texts and data that a stream only carries for the application.

#include "dwf/w3dtk/coding/handler.h"

// Nothing is written for an empty text.
class TK_Callback : public w3d::Handler<TK_Callback> {
public:
    TK_Callback() : Handler(TKE_Callback) {}

    std::string string;  // up to 65,535 bytes in a binary stream

protected:
    void fields(w3d::Coder& io) override { io.counted_text<uint16_t>("Length", "String", string); }
    bool prepare(BStreamFileToolkit&) override { return !string.empty(); }
};

class TK_Conditions : public w3d::Handler<TK_Conditions> {
public:
    static constexpr w3d::Traits traits{.since = 1150};

    TK_Conditions() : Handler(TKE_Conditional) {}

    std::string string;

protected:
    void fields(w3d::Coder& io) override;
};

// An empty text has no opcode.
class TK_User_Options : public w3d::Handler<TK_User_Options> {
public:
    TK_User_Options() : Handler(TKE_User_Options) {}

    std::string string;
    // Borrowed, and written behind the options as opcodes of their own. `Reset` resets and forgets them.
    std::array<BBaseOpcodeHandler*, 2> attached{};

    TK_Status Write(BStreamFileToolkit& toolkit) override;
    void Reset() override;

protected:
    void fields(w3d::Coder& io) override;
    TK_Status write_tags(BStreamFileToolkit& toolkit) override;
};

// Nothing is written for an empty text.
class TK_Unicode_Options : public w3d::Handler<TK_Unicode_Options> {
public:
    static constexpr w3d::Traits traits{.since = 905};

    TK_Unicode_Options() : Handler(TKE_Unicode_Options) {}

    std::vector<char16_t> units;
    void SetOptions(std::u16string_view text) { units.assign(text.begin(), text.end()); }

protected:
    void fields(w3d::Coder& io) override;
    bool prepare(BStreamFileToolkit& toolkit) override { return !units.empty() && Handler::prepare(toolkit); }
};

class TK_User_Index : public w3d::Handler<TK_User_Index> {
public:
    TK_User_Index() : Handler(TKE_User_Index) {}

    std::vector<int32_t> indices, values;  // a value for each index
    void SetIndices(int count, const int32_t* indices = nullptr, const int32_t* values = nullptr);

protected:
    void fields(w3d::Coder& io) override;
};

class TK_User_Value : public w3d::Handler<TK_User_Value> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};

    TK_User_Value() : Handler(TKE_User_Value) {}

    int32_t value = 0;

protected:
    void fields(w3d::Coder& io) override { io.field("Value", value); }
};

// This and TK_XML are no objects: a Tag behind one is for what stands before it, and a strict reader may ignore them.
class TK_User_Data : public w3d::Handler<TK_User_Data> {
public:
    static constexpr w3d::Traits traits{.objects = 0};

    TK_User_Data() : Handler(TKE_Start_User_Data) {}

    std::string data;  // any bytes

    TK_Status Execute(BStreamFileToolkit&) override { return TK_Ok; }

protected:
    void fields(w3d::Coder& io) override;
};

class TK_XML : public w3d::Handler<TK_XML> {
public:
    static constexpr w3d::Traits traits{.since = 705, .objects = 0};

    TK_XML() : Handler(TKE_XML) {}

    std::string data;

    TK_Status Execute(BStreamFileToolkit&) override { return TK_Ok; }

protected:
    void fields(w3d::Coder& io) override { io.counted_text<int32_t>("Size", "Data", data); }
};
