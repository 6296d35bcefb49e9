// The pages of a Rich Text file: paper, margins, header and footer, and how lines and notes are counted.
import { cleanDesign } from '../../design'
import { watermarkBox } from '../../pageLayout/draw/decor'
import {
  type BandKind,
  type ColumnSettings,
  cleanHyphenation,
  cleanLineNumbers,
  columnGeometry,
  type DocLayout,
  PAGE_OF_PAGES,
  pageDimensions,
} from '../../pageLayout/model'
import { cleanNotes } from '../../references/model/notes'
import type { NodeJson } from '../../schema/json'
import { type BandSource, bandLine, type PageNumber, writeSlot } from '../bandLines'
import { hexColor } from '../cssTerms'
import { fileBand } from '../fileBands'
import { loadImage } from '../pictures'
import { type OwnCount, type Section, textWidth, usualDistance } from '../sections'
import { background, pictureMark, textMark } from './shapes'
import { escapeRtf, field, PAGE_FIELDS, type RtfTables, tabStop, twips } from './text'

const QUIET = '5E6B78'
/**
 * Endings of \ftnn and \aftnn; a format that is not listed here counts in plain numerals, `ar`.
 */
const NOTE_FORMS: Record<string, string> = {
  lowerLetter: 'alc',
  upperLetter: 'auc',
  lowerRoman: 'rlc',
  upperRoman: 'ruc',
  symbol: 'chi',
}

/** What holds for the whole file. Endnotes stand at the end of each document in it. */
export function documentRtf(layout: DocLayout, hasSeveral: boolean): string {
  const { w, h } = pageDimensions(layout)
  const { marginLeft, marginRight, marginTop, marginBottom, mirrorMargins, orientation } = layout
  // \gutter widens a side margin, so a gutter at the top is added to the top margin instead: 96 px
  // with a gutter of 20 gives \margt1740 and no \gutter.
  const [above, gutter] = layout.gutterPos === 'top' ? [layout.gutter, 0] : [0, layout.gutter]
  const { footFormat, footStart, footRestart, footPosition, endFormat, endStart } = cleanNotes(layout.notes)
  const color = hexColor(layout.pageColor)
  return [
    color ? `\\viewbksp1${background(color)}` : '', // in this order, or readers pass over it
    `\\paperw${twips(w)}\\paperh${twips(h)}`,
    `\\margl${twips(marginLeft)}\\margr${twips(marginRight)}\\margt${twips(marginTop + above)}\\margb${twips(marginBottom)}`,
    gutter ? `\\gutter${twips(gutter)}` : '',
    mirrorMargins ? '\\margmirror' : '',
    orientation === 'landscape' ? '\\landscape' : '',
    hyphenationRtf(layout),
    '{\\*\\ftnsep\\pard\\plain\\chftnsep}', // the line above the notes, or readers draw none
    `\\ftn${footPosition === 'text' ? 'tj' : 'bj'}\\ftnstart${footStart}\\ftnrst${footRestart === 'page' ? 'pg' : 'cont'}\\ftnn${NOTE_FORMS[footFormat] ?? 'ar'}`,
    `${hasSeveral ? '\\aendnotes' : '\\aenddoc'}\\aftnstart${endStart}\\aftnn${NOTE_FORMS[endFormat] ?? 'ar'}`,
  ].join('')
}

function hyphenationRtf({ hyphenation }: DocLayout): string {
  const { mode, zone, limit, caps } = cleanHyphenation(hyphenation)
  if (mode !== 'auto') return ''
  // The zone is in points, not px, hence 20 twips for each: 18 gives \hyphhotz360. A limit of 0
  // leaves \hyphconsec out, and any number of lines in a row may end in a hyphen.
  return `\\hyphauto1\\hyphhotz${Math.round(zone * 20)}${limit ? `\\hyphconsec${limit}` : ''}\\hyphcaps${caps ? 1 : 0}`
}

