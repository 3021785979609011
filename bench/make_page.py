#!/usr/bin/env python3
"""make_page.py lines|squares|parcels|photos COUNT OUTPUT.dwfx

Writes a DWFx package with one large page in the way of other programs: an element with a name for each object, and its
notes in the side file. The page is also one for XPS viewers.
"""

import random
import struct
import sys
import zipfile
import zlib

XPS = "http://schemas.microsoft.com/xps/2005/06"
DWFX = "http://schemas.rovuzoda.com/dwfx/2007/relationships/"
WIDTH, HEIGHT = 11000, 8500  # thousandths of an inch
COLOURS = ("#1F4E79", "#A61C00", "#38761D", "#000000", "#7F6000", "#674EA7")
PHOTOS, COLUMNS, ROWS = 20, 320, 240  # different ones, and their size in pixels


def spots(count, size):
    return [(random.randrange(WIDTH - size), random.randrange(HEIGHT - size)) for _ in range(count)]


def lines(count):
    """Short ones with round ends, as of a scanned plan."""
    style = "StrokeThickness='10' StrokeStartLineCap='Round' StrokeEndLineCap='Round' StrokeLineJoin='Round'"
    for i, (x, y) in enumerate(spots(count, 60)):
        steps = (random.randrange(60) for _ in range(4))
        yield "<Path Name='N%d' Stroke='%s' %s Data='M%d,%dl%d,%d %d,%d'/>" % (i, COLOURS[i // 500 % 6], style, x, y, *steps), ""


def squares(count):
    """The points of a survey."""
    for i, (x, y) in enumerate(spots(count, 20)):
        yield ("<Path Name='N%d' Fill='%s' Data='M%d,%dh20v20h-20z'/>" % (i, COLOURS[i // 500 % 6], x, y),
               "<Polygon refName='N%d'/>" % i)


def parcels(count):
    """Filled areas of a dozen corners, each with its outline behind it."""
    for i, (x, y) in enumerate(spots(count // 2, 300)):
        way = "M%d,%dl%sz" % (x, y, " ".join("%d,%d" % (random.randrange(-20, 60), random.randrange(-20, 60)) for _ in range(11)))
        yield "<Path Name='N%d' Fill='%s' Data='%s'/>" % (2 * i, COLOURS[i % 6], way), "<Polygon refName='N%d'/>" % (2 * i)
        yield "<Path Name='N%d' Stroke='#404040' StrokeThickness='10' Data='%s'/>" % (2 * i + 1, way), ""


def photos(count):
    """In rows, each of a few images again and again."""
    across = int((count * 4 / 3) ** 0.5) or 1
    wide, high = WIDTH // across, WIDTH // across * 3 // 4
    for i in range(count):
        x, y = i % across * wide, i // across * high
        yield ("<Path Name='N%d' Data='M%d,%dh%dv%dh-%dz'><Path.Fill><ImageBrush ImageSource='photo%d.png' Viewbox='0,0,%d,%d' "
               "Viewport='%d,%d,%d,%d' ViewboxUnits='Absolute' ViewportUnits='Absolute'/></Path.Fill></Path>"
               % (i, x, y, wide, high, wide, i % PHOTOS, COLUMNS, ROWS, x, y, wide, high),
               "<PNG_Group4_Image refName='N%d' Format='12' Width='%d' Height='%d' Area='%d,%d,%d,%d' Ref='photo%d.png'/>"
               % (i, COLUMNS, ROWS, x, HEIGHT - y - high, x + wide, HEIGHT - y, i % PHOTOS))


def photo():
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))

    tint = [random.randrange(1, 4) for _ in range(3)]
    rows = (b"\0" + bytes((x * t + y) // 5 % 256 for x in range(COLUMNS) for t in tint) for y in range(ROWS))
    return (b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", struct.pack(">IIBBBBB", COLUMNS, ROWS, 8, 2, 0, 0, 0))
            + chunk(b"IDAT", zlib.compress(b"".join(rows))) + chunk(b"IEND", b""))


def relationships(**targets):
    return "<Relationships xmlns='http://schemas.openxmlformats.org/package/2006/relationships'>%s</Relationships>" % "".join(
        "<Relationship Id='%s' Type='%s' Target='%s'/>" % (name, *link) for name, link in targets.items())


def parts(objects):
    marks, notes = zip(*objects)
    images = {"photo%d.png" % i: photo() for i in range(PHOTOS)} if "ImageBrush" in marks[0] else {}
    size = "Width='1056' Height='816'"
    return {
        "_rels/.rels": relationships(a=(DWFX + "documentsequence", "/a.dwfseq"), b=(XPS + "/fixedrepresentation", "/a.fdseq")),
        "[Content_Types].xml": "<Types xmlns='http://schemas.openxmlformats.org/package/2006/content-types'>%s</Types>" % "".join(
            "<Default Extension='%s' ContentType='%s'/>" % kind for kind in (
                ("rels", "application/vnd.openxmlformats-package.relationships+xml"), ("png", "image/png"),
                ("fdseq", "application/vnd.ms-package.xps-fixeddocumentsequence+xml"), ("xml", "text/xml"),
                ("fdoc", "application/vnd.ms-package.xps-fixeddocument+xml"), ("dwfseq", "text/xml"),
                ("fpage", "application/vnd.ms-package.xps-fixedpage+xml"))),
        "a.dwfseq": "<DWFDocumentSequence><ManifestReference Source='/manifest.xml'/></DWFDocumentSequence>",
        "a.fdseq": "<FixedDocumentSequence xmlns='%s'><DocumentReference Source='/a.fdoc'/></FixedDocumentSequence>" % XPS,
        "a.fdoc": "<FixedDocument xmlns='%s'><PageContent Source='/a.fpage' %s/></FixedDocument>" % (XPS, size),
        "manifest.xml": "<Manifest version='6.0'><Sections><Section type='com.rovuzoda.dwf.ePlot' name='a'><Toc><Resource "
                        "role='descriptor' mime='text/xml' href='/sheet.xml'/></Toc></Section></Sections></Manifest>",
        "sheet.xml": "<Page version='1.2'><Paper units='in' width='11' height='8.5'/><Resources><GraphicResource "
                     "role='2d streaming graphics' mime='application/vnd.zevo-package.dwfx-fixedpage+xml' "
                     "href='/a.fpage?dwfresource_1' transform='0.001 0 0 0 0 0.001 0 0 0 0 1 0 0 0 0 1'><Relationships>"
                     "<Relationship objectId='side' type='%sgraphics2dextensionresource'/></Relationships></GraphicResource>"
                     "<Resource role='2d graphics extension' objectId='side' href='/side.xml'/>%s</Resources></Page>" % (
                         DWFX, "".join("<Resource role='raster reference' href='/%s'/>" % name for name in images)),
        "a.fpage": "<FixedPage xmlns='%s' xml:lang='und' %s><Canvas Name='dwfresource_1' RenderTransform='0.096,0,0,0.096,0,0'>"
                   "<Canvas>%s</Canvas></Canvas></FixedPage>" % (XPS, size, "".join(marks)),
        "_rels/a.fpage.rels": relationships(**{"r%d" % i: (XPS + "/required-resource", "/" + name) for i, name in enumerate(images)}),
        "side.xml": "<W2X VersionMajor='7' VersionMinor='0' NamePrefix='N'>%s</W2X>" % "".join(notes),
        **images}


def main(kind, count, path):
    random.seed(kind)
    with zipfile.ZipFile(path, "w", zipfile.ZIP_DEFLATED) as package:
        for name, data in parts({"lines": lines, "squares": squares, "parcels": parcels, "photos": photos}[kind](int(count))).items():
            package.writestr(name, data)
    with open(path, "r+b") as file:
        file.seek(6)
        file.write(b"\2")  # the flag by which the filter knows DWFx: packed at the highest level


if __name__ == "__main__":
    if len(sys.argv) != 4:
        sys.exit(__doc__)
    main(*sys.argv[1:])
