#!/usr/bin/env python3
"""hostile_files.py [BUILD [WORD...]]

Makes small files that ask for much and draw next to nothing, and shows what `dwfhost info`, `properties` and `render`
take for each: processor seconds, peak megabytes, and "ok" or "no" for a picture or a code. A "!" marks what misses the
target of 4 s and 512 MB or ends by a signal. BUILD (default: build/) holds dwfhost. With WORDs, only the rows that have
one of them in their names are run. To add a kind of file, add a row to FILES.
"""

import io
import itertools
import multiprocessing
import os
import resource
import struct
import subprocess
import sys
import tempfile
import zipfile
import zlib

SECONDS, MEGABYTES = 4, 512
MB = 1 << 20
LINE = b"L 0,0 100,100 "

# A document is given as pieces, each either bytes or an iterable of pieces, so that a gigabyte is never held whole.


def flat(piece):
    if isinstance(piece, bytes):
        yield piece
    else:
        for part in piece:
            yield from flat(part)


def times(count, text):
    batch = max(1, MB // len(text))
    return [itertools.repeat(text * batch, count // batch), text * (count % batch)]


def numbered(count, pattern, period=None):
    return (pattern % (n % (period or count)) for n in range(count))


def archive(entries):
    out = io.BytesIO()
    with zipfile.ZipFile(out, "w", zipfile.ZIP_DEFLATED) as package:
        for name, pieces in entries.items():
            with package.open(name, "w") as entry:
                for piece in flat(pieces):
                    entry.write(piece)
    return out.getvalue()


# ---- DWF 6 ----

SHEET = (b"<Section type='com.rovuzoda.dwf.ePlot'>"
         b"<Toc><Resource role='descriptor' mime='text/xml' href='d'/>%s</Toc></Section>")
PAGE = b"<Resource role='2d streaming graphics' mime='application/x-w2d' href='w'/>"


def package(manifest=b"", sections=b"", descriptor=b"", opcodes=b"", version=b"06.01", **others):
    """One sheet with a line on it. The arguments are what its documents hold beside that."""
    return b"(DWF V06.00)" + archive({
        "manifest.xml": [b"<Manifest>", manifest, b"<Sections>", SHEET % PAGE, sections, b"</Sections></Manifest>"],
        "d": [b"<Page>", descriptor, b"</Page>"],
        "w": [b"(W2D V" if version >= b"06" else b"(DWF V", version, b")", LINE, opcodes, b"(EndOfDWF)"],
        **others})


def properties(pieces):
    return package(descriptor=[b"<Properties>", pieces, b"</Properties>"])


def resources(pieces):
    return package(descriptor=[b"<Resources>", pieces, b"</Resources>"])


def presentations(nodes, named=1):
    document = [b"<ContentPresentation><Presentations><Presentation><Views><View><Nodes>", times(nodes, b"<Node/>"),
                b"</Nodes></View></Views></Presentation></Presentations></ContentPresentation>"]
    return package(manifest=times(named, b"<Presentations href='p'/>"), p=document)


def colliding_texts(doublings):
    """2^doublings texts with one std::hash. In libstdc++ two words in a row may both flip the top bit of their mix."""
    factor, mask = 0xC6A4A7935BD1E995, (1 << 64) - 1
    inverse = pow(factor, -1, 1 << 64)

    def mixed(word, by):
        word = word * by & mask
        return (word ^ word >> 47) * by & mask

    def text(word):
        units = struct.unpack("<4H", struct.pack("<Q", word))
        return "".join(map(chr, units)).encode() if all(0x100 <= unit < 0xD800 for unit in units) else None

    for word in itertools.count(0x4E004E004E004E00):
        twin = mixed(mixed(word, factor) ^ 1 << 63, inverse)
        if text(twin):
            return map(b"".join, itertools.product([text(word) * 2, text(twin) * 2], repeat=doublings))


# ---- 2D streams ----


def blank_png(side):
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))

    return (b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", struct.pack(">IIBBBBB", side, side, 1, 0, 0, 0, 0)) +
            chunk(b"IDAT", zlib.compress(bytes((side // 8 + 1) * side), 9)) + chunk(b"IEND", b""))


def image(png):
    """The host decodes by what the bytes are, whatever the opcode calls them."""
    return b"(Image JPEG 1 8192,8192 0,0 100,100 (%d %s))" % (len(png), png.hex().encode())


def text_without_font(letters):
    return b"(Text 0,0 \"" + b"0378" * letters + b"\")"


# ---- DWFx ----

RELATIONSHIP = (b"<Relationship Target='/s'"
                b" Type='http://schemas.rovuzoda.com/dwfx/2007/relationships/documentsequence'/>")


def dwfx(relationships=b"", descriptor=b"", **others):
    data = bytearray(archive({
        "_rels/.rels": [b"<Relationships>", RELATIONSHIP, relationships, b"</Relationships>"],
        "s": b"<DWFDocumentSequence><ManifestReference Source='/m'/></DWFDocumentSequence>",
        "m": [b"<Manifest><Sections>", SHEET % b"", b"</Sections></Manifest>"],
        "d": [b"<Page>", descriptor, b"</Page>"],
        **others}))
    data[6] = 2  # the flag by which the filter knows DWFx: packed at the highest level
    return bytes(data)


FILES = {
    "images: 8 blank PNGs of 8192 x 8192": lambda: package(opcodes=times(8, image(blank_png(8192)))),
    "fonts: going round 1,025 names": lambda: package(opcodes=numbered(100_000, b"(Font (Name f%d))(Text 0,0 a)", 1025)),
    "fonts: 20 long texts that no font has": lambda: package(opcodes=times(20, text_without_font(60_000))),
    "stream: 200,000 ends of a group named in 2 MB":
        lambda: package(opcodes=[b"(GroupBegin ", times(2 * MB, b"g"), b")", times(200_000, b"(GroupEnd)")]),
    "stream: a million block references": lambda: package(opcodes=times(10**6, b"(BlockRef 'Null' 0 0 0)"), version=b"00.55"),
    "stream: a macro of two million fonts":
        lambda: package(opcodes=[b"(Macro 1 1 (", times(2 * 10**6, b"(Font)"), b"))"]),
    "stream: 600 MB of blanks in a line": lambda: package(opcodes=[b"L 0,0", times(600 * MB, b" "), b"9,9 "]),
    "package: a million sections": lambda: package(sections=times(10**6, b"<Section/>")),
    "package: 50,000 sheets of one long descriptor":
        lambda: package(sections=times(50_000, SHEET % PAGE), descriptor=times(10**5, b"<a/>")),
    "package: a million resources": lambda: resources(times(10**6, b"<GraphicResource/>")),
    "package: 60,000 pages of one entry":
        lambda: package(sections=times(60_000, b"<Section><Toc>%s</Toc></Section>" % PAGE)),
    "package: 380,000 different properties": lambda: properties(numbered(380_000, b"<Property name='%d'/>")),
    "package: a million presentation nodes": lambda: presentations(10**6),
    "package: presentations named 10,000 times": lambda: presentations(10**5, named=10_000),
    "package: a tag of 50 million attributes": lambda: package(manifest=[b"<a", times(50 * 10**6, b" b=''"), b"/>"]),
    "package: a value of 250 MB": lambda: properties([b"<Property value='", times(250 * MB, b"v"), b"'/>"]),
    "package: 200 million unknown elements": lambda: package(manifest=[b"<a>", times(200 * 10**6, b"<b/>"), b"</a>"]),
    "package: 900 MB of line breaks": lambda: package(manifest=times(900 * MB, b"\n")),
    "package: ten million properties": lambda: properties(times(10**7, b"<Property/>")),
    "package: a list of 50 million ids":
        lambda: resources([b"<Resource contentIds='", times(50 * 10**6, b"c "), b"'/>"]),
    "package: 65,536 values with one std::hash":
        lambda: properties(b"<Property value='%s'/>" % text for text in colliding_texts(16)),
    "DWFx: ten million relationships": lambda: dwfx(relationships=times(10**7, b"<Relationship/>")),
    "DWFx: ten million resources":
        lambda: dwfx(descriptor=[b"<Resources>", times(10**7, b"<Resource/>"), b"</Resources>"]),
}


def make(name, path):
    with open(path, "wb") as file:
        file.write(FILES[name]())


def measure(command):
    def confine():
        resource.setrlimit(resource.RLIMIT_CPU, (60, 60))
        resource.setrlimit(resource.RLIMIT_AS, (4 << 30, 4 << 30))

    child = subprocess.Popen(command, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL, preexec_fn=confine)
    _, status, usage = os.wait4(child.pid, 0)
    seconds, megabytes = usage.ru_utime + usage.ru_stime, usage.ru_maxrss // 1024
    missed = seconds >= SECONDS or megabytes >= MEGABYTES or os.WIFSIGNALED(status)
    return f"{seconds:6.2f} s {megabytes:4} MB {'no' if status else 'ok'}{'!' if missed else ' '}"


def main(build=os.path.join(os.path.dirname(__file__), "..", "build"), *words):
    dwfhost = os.path.join(build, "dwfhost")
    print(f"{'':48}{'bytes':>9}{'info':>20}{'properties':>20}{'render':>20}")
    with tempfile.TemporaryDirectory() as work:
        path, picture = os.path.join(work, "file.dwf"), os.path.join(work, "picture.png")
        for name in FILES:
            if words and not any(word in name for word in words):
                continue
            # In a process of its own, because a child's peak memory starts at its parent's.
            maker = multiprocessing.Process(target=make, args=(name, path))
            maker.start()
            maker.join()
            if maker.exitcode:
                sys.exit("could not make " + name)
            commands = ["info", path], ["properties", path], ["render", path, picture]
            figures = "".join(measure([dwfhost, *command]) for command in commands)
            print(f"{name:48}{os.path.getsize(path):9} {figures}", flush=True)


if __name__ == "__main__":
    main(*sys.argv[1:])
