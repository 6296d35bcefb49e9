// Parts that a file held and no app works on: gathered on opening, put back on saving.
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { openArchive, writeArchive } from './archive'
import { packAsRead } from './asRead'
import {
  carriedEntries,
  carriedIn,
  carriedTarget,
  gatherParts,
  gatherWhole,
  noParts,
  openParts,
  openWhole,
  plantCarried,
  putBackParts,
  readCarriedEntries,
} from './carried'
import { PACKAGE_ROOT, PackageWriter, readContentTypes, readRelationships } from './package'

const LOGO = new Uint8Array([137, 80, 78, 71, 1, 2, 3])
const HEADER = '<hdr><blip embed="rId1"/></hdr>'

const PRICES = 'file:///\\\\server\\sales\\Prices.pdf'
const SCAN = 'file:///C:\\Users\\Nadia\\Pictures\\Scan%204.png'

/** A letter whose header has a logo, links, a chart of another file, and a picture that would be fetched from elsewhere. */
function letter(): Uint8Array {
  const writer = new PackageWriter()
  writer.relate(PACKAGE_ROOT, 'officeDocument', 'word/document.xml')
  writer.addXml('word/document.xml', '<document/>', 'main')
  writer.addXml('word/header1.xml', HEADER, 'header+xml')
  writer.addPicture('word/media/logo.png', LOGO)
  writer.addPicture('word/media/other.png', LOGO)
  writer.relate('word/document.xml', 'header', 'header1.xml')
  writer.relate('word/header1.xml', 'image', '/word/media/logo.png')
  writer.relate('word/header1.xml', 'hyperlink', 'https://example.org/?a=1&b=2', { external: true })
  writer.relate('word/header1.xml', 'image', 'https://example.org/seen.png', { external: true })
  writer.relate('word/header1.xml', 'hyperlink', PRICES, { external: true })
  writer.relate('word/header1.xml', 'oleObject', 'Prices.xlsx', { external: true })
  writer.addXml('word/charts/chart1.xml', '<chart/>', 'drawingml.chart+xml')
  writer.relate('word/header1.xml', 'chart', 'charts/chart1.xml')
  writer.relate('word/header1.xml', 'image', SCAN, { external: true })
  writer.relate('word/charts/chart1.xml', 'oleObject', 'Prices.xlsx', { external: true })
  return writer.finish()
}

function saved(parts: Uint8Array): Uint8Array {
  const writer = new PackageWriter()
  writer.addXml('word/header1.xml', '<hdr>ours</hdr>', 'header+xml')
  putBackParts(writer, openParts({ parts })!, ['word/header1.xml'])
  writer.relate('word/document.xml', 'header', carriedTarget('word/header1.xml'))
  return writer.finish()
}

test('a part goes back with all that it leads to, and each further save is the same', () => {
  const { parts, cut } = gatherParts(openArchive(letter()), ['word/header1.xml'])!
  expect(cut).toEqual(['image', 'oleObject'])
  const first = saved(parts)
  const file = openArchive(first)
  expect(file.names).not.toContain('carried/word/media/other.png')
  const [{ target }] = readRelationships(file, 'word/document.xml').values()
  expect(file.text(target)).toContain(HEADER)
  expect(readContentTypes(file)(target)).toBe('header+xml')
  const [logo, link, remote, prices, object, chart, scan] = readRelationships(file, target).values()
  expect(file.bytes(logo.target)).toEqual(LOGO)
  expect(link.target).toBe('https://example.org/?a=1&b=2')
  expect([remote.target, object.target]).toEqual(['NULL', 'NULL'])
  expect([prices.target, scan.target]).toEqual([PRICES, SCAN])
  expect([...readRelationships(file, chart.target).values()][0].target).toBe('Prices.xlsx')

  const again = gatherParts(file, [target])!
  expect(openParts(again)!.names).toEqual(openParts({ parts })!.names)
  expect(openArchive(saved(again.parts)).names).toEqual(file.names)
})

test('a whole file names what it was kept without, also one that did not note it', () => {
  const opened = (original: Uint8Array) =>
    openWhole({ parts: noParts(), original }, () => undefined, LOGO).gone
  const kept = gatherWhole(openArchive(letter()), { kinds: [], held: [], changed: new Map() })!
  const archive = openArchive(kept)
  expect(archive.text('[Content_Types].xml')).toContain('<Default Extension="rels"')
  const earlier = archive.names.map(name => ({
    name,
    content: name === 'carried.json' ? '{"signs":{}}' : archive.bytes(name)!,
  }))
  const links = ['روابط إلى ملفات أخرى']
  expect([letter(), kept, writeArchive(earlier)].map(opened)).toEqual([[], links, links])
})

test('they are kept in the document and in its own kind of file', () => {
  const { parts } = gatherParts(openArchive(letter()), ['word/header1.xml'])!
  const carried = {
    parts,
    anchors: { header: 'word/header1.xml' },
    original: letter(),
    asRead: packAsRead({ words: 'كما جاء' }),
  }
  const ydoc = new Y.Doc()
  expect(carriedIn(ydoc)).toBeUndefined()
  plantCarried(ydoc, carried)
  const other = new Y.Doc()
  Y.applyUpdate(other, Y.encodeStateAsUpdate(ydoc))
  expect(carriedIn(other)).toEqual(carried)
  expect(readCarriedEntries(openArchive(writeArchive(carriedEntries(carried))))).toEqual(carried)
})

test('a damaged pack and a missing root are nothing', () => {
  expect(openParts({ parts: new Uint8Array([1, 2, 3]) })).toBeNull()
  expect(gatherParts(openArchive(letter()), ['word/header9.xml'])).toBeNull()
})
