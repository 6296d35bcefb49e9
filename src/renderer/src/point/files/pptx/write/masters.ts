// The theme, master, layout and notes master. Slides say all about themselves, so these serve what is added elsewhere.

import { tag, textTag } from '../../../../office'
import {
  accentsOf,
  type Box,
  beginsLists,
  type DeckTheme,
  isDark,
  LAYOUTS,
  type LayoutId,
  layoutBoxes,
  type NewElement,
  STAGE_H,
  WHITE,
} from '../../../model'
import { fieldBox } from '../../../structure/fields'
import { THEME_NAME } from '../names'
import { WHOLE } from '../units'
import type { FileContext, SlideContext } from './context'
import { fitted } from './fitted'
import { DRAWING, NAMESPACES, OFFICE_TYPE, partType } from './namespaces'
import { shapeTree } from './objects'
import { colorXml, fontXml, geometry, schemeFill, solidFill, transform } from './paint'
import { PLACEHOLDERS } from './placeholders'
import { bodyLook } from './shapes'
import { levelStyles } from './text'

// Below ppt/.
export const MASTER = 'slideMasters/slideMaster1.xml'
export const layoutPart = (layout: string): string =>
  `slideLayouts/slideLayout${
    Math.max(
      0,
      LAYOUTS.findIndex(({ id }) => id === layout),
    ) + 1
  }.xml`
export const NOTES_MASTER = 'notesMasters/notesMaster1.xml'

export const MASTER_NUMBER = 2 ** 31 // masters and layouts count from here
export const NOTES_PAGE = { w: 720, h: 960 }
export const MASTER_COLORS = '<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>'

/** What the format and its users call the layouts. */
const LAYOUT_TYPES: Record<LayoutId, [type: string, name: string]> = {
  title: ['title', 'Title Slide'],
  titleContent: ['tx', 'Title and Content'],
  section: ['secHead', 'Section Header'],
  twoContent: ['twoObj', 'Two Content'],
  titleOnly: ['titleOnly', 'Title Only'],
  pictureCaption: ['picTx', 'Picture with Caption'],
  blank: ['blank', 'Blank'],
}
const NAMES = { title: 'Title', subtitle: 'Subtitle', body: 'Text' }
const TYPES = { subtitle: 'subTitle', body: 'body' }

const ACCENTS = [1, 2, 3, 4, 5, 6].map(number => `accent${number}`)

export const backgroundXml = (fill: string): string => `<p:bg><p:bgPr>${fill}<a:effectLst/></p:bgPr></p:bg>`

/** From corner to corner, as on screen. */
export function themeGround({ bg, bg2 }: DeckTheme): string {
  if (!bg2) return solidFill(bg)
  const stops = [bg, bg2].map((color, i) => tag('a:gs', { pos: i * WHOLE }, colorXml(color)))
  return tag(
    'a:gradFill',
    { rotWithShape: 1 },
    `${tag('a:gsLst', {}, stops.join(''))}<a:lin ang="2700000" scaled="0"/>`,
  )
}

function themeXml(theme: DeckTheme): string {
  const { bg, bg2 = bg, text, title } = theme
  const accents = accentsOf(theme)
  const grounds = isDark(bg)
    ? { dk1: bg, lt1: text, dk2: bg2, lt2: title }
    : { dk1: text, lt1: bg, dk2: title, lt2: bg2 }
  const colors = [
    ...Object.entries(grounds),
    ...ACCENTS.map((name, i) => [name, accents[i]]),
    ['hlink', text],
    ['folHlink', text],
  ].map(([name, color]) => tag(`a:${name}`, {}, colorXml(color)))
  const fonts = tag('a:majorFont', {}, fontXml(theme.titleFont)) + tag('a:minorFont', {}, fontXml(theme.font))
  const styles = Object.entries({
    fillStyleLst: schemeFill('phClr'),
    lnStyleLst: tag('a:ln', { w: 12_700 }, schemeFill('phClr')),
    effectStyleLst: '<a:effectStyle><a:effectLst/></a:effectStyle>',
    bgFillStyleLst: schemeFill('phClr'),
  }).map(([list, style]) => tag(`a:${list}`, {}, style.repeat(3)))
  const name = THEME_NAME
  const elements = [
    tag('a:clrScheme', { name }, colors.join('')),
    tag('a:fontScheme', { name }, fonts),
    tag('a:fmtScheme', { name }, styles.join('')),
  ]
  return tag('a:theme', { 'xmlns:a': `${DRAWING}/main`, name }, tag('a:themeElements', {}, elements.join('')))
}

