// The styles part of a Word file: what each style comes to with all that it is based on.

import { arabicFace } from '../../../../fonts/families'
import type { XmlElement } from '../../../../office'
import { attribute, childrenNamed } from '../../../../office'
import type { StyleAlignment } from '../../../styles/model'
import type { Dialect } from './dialects'
import { child, type Element, isTrue, lookUp, valueIn } from './elements'
import {
  layOver,
  type ParaProps,
  type RunProps,
  readParaProps,
  readRunProps,
  type ThemeFonts,
} from './properties'

interface Style {
  type: string
  name: string // lower case
  title: string // as written
  /** Made by a user, and not one that programs know. */
  isCustom: boolean
  basedOn: string
  /** That of the paragraph after it. */
  next: string
  para: ParaProps
  run: RunProps
  /** Of a table's style, which has looks for each of its parts. */
  table?: XmlElement
}

/** A style with all that it is based on. */
export interface ResolvedStyle {
  para: ParaProps
  run: RunProps
  /** Lower-case names, from the style itself upward. */
  chain: readonly string[]
}

export interface StyleTable {
  docRun: RunProps
  docPara: ParaProps
  /** '' when no paragraph style is the default one. */
  defaultPara: string
  styles: ReadonlyMap<string, Style>
  resolve(id: string): ResolvedStyle
  /** A table's style with all that it is based on, the most general first; '' stands for the default one. */
  tableChain(id: string): XmlElement[]
  /** By its lower-case name; '' when there is none. Of two, the one that is written so: the other is of another program. */
  findByName(name: string, type?: string): string
}

/** Whether the document's paragraphs stay unhyphenated, whatever its settings say, but for those that say otherwise. */
export const isUnhyphenated = ({ docPara, defaultPara, resolve }: StyleTable): boolean =>
  resolve(defaultPara).para.isUnhyphenated ?? docPara.isUnhyphenated ?? false

/**
 * With facing margins no paragraph of a document made here goes on over a page. Its file says so in the style of all text,
 * for other programs; here the margins say it.
 */
export function freeText({ styles, defaultPara }: StyleTable): void {
  const style = styles.get(defaultPara)
  if (style) style.para.keepLines = undefined
}

export function readStyles(root: Element, theme: ThemeFonts): StyleTable {
  const defaults = child(root, 'docDefaults')
  const styles = new Map<string, Style>()
  let defaultPara = ''
  let defaultTable = ''
  for (const element of childrenNamed(root, 'style')) {
    const id = attribute(element, 'styleId')
    if (!id) continue
    const style = readStyle(element, id, theme)
    styles.set(id, style)
    if (style.type === 'paragraph' && isTrue(attribute(element, 'default'))) defaultPara = id
    if (style.type === 'table' && isTrue(attribute(element, 'default'))) defaultTable = id
  }
  const resolved = new Map<string, ResolvedStyle>()
  const findByName = (name: string, type?: string) => {
    const same = [...styles].filter(([, style]) => style.name === name && (!type || style.type === type))
    return (same.find(([, { title }]) => title === name) ?? same[0])?.[0] ?? ''
  }
  return {
    docRun: readRunProps(child(child(defaults, 'rPrDefault'), 'rPr'), theme),
    docPara: readParaProps(child(child(defaults, 'pPrDefault'), 'pPr')),
    defaultPara: defaultPara || findByName('normal'), // some programs mark none
    styles,
    resolve: id => {
      let style = resolved.get(id)
      if (!style) {
        style = resolve(styles, id)
        resolved.set(id, style)
      }
      return style
    },
    tableChain: id =>
      chainOf(styles, styles.has(id) ? id : defaultTable).flatMap(({ table }) => (table ? [table] : [])),
    findByName,
  }
}

