// What an opened workbook holds beside what the program works on, and gets back: its macros, and shapes on its sheets.

import { isRecord } from '../../../../../common/cleaning'
import {
  type Archive,
  attribute,
  type Carried,
  carriedTarget,
  childrenNamed,
  elementsIn,
  elementXml,
  gatherParts,
  isHarmless,
  nameBefore,
  openParts,
  parseXml,
  putBackParts,
  readRelationships,
  textIn,
  type XmlElement,
} from '../../../office'
import type { BookSheetData, Color, FileShape } from '../../model/records'
import { CODE_NAME } from '../cleanBook'
import { first } from './parts'
import type { PartWriter } from './write/context'

const MACROS = 'http://schemas.microsoft.com/office/2006/relationships/vbaProject'

// Reading

/** The shapes that the sheets of one file give back, by their drawing and their places there. */
export type KeptShapes = Map<string, number[]>

const holds = (element: XmlElement, isMeant: (each: XmlElement) => boolean): boolean =>
  isMeant(element) || elementsIn(element).some(child => holds(child, isMeant))

/** Controls stand as shapes too, but live in parts of their own; charts and diagrams lead to cells or to each other. */
const BOUND = new Set(['compatExt', 'chart', 'relIds', 'contentPart', 'oleObj'])

export const isFreeShape = (element: XmlElement): boolean =>
  ['sp', 'cxnSp', 'grpSp'].includes(element.local) && !holds(element, ({ local }) => BOUND.has(local))

/** A workbook written here has a theme of its own, so the file's colours go along as they are. */
function withPlainColors(element: XmlElement, colors: ReadonlyMap<string, Color>): XmlElement {
  const children = element.children.map(child =>
    typeof child === 'string' ? child : withPlainColors(child, colors),
  )
  const color = element.local === 'schemeClr' && colors.get(element.attributes.val)
  if (!color) return { ...element, children }
  const name = element.name.replace('schemeClr', 'srgbClr')
  return { name, local: 'srgbClr', attributes: { val: color.slice(1) }, children }
}

/** The drawings with nothing but these shapes; null when one of them is damaged. */
function reducedDrawings(
  archive: Archive,
  kept: KeptShapes,
  colors: ReadonlyMap<string, Color>,
): Map<string, string> | null {
  try {
    return new Map(
      [...kept].map(([part, places]) => {
        const drawing = parseXml(archive.text(part)!)
        const elements = elementsIn(drawing)
        const children = places.map(place => withPlainColors(elements[place], colors))
        return [part, elementXml({ ...drawing, children })]
      }),
    )
  } catch (error) {
    console.warn('[xlsx]', error)
    return null
  }
}

interface CarriedBook {
  carried?: Carried
  /** What was too much to be carried. */
  left: { macros: boolean; shapes: boolean }
}

export function carryParts(
  archive: Archive,
  macros: string | undefined,
  workbook: XmlElement,
  kept: KeptShapes,
  colors: ReadonlyMap<string, Color>,
  sheets: readonly BookSheetData[],
): CarriedBook {
  const roots = macros ? [macros] : []
  const drawings = reducedDrawings(archive, kept, colors)
  const whole = drawings && gatherParts(archive, [...roots, ...drawings.keys()], drawings)
  const gathered = whole ?? gatherParts(archive, roots)
  const left = { macros: !!macros && !gathered, shapes: kept.size > 0 && !whole }
  if (left.shapes) for (const sheet of sheets) delete sheet.fileShapes
  if (!gathered) return { left }
  const codeName = attribute(first(workbook, 'workbookPr'), 'codeName')
  const anchors = macros ? { macros: nameBefore(macros), codeName } : {}
  return { carried: { parts: gathered.parts, anchors }, left }
}

// Writing

/** Ids of shapes begin here, past those of the objects that are written beside them. */
const FIRST_ID = 10_000

export class CarriedParts {
  readonly #needed = new Set<string>()
  readonly #drawings = new Map<string, XmlElement | null>()

  private constructor(
    private readonly parts: Archive,
    private readonly macros: string | undefined,
    /** What the macros call the workbook. */
    readonly codeName: string | undefined,
    private readonly keepsMacros: boolean,
  ) {}