function colorMap({ bg }: DeckTheme): string {
  const [ground, ink] = isDark(bg) ? ['dk', 'lt'] : ['lt', 'dk']
  const same = Object.fromEntries([...ACCENTS, 'hlink', 'folHlink'].map(name => [name, name]))
  return tag('p:clrMap', { bg1: `${ground}1`, tx1: `${ink}1`, bg2: `${ground}2`, tx2: `${ink}2`, ...same })
}

export interface Placeholder {
  name: string
  ph: string
  box?: Box // else that of the master
  look?: string // of its words
  paragraphs?: string
}

const PLAIN_WORDS = '<a:bodyPr/><a:lstStyle/>'

export function placeholderTree(placeholders: Placeholder[]): string {
  const shapes = placeholders.map(({ name, ph, box, look: words = PLAIN_WORDS, paragraphs }, index) => {
    const names = `${tag('p:cNvPr', { id: index + 2, name })}<p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr>`
    const look = tag('p:spPr', {}, box && transform(box) + geometry('rect'))
    const body = paragraphs ? `<p:txBody>${words}${paragraphs}</p:txBody>` : ''
    return `<p:sp><p:nvSpPr>${names}<p:nvPr>${ph}</p:nvPr></p:nvSpPr>${look}${body}</p:sp>`
  })
  return shapeTree(shapes.join(''))
}

export const SLIDE_IMAGE: Placeholder = { name: 'Slide Image', ph: '<p:ph type="sldImg" idx="2"/>' }
export const NOTES: Placeholder = { name: 'Notes', ph: '<p:ph type="body" idx="1"/>', paragraphs: '<a:p/>' }

function textStyle(name: string, rtl: boolean, size: number, color: string, font: 'mj' | 'mn'): string {
  const fonts = tag('a:latin', { typeface: `+${font}-lt` }) + tag('a:cs', { typeface: `+${font}-cs` })
  const run = tag('a:defRPr', { sz: 100 * size }, schemeFill(color) + fonts)
  return tag(name, {}, tag('a:lvl1pPr', { algn: rtl ? 'r' : 'l', rtl: Number(rtl) }, run))
}

function addTheme({ writer }: FileContext, master: string, name: string, theme: DeckTheme): void {
  writer.addXml(`ppt/theme/${name}.xml`, themeXml(theme), `${OFFICE_TYPE}.theme+xml`)
  writer.relate(`ppt/${master}`, 'theme', `../theme/${name}.xml`)
}

/** For the words on a master or a layout. */
const placeOn = (file: FileContext, part: string): SlideContext => ({
  ...{ file, number: 0, colorNames: themeColorNames(file.theme), hasThemeFonts: true },
  relate: (kind, target, options) => file.writer.relate(part, kind, target, options),
})

/**
 * A box that waits for words, and gives them the look that they have here. It asks for them: other programs show that in new
 * slides, and LibreOffice keeps of the look what it sees on words.
 */
function holder(place: SlideContext, name: string, ph: string, box: NewElement, beginsList = false) {
  const styles = tag('a:lstStyle', {}, levelStyles(place, box, beginsList))
  const prompt = textTag('a:t', box.ph && place.file.prompts?.[box.ph])
  return {
    name,
    ph,
    box,
    look: bodyLook(box) + styles,
    paragraphs: tag('a:p', {}, prompt && tag('a:r', {}, prompt)),
  }
}