function readStyle(element: XmlElement, id: string, theme: ThemeFonts): Style {
  const title = valueIn(element, 'name') || id
  return {
    type: attribute(element, 'type'),
    name: title.toLowerCase(),
    title,
    isCustom: isTrue(attribute(element, 'customStyle')),
    basedOn: valueIn(element, 'basedOn'),
    next: valueIn(element, 'next'),
    para: readParaProps(child(element, 'pPr')),
    run: readRunProps(child(element, 'rPr'), theme),
    ...(attribute(element, 'type') === 'table' && { table: element }),
  }
}

/** The most general first. */
function chainOf(styles: ReadonlyMap<string, Style>, id: string): Style[] {
  const visited = new Set<Style>()
  for (let style = styles.get(id); style && !visited.has(style); style = styles.get(style.basedOn))
    visited.add(style)
  return [...visited].reverse()
}

function resolve(styles: ReadonlyMap<string, Style>, id: string): ResolvedStyle {
  const chain = chainOf(styles, id)
  const para: ParaProps = {}
  const run: RunProps = {}
  for (const style of chain) {
    layOver(para, style.para)
    layOver(run, style.run)
  }
  return { para, run, chain: chain.map(({ name }) => name).reverse() }
}

/** The look of a paragraph style as a document's design has it. Marks carry only what differs from it. */
export interface BaseLook {
  font: string
  size: number // points
  color?: string
  themeColor?: string
  bold: boolean
  italic: boolean
  caps: boolean
  underline: boolean
  line?: number
  before?: number // px
  after?: number
  jc?: string
}

export function baseLook(table: StyleTable, id: string, mostlyRtl: boolean): BaseLook {
  const style = table.resolve(id)
  const run = layOver({ ...table.docRun }, style.run)
  const { line, before, after, jc } = layOver({ ...table.docPara }, style.para)
  const { b, i, font, size } = mostlyRtl ? complexScript(run) : run
  return {
    font: font ?? 'Times New Roman',
    size: size ?? 10,
    color: run.color || undefined,
    themeColor: run.themeColor,
    bold: Boolean(b),
    italic: Boolean(i),
    caps: Boolean(run.caps),
    underline: Boolean(run.u),
    line,
    before,
    after,
    jc,
  }
}

/** Word's sides follow the paragraph: "left" is where its lines start. */
const ALIGNMENTS: Record<string, readonly [ltr: StyleAlignment, rtl: StyleAlignment]> = {
  left: ['left', 'right'],
  right: ['right', 'left'],
  start: ['left', 'right'],
  end: ['right', 'left'],
  center: ['center', 'center'],
  both: ['justify', 'justify'],
  distribute: ['justify', 'justify'],
}

export const alignmentOf = (jc: string | undefined, rtl = false): StyleAlignment | undefined =>
  lookUp(ALIGNMENTS, jc ?? '')?.[rtl ? 1 : 0]

/** The lines of each paragraph begin at its own side: also at the other one, once its text is typed over in another script. */
export const isAtStart = (jc: string | undefined, { stylesAreAligned }: Dialect): boolean =>
  jc === 'start' || (jc === 'left' && !stylesAreAligned)

/** What a style of the document says of its paragraphs; nothing where each begins at its own side. */
export function styleAlignment(
  { jc }: Pick<BaseLook, 'jc'>,
  { dialect, mostlyRtl }: { dialect: Dialect; mostlyRtl: boolean },
): StyleAlignment | undefined {
  if (!dialect.stylesNameBlocks) return undefined
  return isAtStart(jc, dialect) ? undefined : alignmentOf(jc, mostlyRtl)
}

/** What a run looks like in Arabic: the values for complex scripts, where they are set. */
export function complexScript({ b, i, font, size, bCs, iCs, fontCs, sizeCs }: RunProps): RunProps {
  // Other programs name the face that draws its Arabic letters anyway once more, at single signs and numbers.
  const isOwnFace = font !== undefined && fontCs === arabicFace(font)
  return { b: bCs ?? b, i: iCs ?? i, font: isOwnFace ? font : (fontCs ?? font), size: sizeCs ?? size }
}
