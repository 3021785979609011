#pragma once

// The opcodes that build the tree of segments and refer to what it holds. Names and conditions have at most 255 bytes
// in the binary form. Objects are known by the index of their tag.

#include "dwf/w3dtk/coding/handler.h"

class TK_Open_Segment : public w3d::Handler<TK_Open_Segment> {
public:
    TK_Open_Segment() : Handler(TKE_Open_Segment) {}

    std::string name;
    void SetSegment(std::string_view segment) { name = segment; }

protected:
    void fields(w3d::Coder& io) override;
};

class TK_Close_Segment : public w3d::Handler<TK_Close_Segment> {
public:
    TK_Close_Segment() : Handler(TKE_Close_Segment) {}

protected:
    void fields(w3d::Coder& io) override;
    TK_Status write_tags(BStreamFileToolkit& toolkit) override;
};

class TK_Reopen_Segment : public w3d::Handler<TK_Reopen_Segment> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};

    TK_Reopen_Segment() : Handler(TKE_Reopen_Segment) {}

    int32_t index = -1;

protected:
    void fields(w3d::Coder& io) override;
};

// Include_Segment and Style_Segment: another segment's contents or attributes, where the condition holds.
class TK_Referenced_Segment : public w3d::Handler<TK_Referenced_Segment> {
public:
    static constexpr w3d::Traits traits{.tagged = true};

    explicit TK_Referenced_Segment(uint8_t opcode) : Handler(opcode) {}

    std::string name;
    std::string condition;
    void SetSegment(std::string_view segment) { name = segment; }
    void SetCondition(std::string_view text) { condition = text; }

protected:
    void fields(w3d::Coder& io) override;
};

// An object once more, where the condition holds.
class TK_Reference : public w3d::Handler<TK_Reference> {
public:
    static constexpr w3d::Traits traits{.binary_since = 1520, .tagged = true};

    TK_Reference() : Handler(TKE_Reference) {}

    int32_t index = 0;
    std::string condition;
    void SetCondition(std::string_view text) { condition = text; }

protected:
    void fields(w3d::Coder& io) override;
};

// Repeat_Object: a variant of one object is that of another, moved.
class TK_Instance : public w3d::Handler<TK_Instance> {
public:
    static constexpr w3d::Traits traits{.tagged = true};

    TK_Instance() : Handler(TKE_Repeat_Object) {}
    TK_Instance(int from_index, int from_variant, int to_index, int to_variant, int options, const float* matrix);

    int32_t from_index = 0;
    int32_t from_variant = 0;
    int32_t to_index = 0;
    int32_t to_variant = 0;
    uint8_t options = 0;
    w3d::Matrix matrix{};

protected:
    void fields(w3d::Coder& io) override;
    TK_Status write_tags(BStreamFileToolkit& toolkit) override;
};

// Priority, Renumber_Key_Global and Renumber_Key_Local.
class TK_Renumber : public w3d::Handler<TK_Renumber> {
public:
    static constexpr w3d::Traits traits{.objects = 0, .reset_keeps = true};

    explicit TK_Renumber(uint8_t opcode) : Handler(opcode) {}

    int32_t value = 0;

protected:
    void fields(w3d::Coder& io) override { io.field("Value", value); }
};

class TK_Delete_Object : public w3d::Handler<TK_Delete_Object> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};

    TK_Delete_Object() : Handler(TKE_Delete_Object) {}

    int32_t index = -1;

protected:
    void fields(w3d::Coder& io) override;
};

// The attributes that follow, up to a Termination, are those of the last geometry.
class TK_Geometry_Attributes : public w3d::Handler<TK_Geometry_Attributes> {
public:
    static constexpr w3d::Traits traits{.objects = 0, .clonable = false};

    TK_Geometry_Attributes() : Handler(TKE_Geometry_Attributes) {}

    TK_Status Execute(BStreamFileToolkit& toolkit) override;

protected:
    void fields(w3d::Coder& io) override;
};

// Does not end the group for a reader, who waits for the Termination. In a text document that `TK_Header` began, the
// next Termination outside all segments ends the document.
class TK_Close_Geometry_Attributes : public w3d::Handler<TK_Close_Geometry_Attributes> {
public:
    static constexpr w3d::Traits traits{.objects = 0, .clonable = false};

    TK_Close_Geometry_Attributes() : Handler(TKE_Close_Geometry_Attributes) {}

    TK_Status Execute(BStreamFileToolkit&) override { return TK_Ok; }

protected:
    void fields(w3d::Coder& io) override;
};