export function addMaster(file: FileContext, id: number): void {
  const { writer, theme, stageW, rtl } = file
  const [titleBox, bodyBox] = layoutBoxes('titleContent', stageW)
  const part = `ppt/${MASTER}`
  const place = placeOn(file, part)
  const placeholders = [
    holder(place, 'Title', PLACEHOLDERS.title, titleBox),
    holder(place, 'Text', '<p:ph type="body" idx="1"/>', bodyBox, true),
    holder(place, 'Date', '<p:ph type="dt" idx="10"/>', fieldBox('date', stageW)),
    holder(place, 'Footer', '<p:ph type="ftr" idx="11"/>', fieldBox('footer', stageW)),
    holder(place, 'Slide Number', '<p:ph type="sldNum" idx="12"/>', fieldBox('slidenum', stageW)),
  ]
  const styles = [
    tag('p:titleStyle', {}, levelStyles(place, titleBox)),
    tag('p:bodyStyle', {}, levelStyles(place, bodyBox, true)),
    textStyle('p:otherStyle', rtl, 18, 'tx1', 'mn'),
  ]
  const layoutIds = LAYOUTS.map(({ id: layout }, index) => {
    const relationship = writer.relate(`ppt/${MASTER}`, 'slideLayout', `../${layoutPart(layout)}`)
    return tag('p:sldLayoutId', { id: id + 1 + index, 'r:id': relationship })
  })
  const master = [
    tag('p:cSld', {}, backgroundXml(themeGround(theme)) + placeholderTree(placeholders)),
    colorMap(theme),
    tag('p:sldLayoutIdLst', {}, layoutIds.join('')),
    tag('p:txStyles', {}, styles.join('')),
  ]
  const xml = tag('p:sldMaster', NAMESPACES, master.join(''))
  writer.addXml(part, fitted(xml, file.fit), partType('slideMaster'))
  addTheme(file, MASTER, 'theme1', theme)

  for (const { id: layout } of LAYOUTS) addLayout(file, layout)
}

function addLayout(file: FileContext, layout: LayoutId): void {
  const { writer, stageW, fit } = file
  const part = `ppt/${layoutPart(layout)}`
  const place = placeOn(file, part)
  const placeholders = layoutBoxes(layout, stageW).map((box, index): Placeholder => {
    const role = box.ph ?? 'body'
    const ph = role === 'title' ? PLACEHOLDERS.title : tag('p:ph', { type: TYPES[role], idx: index })
    return holder(place, NAMES[role], ph, box, role === 'body' && beginsLists(layout))
  })
  const [type, name] = LAYOUT_TYPES[layout]
  const content = tag('p:cSld', { name }, placeholderTree(placeholders)) + MASTER_COLORS
  writer.addXml(
    part,
    fitted(tag('p:sldLayout', { ...NAMESPACES, type, preserve: 1 }, content), fit),
    partType('slideLayout'),
  )
  writer.relate(part, 'slideMaster', `../${MASTER}`)
}

export function addNotesMaster(file: FileContext): void {
  const part = `notesMasters/${file.prefix ?? ''}notesMaster1.xml`
  const onPaper = { ...file.theme, bg: WHITE, bg2: WHITE, title: '#000000', text: '#000000' }
  const h = 324
  const w = (h * file.stageW) / STAGE_H
  const placeholders = [
    { ...SLIDE_IMAGE, box: { x: (NOTES_PAGE.w - w) / 2, y: 96, w, h } },
    { ...NOTES, box: { x: 72, y: 456, w: 576, h: 432 } },
  ]
  const master = [
    tag('p:cSld', {}, placeholderTree(placeholders)),
    colorMap(onPaper),
    textStyle('p:notesStyle', file.rtl, 12, 'tx1', 'mn'),
  ]
  file.writer.addXml(
    `ppt/${part}`,
    tag('p:notesMaster', NAMESPACES, master.join('')),
    partType('notesMaster'),
  )
  addTheme(file, part, `${file.prefix ?? ''}theme2`, onPaper)
}

/** What the theme that is written calls the colours of the deck's. */
export const themeColorNames = (theme: DeckTheme): Record<string, string> => ({
  ...Object.fromEntries(accentsOf(theme).map((color, i) => [color, ACCENTS[i]])),
  [theme.bg]: 'bg1',
  [theme.title]: 'tx2',
  [theme.text]: 'tx1',
})
