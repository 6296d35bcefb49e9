// A sheet's notes: their texts, and the boxes without which other programs do not show them.

import { escapeXml } from '../../../../office'
import { cellName, unkey } from '../../../model/address'
import { tag } from '../../markup'
import type { CellRows, SheetSnapshot } from '../../snapshot'
import { type BookContext, fileText, partType, type SheetPart, SPREADSHEET } from './context'

export const VML_TYPE = 'application/vnd.openxmlformats-officedocument.vmlDrawing'
export const VML = {
  'xmlns:v': 'urn:schemas-microsoft-com:vml',
  'xmlns:o': 'urn:schemas-microsoft-com:office:office',
  'xmlns:x': 'urn:schemas-microsoft-com:office:excel',
}
/**
 * Each box refers to this type by its id, so it has to stand in the same part, once, ahead of the
 * boxes.
 */
export const BOX_TYPE =
  '<v:shapetype id="_x0000_t202" coordsize="21600,21600" o:spt="202" path="m,l,21600r21600,l21600,xe">' +
  '<v:stroke joinstyle="miter"/><v:path gradientshapeok="t" o:connecttype="rect"/></v:shapetype>'

/** Shapes are numbered in blocks, and each sheet has blocks of its own. */
const BLOCK = 1024
/**
 * The first blocks of the sheets are 1, 101, 201 and so on, which keeps the ids of their boxes
 * apart.
 */
const BLOCKS_OF_A_SHEET = 100

/**
 * Without the attribute, a reader may drop spaces at the ends of the text. Shared strings are
 * written with it too.
 */
export const textXml = (text: string): string => `<t xml:space="preserve">${escapeXml(fileText(text))}</t>`

/** Comment threads become notes. */
export function placeThreads({ comments }: SheetSnapshot, cells: CellRows): void {
  // Changes the cells themselves, so a second call would add the same thread again. A note that
  // the cell already has comes first, then a line for each item of the thread.
  for (const [k, { items }] of Object.entries(comments)) {
    const cell = cells.at(...unkey(k))
    const texts = [cell.note, ...items.map(({ author, text }) => `${author}: ${text}`)]
    cell.note = texts.filter(Boolean).join('\n')
  }
}

/** Gives the sheet's element that names the boxes. */
export function addNotes(
  sheet: SheetSnapshot,
  cells: CellRows,
  part: SheetPart,
  { writer }: BookContext,
): string {
  // Has to come before the walk over the rows, which sees only notes.
  placeThreads(sheet, cells)
  const firstBlock = (part.number - 1) * BLOCKS_OF_A_SHEET + 1
  const notes: string[] = []
  const boxes: string[] = []
  // forEach passes over gaps in the rows, so cells that do not exist cost nothing.
  cells.rows.forEach((row, r) => {
    row.forEach(({ note }, c) => {
      if (!note) return
      notes.push(tag('comment', { ref: cellName(r, c), authorId: 0 }, tag('text', {}, textXml(note))))
      // The length is read after the push, so the first box of sheet 2 has the id 101 * 1024 + 1 =
      // 103425.
      boxes.push(boxXml(firstBlock * BLOCK + notes.length, r, c))
    })
  })
  // Without notes there are no parts, no relationships and no element.
  if (!notes.length) return ''
  const [texts, drawing] = [`comments${part.number}.xml`, `drawings/vmlDrawing${part.number}.vml`]
  const list = `<authors><author></author></authors><commentList>${notes.join('')}</commentList>`
  writer.addXml(`xl/${texts}`, tag('comments', { xmlns: SPREADSHEET }, list), partType('comments'))
  writer.relate(part.name, 'comments', `../${texts}`)
  // The blocks that the ids fall in. Ids start at 1 within a block, so 1023 notes fit in one, and
  // the 1024th already opens the next.
  const blocks = Array.from({ length: Math.floor(notes.length / BLOCK) + 1 }, (_, i) => firstBlock + i)
  const layout = tag(
    'o:shapelayout',
    { 'v:ext': 'edit' },
    tag('o:idmap', { 'v:ext': 'edit', data: blocks.join() }),
  )
  writer.addXml(`xl/${drawing}`, tag('xml', VML, layout + BOX_TYPE + boxes.join('')), VML_TYPE)
  // The sheet's element names only the boxes; the texts are found through the relationship alone.
  return tag('legacyDrawing', { 'r:id': writer.relate(part.name, 'vmlDrawing', `../${drawing}`) })
}

/** `declared` names the prefixes, where the part may not. */
export function boxXml(id: number, r: number, c: number, declared = ''): string {
  // Column, offset, row, offset, for the top left corner and then the bottom right. For r 4 and c
  // 2 this is 3, 15, 4, 2, 6, 15, 8, 2: the box starts one column to the right of its cell and
  // spans three columns and four rows.
  const corners = [c + 1, 15, r, 2, c + 4, 15, r + 4, 2]
  return (
    `<v:shape id="_x0000_s${id}"${declared} type="#_x0000_t202" fillcolor="#ffffe1" o:insetmode="auto" ` +
    'style="position:absolute;width:162pt;height:66pt;visibility:hidden">' +
    '<v:fill color2="#ffffe1"/><v:shadow on="t" color="black" obscured="t"/><v:path o:connecttype="none"/>' +
    '<v:textbox style="mso-direction-alt:auto"/>' +
    `<x:ClientData ObjectType="Note"><x:MoveWithCells/><x:SizeWithCells/><x:Anchor>${corners.join(', ')}</x:Anchor>` +
    `<x:AutoFill>False</x:AutoFill><x:Row>${r}</x:Row><x:Column>${c}</x:Column></x:ClientData></v:shape>`
  )
}