export function sectionRtf(
  section: Section,
  layout: DocLayout,
  { rtl, hasSeveral }: { rtl: boolean; hasSeveral: boolean },
): string {
  const { columns, kind, beginsDocument, goesOn } = section
  const { mode, start, countBy, distance } = cleanLineNumbers(layout.lineNumbers)
  // The first section of the text has no `kind`. Only it and the sections that begin a document
  // may set the page number or have a first page of their own; the others carry on the count.
  const isFirst = kind === undefined || beginsDocument
  const { headerDistance, footerDistance, pageNumberStart, pageNumberFormat } = layout
  const restarts = { none: '', continuous: '\\linecont', page: '\\lineppage', section: '\\linerestart' }
  // Continuous line numbers would run on from one document into the next, so where a document
  // begins they restart as with `section`: \linerestart in place of \linecont.
  const restart = restarts[beginsDocument && mode === 'continuous' ? 'section' : mode]
  // A distance of 0 counts as not set and is derived from the margin, which is turned into twips
  // first because the result goes into the file as it is.
  const gap = (px: number, margin: number) => (px ? twips(px) : usualDistance(twips(margin)))
  // \sectd comes first, as it would undo whatever stood before it. A missing `kind` becomes the
  // text "undefined", matches no break and ends as \sbkpage, like any other kind not named here.
  return [
    `\\sectd${rtl ? '\\rtlsect' : ''}`,
    { continuous: '\\sbknone', evenPage: '\\sbkeven', oddPage: '\\sbkodd' }[String(kind)] ?? '\\sbkpage',
    `\\headery${gap(headerDistance, layout.marginTop)}\\footery${gap(footerDistance, layout.marginBottom)}`,
    beginsDocument ? '\\sftnrestart\\saftnrestart' : '',
    hasSeveral && !goesOn ? '\\endnhere' : '',
    isFirst && (beginsDocument || pageNumberStart !== 1) ? `\\pgnstarts${pageNumberStart}\\pgnrestart` : '',
    pageNumberFormat === 'roman' ? '\\pgnlcrm' : '',
    isFirst && layout.firstPageDifferent ? '\\titlepg' : '',
    columns.count > 1 ? columnsRtf(columns, textWidth(layout)) : '',
    mode === 'none' ? '' : `\\linemod${countBy}\\linex${twips(distance)}\\linestarts${start}${restart}`,
  ].join('')
}

function columnsRtf(columns: ColumnSettings, width: number): string {
  const { count, equal, spacing, spacings, line } = columns
  // Equal columns need only their number and distance. Otherwise each one tells its width and the
  // gap after it, the last without a gap: two columns give \colno1\colw…\colsr… and \colno2\colw….
  const own = equal
    ? []
    : columnGeometry(columns, width, false).map(({ w }, i) => {
        const gap = i < count - 1 ? `\\colsr${twips(spacings[i] ?? spacing)}` : ''
        return `\\colno${i + 1}\\colw${twips(w)}${gap}`
      })
  return `\\cols${count}\\colsx${twips(spacing)}${own.join('')}${line ? '\\linebetcol' : ''}`
}

const BORDER_LINES: Record<string, string> = {
  double: 'db',
  triple: 'triple',
  dotted: 'dot',
  dashed: 'dash',
  dotDash: 'dashd',
  wave: 'wavy',
  thickThin: 'thtnsg',
  thinThick: 'tnthsg',
}

export function pageBordersRtf(layout: DocLayout, tables: RtfTables): string {
  const { pageBorder } = cleanDesign(layout)
  if (!pageBorder) return ''
  const { sides, style, art, width, color, offset, offsetFrom, applyTo, setting } = pageBorder
  // Widths and offsets are in points, 20 twips each: a width of 1.5 gives \brdrw30, and one of
  // 0.05 is raised from 1 to 2. A border of art becomes a single line of 30 twips.
  const line = `\\brdr${(!art && BORDER_LINES[style]) || 's'}\\brdrw${art ? 30 : Math.max(2, Math.round(width * 20))}\\brsp${Math.round(offset * 20)}`
  // One number holds both choices: which pages have the border, and 32 more if the offset counts
  // from the edge of the paper. All but the first page, measured from the paper, is 2 + 32 = 34.
  const place = { all: 0, first: 1, exceptFirst: 2 }[applyTo]
  return [
    `\\pgbrdropt${place + (offsetFrom === 'page' ? 32 : 0)}`,
    ...(['top', 'left', 'bottom', 'right'] as const)
      .filter(side => sides[side])
      .map(
        side =>
          `\\pgbrdr${side[0]}${line}\\brdrcf${tables.color(color.slice(1).toUpperCase())}${setting === 'shadow' ? '\\brdrsh' : ''}`,
      ),
  ].join('')
}

/** `write` gives the blocks of an opened file's own ones. */
export function bandsRtf(
  source: BandSource,
  tables: RtfTables,
  write: (blocks: readonly NodeJson[]) => string,
  count?: OwnCount,
): string {
  const { layout } = source
  const mark = markRtf(layout)
  return (['header', 'footer'] as const)
    .map(kind => {
      // Only the header carries the watermark, which is drawn from there on each page that shows
      // this header.
      const own = kind === 'header' ? mark : ''
      // The usual band falls back to the layout's own line where the file has no blocks for it;
      // the first page does not, and so may stay empty.
      const [usual, first] = (['default', 'first'] as const).map(pages => {
        const blocks = fileBand(source, kind, pages)
        const line = !blocks && pages === 'default' ? bandRtf(source, kind, tables) : ''
        const all = blocks ? write(blocks) : line && `${line}\\par\n`
        // NUMPAGES counts the whole file, so with several documents it gives way to SECTIONPAGES
        // with this document's count as its shown result. The search is for the exact string of
        // `PAGE_COUNT`: a field spelt otherwise would keep the total.
        return count
          ? all.replaceAll(PAGE_COUNT, field('SECTIONPAGES', String(count.pages), count.isLocked))
          : all
      })
      const hasFirst = layout.firstPageDifferent
      // A kind with nothing to show is left out. Once it is written and the first page differs,
      // the first page gets its group even when empty, and `withMark` puts a blank paragraph
      // there.
      if (!usual && !own && !(hasFirst && first)) return ''
      return `{\\${kind} ${withMark(usual, own)}}\n${hasFirst ? `{\\${kind}f${withMark(first, own)}}\n` : ''}`
    })
    .join('')
}

