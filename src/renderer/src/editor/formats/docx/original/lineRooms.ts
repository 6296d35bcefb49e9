// How long the lines of a file are, as it came and as the document has them now: what reaches to their end goes with them.
import type { XmlElement } from '../../../../office'
import { DEFAULT_LAYOUT, type DocLayout } from '../../../pageLayout/model'
import { settingsNow } from '../../../pageLayout/model/carried'
import { type OwnPage, turnedPaper } from '../../../pageLayout/model/ownPage'
import type { NodeJson } from '../../../schema/json'
import { roomInBox } from '../../pictures'
import { columnWidths, tableGrid } from '../../plain'
import type { SaveInput } from '../../records'
import { type Section, sectionsOf } from '../../sections'
import { lineRoom, textRoom } from '../lineRoom'
import type { FileWithSources } from '../read'
import { child } from '../read/elements'
import { OWN_PADDING } from '../read/tables'
import type { Scope } from '../write/context'
import type { Line } from './compare'

/** px */
export interface LineRoom {
  was: number
  is: number
}

export const isMoved = ({ was, is }: LineRoom): boolean => Math.abs(is - was) >= 1

const OWN_PAGE: readonly (keyof OwnPage)[] = ['pgSz', 'pgMar']

export class LineRooms {
  /** Of the document's sections, in order. */
  readonly sections: readonly LineRoom[]
  private readonly ofFile: readonly number[]
  private readonly known = new Map<NodeJson, number>()
  private readonly was: DocLayout
  private readonly is: DocLayout
  /** What sections of the file still have by themselves. */
  private readonly kept: typeof OWN_PAGE

  constructor(file: FileWithSources, { doc, layout }: Pick<SaveInput, 'doc' | 'layout'>) {
    this.was = { ...DEFAULT_LAYOUT, ...file.layout }
    this.is = layout
    const [before, now] = [this.was, layout].map(one => settingsNow(one))
    this.kept = OWN_PAGE.filter(name => before[name] === now[name])
    const properties = [
      ...file.reading.sections.map(section => section.properties),
      child(file.body, 'sectPr'),
    ]
    this.ofFile = sectionsOf(file.content.content, this.was).map(
      (section, i) => lineRoom(section, pageOf(properties[i], OWN_PAGE), this.was) / 15,
    )
    const sections = sectionsOf(doc.content, layout)
    this.sections = sections.map((section, i) => {
      const at = Math.min(placeInFile(sections.slice(i)), this.ofFile.length - 1)
      return { was: this.ofFile[at], is: lineRoom(section, this.pageNow(properties[at]), layout) / 15 }
    })
  }

  /** Between the margins of a section of the file, told by its properties. */
  between(section: XmlElement | undefined): LineRoom {
    const [was, is] = [
      textRoom(pageOf(section, OWN_PAGE), this.was),
      textRoom(this.pageNow(section), this.is),
    ]
    return { was: was / 15, is: is / 15 }
  }

  private pageNow(section: XmlElement | undefined): OwnPage {
    return {
      pgSz: turnedPaper(child(section, 'pgSz'), this.was, this.is),
      ...pageOf(section, this.kept),
    }
  }

  /** The blocks whose lines are asked for from now on. */
  open(before: readonly NodeJson[], after: readonly NodeJson[]): void {
    const sections = [this.ofFile, this.sections.map(({ is }) => is)]
    for (const [i, nodes] of [before, after].entries()) {
      let section = 0
      for (const node of nodes) {
        this.add(node, sections[i][section])
        if (node.type === 'sectionBreak') section++
      }
    }
  }

  /** Around a block of the file and of the document. */
  of({ top: before }: Line, { top: after }: Line): LineRoom {
    const [was, is] = [before, after].map(node => this.known.get(node))
    const usual = is ?? was ?? this.sections.at(-1)!.is
    return { was: was ?? usual, is: usual }
  }

  /** For what is written anew where a line stands. */
  scopeAt(line: Line, scope: Scope): Scope {
    return { ...scope, page: { ...scope.page, textTwips: Math.round(this.of(line, line).is * 15) } }
  }

  private add(node: NodeJson, room: number): void {
    this.known.set(node, room)
    const { type, attrs = {}, content = [] } = node
    if (type === 'paragraph' || type === 'heading') return
    if (type !== 'table') {
      for (const block of content) this.add(block, type === 'textBox' ? roomInBox(attrs, room) : room)
      return
    }
    const widths = columnWidths({ ...node, seen: undefined }, room) // the page may be another
    for (const { cell, column, columns } of tableGrid(node).rows.flat()) {
      const { l, r } = cell?.attrs?.cellPad ?? attrs.cellPad ?? OWN_PADDING
      const own = widths.slice(column, column + columns).reduce((sum, width) => sum + width, 0)
      for (const block of cell?.content ?? []) this.add(block, own - l - r)
    }
  }
}

const pageOf = (section: XmlElement | undefined, names: typeof OWN_PAGE): OwnPage =>
  Object.fromEntries(names.map(name => [name, child(section, name)]))

/** The number of the file's section that such sections begin with. A break that was made here divides one. */
function placeInFile(sections: readonly Section[]): number {
  const names = sections.map(({ setup }) => /-(\d+)$/.exec(String(setup))?.[1])
  return Number(names.find(Boolean) ?? Number.POSITIVE_INFINITY)
}

/** Of a table's columns; 0 for one without a width. */
export const columnsOf = ({ content = [] }: NodeJson): number[] =>
  (content[0]?.content ?? []).flatMap(({ attrs }) =>
    Array.from({ length: attrs?.colspan ?? 1 }, (_, i) => Number(attrs?.colwidth?.[i]) || 0),
  )

/** Whether a table is as long as its line, whatever that is. */
export const fills = (table: NodeJson): boolean =>
  table.attrs?.fit === 'window' || (table.attrs?.fit !== 'contents' && !columnsOf(table).every(Boolean))
