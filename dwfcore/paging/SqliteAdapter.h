#pragma once

#include <memory>

#include "dwfcore/paging/PagingAdapter.h"

struct sqlite3;
struct sqlite3_stmt;

namespace DWFCore {

// A paging store in a temporary database that vanishes with the object. Failures throw DWFIOException.
// Not thread-safe: the memory manager's store is used under the manager's lock.
class DWFSqliteAdapter final : public DWFPagingAdapter {
public:
    DWFSqliteAdapter();

    void load(int32_t id, std::vector<uint8_t>& bytes) override;
    int32_t save(const std::vector<uint8_t>& bytes, int32_t id) override;
    void begin() override;
    void commit() override;
    void rollback() override;

private:
    struct Closer {
        void operator()(sqlite3* database) const;
        void operator()(sqlite3_stmt* statement) const;
    };
    using Statement = std::unique_ptr<sqlite3_stmt, Closer>;

    bool execute(const char* sql);
    Statement prepare(const char* sql);

    std::unique_ptr<sqlite3, Closer> m_database;
    Statement m_insert;
    Statement m_select;
    int32_t m_lastId = 0;
};

}  // namespace DWFCore