  /** `isMacroBook`: only such a workbook takes macros back. */
  static open(carried: Carried | undefined, isMacroBook: boolean): CarriedParts | undefined {
    const parts = openParts(carried)
    const { macros, codeName } = isRecord(carried?.anchors) ? carried.anchors : {}
    const part = typeof macros === 'string' && parts?.has(macros) ? macros : undefined
    const name = part && typeof codeName === 'string' && CODE_NAME.test(codeName) ? codeName : undefined
    return parts ? new CarriedParts(parts, part, name, isMacroBook) : undefined
  }

  get hasMacros(): boolean {
    return !!this.macros
  }

  addMacros(writer: PartWriter, workbook: string): void {
    if (!this.macros) return
    this.#needed.add(this.macros)
    writer.relate(workbook, MACROS, carriedTarget(this.macros))
  }

  /** The shape's anchor for a drawing of the new file; null when it is not among the parts. */
  shapeXml(shape: FileShape, drawing: string, writer: PartWriter): string | null {
    const root = this.#drawing(shape.part)
    const element = root && elementsIn(root)[shape.index]
    if (!element) return null
    const targets = readRelationships(this.parts, shape.part)
    const ids = new Map<string, string>()
    /** The relationship of the new drawing that leads where this one led. */
    const idFor = (id: string): string => {
      const { kind = 'hyperlink', target = '', external = true } = targets.get(id) ?? {}
      if (!ids.has(id)) ids.set(id, this.#relate(writer, drawing, kind, target, external))
      return ids.get(id)!
    }
    const anchor = copyOf(element, (name, value, { local }) => {
      if (name.includes(':') && targets.has(value)) return idFor(value)
      if (name === 'macro' && !this.keepsMacros) return ''
      // The cell that gave the text may lie elsewhere by now.
      if (name === 'textlink') return ''
      const isId = name === 'id' && ['cNvPr', 'stCxn', 'endCxn'].includes(local)
      return isId ? String(FIRST_ID + (Number(value) % FIRST_ID)) : value
    })
    anchor.attributes = { ...root.attributes, ...anchor.attributes }
    place(anchor, shape)
    return elementXml(anchor)
  }

  putBack(writer: PartWriter): void {
    if (this.#needed.size) putBackParts(writer, this.parts, [...this.#needed])
  }

  #relate(writer: PartWriter, from: string, kind: string, target: string, external: boolean): string {
    if (!external && this.parts.has(target)) {
      this.#needed.add(target)
      return writer.relate(from, kind, carriedTarget(target))
    }
    // A link into the workbook itself, such as "#Home!A1", is no part.
    const place = external ? '' : target.replace(/^[^#]*/, '')
    if (place) return writer.relate(from, kind, place)
    return writer.relate(from, kind, external && isHarmless(kind, target) ? target : 'NULL', {
      external: true,
    })
  }

  #drawing(part: string): XmlElement | null {
    if (!this.#drawings.has(part)) {
      let drawing: XmlElement | null = null
      try {
        const xml = this.parts.text(part)
        drawing = xml ? parseXml(xml) : null
      } catch (error) {
        console.warn('[xlsx]', part, error)
      }
      this.#drawings.set(part, drawing)
    }
    return this.#drawings.get(part)!
  }
}

type Rewrite = (name: string, value: string, element: XmlElement) => string

const copyOf = (element: XmlElement, rewrite: Rewrite): XmlElement => ({
  ...element,
  attributes: Object.fromEntries(
    Object.entries(element.attributes).map(([name, value]) => [name, rewrite(name, value, element)]),
  ),
  children: element.children.map(child => (typeof child === 'string' ? child : copyOf(child, rewrite))),
})

/** Moves the anchor to the shape's cells. */
function place(anchor: XmlElement, { range }: FileShape): void {
  const [from] = childrenNamed(anchor, 'from')
  const [to] = childrenNamed(anchor, 'to')
  const put = (corner: XmlElement, local: string, value: number) => {
    for (const child of childrenNamed(corner, local)) child.children = [String(value)]
  }
  const numberIn = (corner: XmlElement, local: string) => Number(childrenNamed(corner, local).map(textIn)[0])
  for (const [line, start, end] of [
    ['row', range.top, range.bottom],
    ['col', range.left, range.right],
  ] as const) {
    put(from, line, start)
    if (!to) continue
    put(to, line, end)
    // Where the rows between are gone, the end must not come before the beginning.
    const offset = numberIn(from, `${line}Off`)
    if (start === end && numberIn(to, `${line}Off`) < offset) put(to, `${line}Off`, offset)
  }
}
