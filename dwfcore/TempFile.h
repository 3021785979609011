#pragma once

// A scratch file that is first written once and then read any number of times.
// It lies in $TMP, else $TMPDIR, else /tmp, and only its owner may read it: it may hold deciphered data.

#include <memory>

#include "dwfcore/File.h"

namespace DWFCore {

class DWFTempFile {
public:
    // A new, empty file whose name begins with `nameTemplate`. The caller deletes the result.
    static DWFTempFile* Create(const DWFString& nameTemplate, bool deleteOnClose);
    virtual ~DWFTempFile();

    const DWFFile& file() const { return m_file; }

    // Takes the file's name away, so that nothing stays behind however the process ends. It can then be read once only.
    void hide();

    // Buffered. It stays ours, and is gone after the first getInputStream().
    DWFOutputStream* getOutputStream();

    // Ends the writing, and throws if bytes were lost in it. The caller deletes the stream, which may outlive us.
    DWFInputStream* getInputStream();

private:
    DWFTempFile(const DWFFile& file, std::unique_ptr<DWFOutputStream> output, bool deleteOnClose);

    DWFFile m_file;
    std::string m_path;  // so that deleting the file takes no memory
    std::unique_ptr<DWFOutputStream> m_output;
    std::unique_ptr<DWFInputStream> m_input;  // of a hidden file
    bool m_deleteOnClose;
};

}  // namespace DWFCore