/** In its first line; a table has no room for it. */
const withMark = (text: string, mark: string): string =>
  /^\\pard/.test(text)
    ? text.replace(' ', () => ` ${mark}`)
    : `${mark || !text ? `\\pard\\plain ${mark}\\par\n` : ''}${text}`

/** The three slots with tabs between them in the order in which the line runs. */
function bandRtf(source: BandSource, kind: BandKind, tables: RtfTables): string {
  const band = bandLine(source, kind)
  if (!band) return ''
  const { rtl } = band
  const { layout, title } = source
  const width = textWidth(layout)
  const hasLine = kind === 'header' ? layout.headerLine : layout.footerLine
  // The date goes in as plain text and stays as it was when written, while page numbers are fields
  // that the reader's program fills in.
  const write = {
    text: escapeRtf,
    title: () => escapeRtf(title),
    date: escapeRtf,
    page: () => pageNumber(layout),
    number: (kind: PageNumber) => (kind === 'page' ? PAGE : PAGE_COUNT),
  }
  // Each tab leads to the next stop: two slots need just the right one, three also the centre. At
  // a width of 600 px the stops are \tqc\tx4500 and \tqr\tx9000.
  const line = band.slots.map(slot => writeSlot(slot, write)).join('\\tab ')
  // Written once for each direction, with the line's own direction last, since that one holds for
  // the text after it. Sizes are in half points: 20 is 10 points.
  const run = `\\f0\\fs20\\af0\\afs20\\cf${tables.color(QUIET)}`
  return [
    `\\pard\\plain${rtl ? '\\rtlpar\\qr' : '\\ltrpar'}\\noline${band.slots.length > 2 ? tabStop(width / 2, 'center') : ''}${tabStop(width, 'right')}`,
    hasLine
      ? `\\brdr${kind === 'header' ? 'b' : 't'}\\brdrs\\brdrw15\\brsp80\\brdrcf${tables.color('808080')}`
      : '',
    ` {${(rtl ? ['\\ltrch', '\\rtlch'] : ['\\rtlch', '\\ltrch']).map(side => side + run).join('')} ${line}}`,
  ].join('')
}

const { page: PAGE, pages: PAGE_COUNT } = PAGE_FIELDS

/**
 * Roman numerals need nothing here, as `sectionRtf` sets them for the section. The total must be
 * `PAGE_COUNT` itself, so that `bandsRtf` can find and replace it.
 */
function pageNumber({ pageNumberFormat, pageNumberWords }: DocLayout): string {
  if (pageNumberFormat !== 'pageOfPages') return PAGE
  const [before, between] = PAGE_OF_PAGES[pageNumberWords].map(escapeRtf)
  return `${before} ${PAGE} ${between} ${PAGE_COUNT}`
}

const LETTER_HEIGHT = 0.72 // of the font size, as the words fill the shape from edge to edge

function markRtf(layout: DocLayout): string {
  const { watermark } = cleanDesign(layout)
  if (!watermark) return ''
  const { h } = pageDimensions(layout)
  const width = textWidth(layout)
  const height = h - layout.marginTop - layout.marginBottom
  // Counted from the margins, not the paper, as both kinds of mark are anchored there. A mark
  // larger than the text area gets a negative place and reaches evenly into the margins.
  const centred = (size: { width: number; height: number }) => ({
    x: (width - size.width) / 2,
    y: (height - size.height) / 2,
    ...size,
  })
  if (watermark.kind === 'picture') {
    const picture = loadImage({ src: watermark.src })
    // The scale is a percentage of the text's width, and without one the picture fills it. At 600
    // px and a scale of 50, a picture of 800 × 400 is shown 300 wide and 150 high. One that cannot
    // be loaded leaves no mark.
    const shown = width * (watermark.scale ? watermark.scale / 100 : 1)
    const size = picture && { width: shown, height: (shown * picture.height) / picture.width }
    return size ? pictureMark({ ...picture, ...size }, centred(size), watermark.washout) : ''
  }
  const { text, font, size } = watermark
  const box = watermarkBox(text, font, watermark.layout === 'diagonal', width, height)
  // A size in points becomes px, 36 giving 48; without one the height of the box that fits the
  // page is taken. The width then grows in proportion: a box of 400 × 100 at 48 px gives a shape
  // 192 wide and 34.56 high.
  const em = size ? size / 0.75 : box.height
  const shown = { width: (em * box.width) / box.height, height: em * LETTER_HEIGHT }
  return textMark(watermark, centred(shown))
}
