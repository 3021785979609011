#!/usr/bin/env python3
"""hostile_files.py [BUILD [WORD...]]

Makes small files that ask for much and draw next to nothing, and shows what `dwfhost info`, `properties` and `render`
take for each: processor seconds, peak megabytes, and "ok" or "no" for a picture or a code. A "!" marks what misses the
target of 4 s and 512 MB or ends by a signal. BUILD (default: build/) holds dwfhost. With WORDs, only the rows that have
one of them in their names are run. To add a kind of file, add a row to FILES.
"""

import base64
import io
import itertools
import multiprocessing
import os
import random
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
SECTION = b"{\0\0\0\0\x11\0"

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
    document = [b"<ContentPresentation><Presentations><Presentation><Views><View><Nodes>", nodes,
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


def chunk(kind, data):
    return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))


def png(side, packed_rows, others=b""):
    return (b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", struct.pack(">IIBBBBB", side, side, 1, 0, 0, 0, 0)) + others +
            chunk(b"IDAT", packed_rows) + chunk(b"IEND", b""))


def blank_png(side, others=b""):
    return png(side, zlib.compress(bytes((side // 8 + 1) * side), 9), others)


def endless_png(megabytes):
    """One pixel, and zeros behind it."""
    packer = zlib.compressobj()
    pixel, zeros = (packer.compress(bytes(size)) + packer.flush(zlib.Z_FULL_FLUSH) for size in (2, MB))
    return png(1, pixel + megabytes * zeros)


def packed_text(size):
    return chunk(b"zTXt", b"t\0\0" + zlib.compress(bytes(size)))


def packed_profile(size):
    head = struct.pack(">I12x8s12x4s", size, b"GRAYXYZ ", b"acsp")
    return chunk(b"iCCP", b"p\0\0" + zlib.compress(head.ljust(size, b"\0")))


def image(png):
    """The host decodes by what the bytes are, whatever the opcode calls them."""
    return b"(Image JPEG 1 8192,8192 0,0 100,100 (%d %s))" % (len(png), png.hex().encode())


def section(pieces):
    packer = zlib.compressobj()
    return [SECTION, map(packer.compress, flat(pieces)), (packer.flush() for _ in "1"), b"}"]


def points(count):
    return times(count // 200, b"\x10\xc8" + struct.pack("<4h", 1, 1, -1, -1) * 100)


def text_without_font(letters):
    return b"(Text 0,0 \"" + b"0378" * letters + b"\")"


# ---- DWFx ----

RELATIONSHIP = (b"<Relationship Target='/s'"
                b" Type='http://schemas.rovuzoda.com/dwfx/2007/relationships/documentsequence'/>")


def dwfx(relationships=b"", descriptor=b"", sheets=1, **others):
    data = bytearray(archive({
        "_rels/.rels": [b"<Relationships>", RELATIONSHIP, relationships, b"</Relationships>"],
        "s": b"<DWFDocumentSequence><ManifestReference Source='/m'/></DWFDocumentSequence>",
        "m": [b"<Manifest><Sections>", times(sheets, SHEET % b""), b"</Sections></Manifest>"],
        "d": [b"<Page>", descriptor, b"</Page>"],
        **others}))
    data[6] = 2  # the flag by which the filter knows DWFx: packed at the highest level
    return bytes(data)


def fixed_page(markup=b"", side=b"", outer=b"", named=1, hrefs=(b"/p?dwfresource_1",), filler=0, resources=b"",
               **parts):
    """A page with a line on it, which `named` resources draw. `filler` bytes that do not shrink earn it more."""
    page = (b"<GraphicResource role='2d streaming graphics' href='%s'><Relationships><Relationship objectId='x' type="
            b"'http://schemas.rovuzoda.com/dwfx/2007/relationships/graphics2dextensionresource'/>"
            b"</Relationships></GraphicResource>")
    others = [b"<Resource role='2d graphics extension' objectId='x' href='/x'/>" if side else b"",
              [b"<Resource role='font' href='/%s'/>" % name.encode() for name in parts]]
    pages = (page % (href.replace(b"#", b"%d" % n)) for n, href in zip(range(named), itertools.cycle(hrefs)))
    return dwfx(descriptor=[b"<Resources>", pages, others, resources, b"</Resources>"],
                p=[b"<FixedPage ", outer, b">", canvas(1, [PATH % b"M0,0L9,9", markup]), b"</FixedPage>"],
                x=[b"<W2X VersionMajor='7' VersionMinor='0' NamePrefix='N'>", side, b"</W2X>"],
                filler=random.randbytes(filler), **parts)


def canvas(number, pieces):
    return [b"<Canvas Name='dwfresource_%d'><Canvas>" % number, pieces, b"</Canvas></Canvas>"]


def full_page(markup=b"", side=b"", **more):
    return fixed_page(markup, side, filler=800_000, **more)


def long_path(count, piece):
    return [b"<Path Stroke='#000000' Data='M0,0", times(count, piece), b"'/>"]


def macro(pieces):
    stream = b"".join(flat([b"(W2D V06.01)", section([b"(Macro 1 1 (", pieces, b"))"])]))
    return b"<Macro_Definition Index='1' Scale='1'>%s</Macro_Definition>" % base64.b64encode(stream)


PATH = b"<Path Stroke='#000000' Data='%s'/>"
AREA = (b"<Canvas.Resources><ResourceDictionary Source='/a'/></Canvas.Resources>"
        b"<Path Fill='{StaticResource a}' Data='M0,0h9v9z'/>")
FONT = b"<Embedded_Font FontUri='a'/>"
IMAGE = b"<PNG_Group4_Image Format='12' Width='1' Height='1' Area='0,0,9,9' Ref='a'/>"
LARGE_IMAGES = [IMAGE.replace(b"9,9", b"9999,9999").replace(b"'a'", ref) for ref in (b"'a'", b"'b'")]

# ---- 3D streams ----

MODEL_HEAD = b";; HSF V15.55 \n"
MODEL_LINE = b"l" + struct.pack("<6f", 0, 0, 20, 9, 9, 20)
TRIANGLE = struct.pack("<i9f", 3, 10, 10, 20, 11, 10, 20, 10, 11, 20)


def stretch(pieces):
    packer = zlib.compressobj()
    return [b"Z", map(packer.compress, flat([pieces, b"z"])), (packer.flush() for _ in "1")]


def model(opcodes, named=1, deflated=True, filler=800_000, sections=b""):
    """A stream with a line in it, which `named` sections draw. The filler does not shrink, and so earns it more."""
    return dwfx(descriptor=b"<Resources><GraphicResource role='3d streaming graphics' href='/w'/></Resources>",
                m=[b"<Manifest><Sections>", times(named, SHEET % b""), sections, b"</Sections></Manifest>"],
                filler=random.randbytes(filler),
                w=[MODEL_HEAD, MODEL_LINE, stretch(opcodes) if deflated else opcodes, b"\0"])


def shell(count, words, suboptions=b"\x10", points=TRIANGLE, first=b""):
    """Its face list is `first`, and then `count` times `words`."""
    return [b"S", suboptions, b"\0", points, struct.pack("<BiB", 1, 1 + len(first) + count * len(words), 8),
            first, times(count, words)]


def strips(count):
    return shell(count, bytes([102] + [0, 1, 2] * 34), suboptions=b"\x14")


def compressed_shell(triangles):
    """A band of triangles (a multiple of 4) whose points all lie at the origin."""
    workspace = struct.pack("<6i", 2, triangles, 4, 8, triangles + 2, 0) + b"\3" * (triangles - 1) + b"\2"
    workspace += bytes.fromhex("00000000 00A00060 00000000")
    return b"S\x51\0\5" + struct.pack("<i", len(workspace)) + workspace


def user_data(size):
    return [b"[" + struct.pack("<i", size), times(size, b"u"), b"]"]


def nested(depth, pieces):
    """Polycylinders, each in the collection of the one before."""
    return [(b"Q" + struct.pack("<iiBB", 0, 0, 0x10, 99)) * depth, pieces, b"\0\0" * depth]


def again(count, pieces):
    return times(count, b"".join(flat(pieces)))


# Four deflate blocks that hold nothing but their code tables.
EMPTY_BLOCKS = bytes.fromhex(
    "04c081000000000090ff6b100007020000000040feaf41001c080000000000f9bf060170200000000000e4ff1a")

FILES = {
    "images: 8 blank PNGs of 8192 x 8192": lambda: package(opcodes=times(8, image(blank_png(8192)))),
    "images: a PNG of one pixel and 8 GB": lambda: package(opcodes=image(endless_png(8000))),
    "images: a PNG with 900 texts of 7 MB":
        lambda: package(opcodes=image(blank_png(1, 900 * packed_text(7 * MB)))),
    "images: 1,000 PNGs with a profile of 7 MB":
        lambda: package(opcodes=times(1000, image(blank_png(1, packed_profile(7 * MB))))),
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
    "package: a million presentation nodes": lambda: presentations(times(10**6, b"<Node/>")),
    "package: a million colours in a model view":
        lambda: presentations([b"<ModelViewNode><ModelScene><InstanceAttributes id='i'>", times(10**6, b"<Color/>"),
                               b"</InstanceAttributes></ModelScene></ModelViewNode>"]),
    "package: presentations named 10,000 times": lambda: presentations(times(10**5, b"<Node/>"), named=10_000),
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
    "page: a Data of 200 MB": lambda: fixed_page(long_path(100 * MB, b"h1")),
    "page: a Data of 16 million points": lambda: full_page(long_path(16 * 10**6, b"h1")),
    "page: a Data of 4 million points": lambda: full_page(long_path(4 * 10**6, b"h1")),
    "page: a Data of 8 million figures": lambda: full_page(long_path(8 * 10**6, b"h1z")),
    "page: a Data of 50 MB of blanks": lambda: full_page(long_path(50 * MB, b" ")),
    "page: 10 Canvases in each other, with long Clips":
        lambda: full_page([[[b"<Canvas Clip='M0,0", times(2_500_000, b"h1"), b"'>"] for _ in range(10)],
                           b"</Canvas>" * 10]),
    "page: 25 million points in 25 Paths": lambda: full_page([long_path(10**6, b"h1") for _ in range(25)]),
    "page: 100 million empty Paths": lambda: fixed_page(times(10**8, b"<Path/>")),
    "page: 7 million empty Paths": lambda: full_page(times(7 * 10**6, b"<Path/>")),
    "page: a namespace of 100,000 letters, often used":
        lambda: fixed_page(times(30_000, b"<Path n:a=''/>"), outer=b"xmlns:n='%s'" % (b"n" * 100_000)),
    "page: 10,000 sheets of one large page": lambda: full_page(times(10**6, b"<Path/>"), sheets=10_000),
    "page: 10,000 sheets of one large side file": lambda: full_page(side=times(10**6, b"<a/>"), sheets=10_000),
    "page: 30,000 sheets of one small page": lambda: full_page(sheets=30_000),
    "page: 30 sheets of a million figures": lambda: full_page(long_path(10**6, b"z"), sheets=30),
    "page: 30,000 resources of one large page":
        lambda: fixed_page(times(10**6, b"<Path/>"), named=30_000, hrefs=[b"/p?dwfresource_#"]),
    "page: two large ones in turn, for a lost Canvas":
        lambda: fixed_page(named=1000, hrefs=[b"/a?dwfresource_9#", b"/b?dwfresource_9#"],
                           **{name: canvas(2, times(70 * MB, b"x")) for name in "ab"}),
    "page: 100 sheets of one dictionary of 16 MB":
        lambda: fixed_page(AREA, sheets=100, a=[b"<a>", times(4 * MB, b"<a/>"), b"</a>"]),
    "page: 400 sheets of one dictionary of 47,000 keys":
        lambda: fixed_page(AREA, sheets=400, a=[b"<a>", numbered(47_000, b"<Brush x:Key='%d'/>"), b"</a>"]),
    "page: 500 sheets of one macro of 40 MB":
        lambda: full_page(side=macro(times(40 * MB, b" ")), sheets=500),
    "page: side file of 2 million layers": lambda: full_page(side=times(2 * 10**6, b"<Layer Number='1' Name='a'/>")),
    "page: side file of 3 million fonts": lambda: full_page(side=times(3 * 10**6, b"<Font Name='a'/>")),
    "page: side file of 2 million texts that wait": lambda: full_page(side=times(2 * 10**6, b"<Text StartPoint='0,0'/>")),
    "page: texts going round 1,025 faces":
        lambda: fixed_page(numbered(50_000, b"<Glyphs Name='N%d' UnicodeString='a'/>"),
                           (b"<Font refName='N%d' Name='f%d'/><Text refName='N%d' StartPoint='0,0'/>" % (n, n % 1025, n)
                            for n in range(50_000))),
    "page: a font of 200 MB, named 10,000 times": lambda: fixed_page(side=times(10**4, FONT), a=times(200 * MB, b"f")),
    "page: a small font, named a million times": lambda: full_page(side=times(10**6, FONT), a=b"f"),
    "page: an image of 200 MB, named 10,000 times":
        lambda: fixed_page(side=times(10**4, IMAGE), a=times(200 * MB, b"i")),
    "page: a blank PNG of 8192 x 8192, 10,000 times": lambda: fixed_page(side=times(10**4, IMAGE), a=blank_png(8192)),
    "page: 20,000 images in a folder named in 8 MB":
        lambda: fixed_page(side=times(20_000, IMAGE),
                           resources=[b"<Resource role='font' href='", times(8 * MB, b"!"), b"/b'/>"]),
    "page: a blank PNG of 8192 x 8192, and figures":
        lambda: fixed_page([b"<Path Name='N1' Stroke='#000000' Data='M0,0", times(1_700_000, b"h1z"), b"'/>"],
                           IMAGE.replace(b"/>", b" refName='N1'/>"), a=blank_png(8192)),
    "page: two large images in turn, 250 times":
        lambda: fixed_page(side=times(250, b"".join(LARGE_IMAGES)), a=blank_png(4096), b=blank_png(4088)),
    "page: a large image in 20,000 sizes":
        lambda: fixed_page(side=(LARGE_IMAGES[0].replace(b"9999", b"%d" % n) for n in range(9999, 29_999)),
                           a=blank_png(4096)),
    "stream: 15,000 squares hatched over it":
        lambda: package(opcodes=[b"(FillPattern Crosshatch)F", times(15_000, b"P 4 0,0 0,100 100,100 100,0 ")]),
    "page: 500,000 triangles that cover it":
        lambda: fixed_page(times(500_000, b"<Path Fill='#000000' Data='M0,0h9999v9999z'/>")),
    "stream: 900 MB of opcodes in a package": lambda: package(opcodes=times(900 * MB, b"F")),
    "model: 500 MB of opcodes without operands": lambda: model(times(500 * MB, b")")),
    "model: 500 MB of opcodes that only pause": lambda: model(times(500 * MB, b",")),
    "model: 400 MB of plain colours": lambda: model(times(80 * MB, b"~\1\1\1\1"), deflated=False, filler=0),
    "model: 10 million lines": lambda: model(times(10**7, MODEL_LINE)),
    "model: 30 million tags": lambda: model(times(30 * 10**6, b"q")),
    "model: a million external references": lambda: model(times(10**6, b"\x12\1a")),
    "model: dictionaries of 16 million entries":
        lambda: model([[b"D\0" + struct.pack("<i", 1 << 24), times(5 << 24, b"\0"), bytes(4)] for _ in range(3)]),
    "model: 600 MB of user data, 63 deep": lambda: model([nested(62, user_data(100 * MB)) for _ in range(6)]),
    "model: 10 million empty shells": lambda: model(again(10**7, shell(0, b"0", points=bytes(4)))),
    "model: 30 million triangles in one shell": lambda: model(strips(300_000)),
    "model: 3.6 million large triangles": lambda: model(again(36, strips(1000))),
    "model: 3 million triangles, and 380 MB of data": lambda: model([strips(30_000), user_data(380 * MB)]),
    "model: a face with 35 million holes":
        lambda: model(shell(35 * 10**6, b"\xff\0", b"\x90\4\0", first=b"\3\0\1\2")),
    "model: 3 million compressed triangles, 20 times": lambda: model(again(20, compressed_shell(3 * 10**6))),
    "model: polylines of 16 million equal points":
        lambda: model(times(1000, b"\x10\x04\x15" + struct.pack("<i", 1 << 24))),
    "model: 3 million small compressed shells": lambda: model(again(3 * 10**6, compressed_shell(4))),
    "model: shells whose edges have to be sorted":
        lambda: model(again(20, [shell(30_000, bytes([100, *random.sample(range(100), 100)]), b"\x1c",
                                        struct.pack("<i", 100) + bytes(1200)), bytes([72, 0]), bytes(5)])),
    "model: 900 MB of empty deflate blocks":
        lambda: model([b"Z\x78\x9c", times(MB, EMPTY_BLOCKS)], deflated=False, named=20),
    "model: 30,000 sections of one small stream": lambda: model(b"", named=30_000),
    "package: 30 sheets of one list of 50 million ids":
        lambda: package(sections=times(30, SHEET % PAGE),
                        descriptor=[b"<Resources><Resource contentIds='", times(50 * 10**6, b"c "), b"'/></Resources>"]),
    "twice: 270 MB of empty deflate blocks": lambda: package(opcodes=[SECTION, b"\x78\x9c", times(6 * MB, EMPTY_BLOCKS)]),
    "twice: 25 million empty sections": lambda: package(opcodes=again(25 * 10**6, section(b""))),
    "together: 130,000 sections, then points":
        lambda: package(sections=times(130_000, b"<Section/>"), opcodes=section(points(10**7))),
    "together: block references, then points":
        lambda: package(opcodes=section([times(200_000, b"(BlockRef 'Null' 0 0 0)"), points(24 * 10**6)]), version=b"00.55"),
    "together: points, then 120 MB of blanks":
        lambda: package(opcodes=section([points(10**7), b"L 0,0", times(120 * MB, b" "), b"9,9 "])),
    "together: 120 MB of blanks, then points":
        lambda: package(opcodes=section([b"L 0,0", times(120 * MB, b" "), b"9,9 ", points(24 * 10**6)])),
    "together: 130,000 sections and a model":
        lambda: model(again(36, strips(1000)), sections=times(130_000, b"<Section/>")),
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
