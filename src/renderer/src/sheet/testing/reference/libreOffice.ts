// LibreOffice: works out formulas for comparison, from a workbook that is written here as plainly as can be.

import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { run } from '../../../../../../tests/outside'
import { toFileFormula } from '../../calc/fileFormula'
import { cellName } from '../../model/address'
import type { Typed } from '../books'

/**
 * Any failure to run counts as not installed, so the answer is false rather than an error.
 */
export async function isInstalled(): Promise<boolean> {
  return run('soffice', ['--version']).then(
    () => true,
    () => false,
  )
}

/**
 * The ampersand goes first: were it last, "<" would become "&lt;" and then "&amp;lt;". Quotes
 * stay, as the result stands only between tags and not in attributes.
 */
const escaped = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')

/** How formulas are written: as those of an array, which all formulas here are, or as old programs do. */
export type FormulaForm = 'array' | 'single'

/**
 * A text that begins with "=" becomes a formula, so no plain text of that kind can be written.
 * Null is left out by the caller.
 */
function cellXml(value: NonNullable<Typed>, r: number, c: number, form: FormulaForm): string {
  const at = cellName(r, c)
  if (typeof value === 'number') return `<c r="${at}"><v>${value}</v></c>`
  if (typeof value === 'boolean') return `<c r="${at}" t="b"><v>${Number(value)}</v></c>`
  const text = String(value)
  if (!text.startsWith('=')) return `<c r="${at}" t="inlineStr"><is><t>${escaped(text)}</t></is></c>`
  // The array's range is its own cell alone, so of a result with several values just the first is
  // shown.
  const kind = form === 'array' ? ` t="array" ref="${at}"` : ''
  // The file holds formulas without their "=". They are translated before they are escaped, so
  // that toFileFormula meets "<" and not "&lt;".
  return `<c r="${at}"><f${kind}>${escaped(toFileFormula(text.slice(1)))}</f></c>`
}

const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006'
const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

export function workbookFile(rows: readonly (readonly Typed[])[], form: FormulaForm = 'array'): Uint8Array {
  // Rows count from 1 in the file and from 0 here. An empty value writes nothing, but the others
  // keep their places: in [3, null, 5] the 5 still goes to C1.
  const lines = rows.map((row, r) => {
    const cells = row.map((value, c) =>
      value === null || value === undefined ? '' : cellXml(value, r, c, form),
    )
    return `<row r="${r + 1}">${cells.join('')}</row>`
  })
  // A reader goes from _rels/.rels to the workbook, and from there by the id "a" to the sheet.
  // Both relations may be called "a", since ids count only within their own part.
  const parts = {
    '[Content_Types].xml': `<Types xmlns="${PACKAGE}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/xl/workbook.xml" ContentType="${TYPE}.sheet.main+xml"/><Override PartName="/xl/worksheets/sheet1.xml" ContentType="${TYPE}.worksheet+xml"/></Types>`,
    '_rels/.rels': `<Relationships xmlns="${PACKAGE}/relationships"><Relationship Id="a" Type="${OFFICE}/officeDocument" Target="xl/workbook.xml"/></Relationships>`,
    'xl/workbook.xml': `<workbook xmlns="${MAIN}" xmlns:r="${OFFICE}"><sheets><sheet name="Sheet1" sheetId="1" r:id="a"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships xmlns="${PACKAGE}/relationships"><Relationship Id="a" Type="${OFFICE}/worksheet" Target="worksheets/sheet1.xml"/></Relationships>`,
    'xl/worksheets/sheet1.xml': `<worksheet xmlns="${MAIN}"><sheetData>${lines.join('')}</sheetData></worksheet>`,
  }
  return zipSync(Object.fromEntries(Object.entries(parts).map(([name, xml]) => [name, strToU8(xml)])))
}

/** What the cells of the file show once it was opened and calculated, by their addresses; errors as "#N/A". */
export async function calculated(file: Uint8Array): Promise<Map<string, string | number | boolean>> {
  const folder = await mkdtemp(join(tmpdir(), 'calc-'))
  try {
    await writeFile(join(folder, 'in.xlsx'), file)
    // A profile of its own keeps the run apart from a LibreOffice that is already open, and it
    // goes away with the folder.
    const profile = `-env:UserInstallation=file://${folder}/profile`
    const args = [
      profile,
      '--headless',
      '--convert-to',
      'xlsx:Calc MS Excel 2007 XML',
      '--outdir',
      join(folder, 'out'),
    ]
    // The formulas were written without values, so converting the file makes LibreOffice work them
    // out. The result has the same name, hence the folder "out".
    await run('soffice', [...args, join(folder, 'in.xlsx')], { timeout: 180_000 })
    return readCells(await readFile(join(folder, 'out', 'in.xlsx')))
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

/**
 * The ampersand comes last here: "&amp;lt;" has to end as "&lt;", not as "<".
 */
const plain = (xml: string) =>
  xml
    .replace(/&#x([0-9a-f]+);/gi, (_, code) => String.fromCodePoint(Number.parseInt(code, 16)))
    .replace(/&#(\d+);/g, (_, code) => String.fromCodePoint(Number(code)))
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&quot;', '"')
    .replaceAll('&apos;', "'")
    .replaceAll('&amp;', '&')

function readCells(file: Uint8Array): Map<string, string | number | boolean> {
  const parts = unzipSync(file)
  // A workbook without texts may lack this part; the empty array then gives no matches.
  const shared = strFromU8(parts['xl/sharedStrings.xml'] ?? new Uint8Array())
  // Cells refer to these texts by position, so each item keeps its place. An item in several
  // formats has several pieces, which are joined.
  const texts = [...shared.matchAll(/<si>(.*?)<\/si>/gs)].map(([, item]) =>
    plain([...item.matchAll(/<t[^>]*>(.*?)<\/t>/gs)].map(([, text]) => text).join('')),
  )
  const cells = new Map<string, string | number | boolean>()
  const sheet = strFromU8(parts['xl/worksheets/sheet1.xml'])
  // The last character before ">" may not be a slash. Otherwise an empty cell such as <c r="A1"/>
  // would take the content of the cell after it as its own.
  for (const [, head, body] of sheet.matchAll(/<c ([^>]*[^/])>(.*?)<\/c>/gs)) {
    const [, at] = /r="(\w+)"/.exec(head)!
    // A cell that names no type holds a number.
    const type = /t="(\w+)"/.exec(head)?.[1] ?? 'n'
    const value = plain(/<v[^>]*>(.*?)<\/v>/s.exec(body)?.[1] ?? '')
    // Type "s" holds an index into the shared texts. An empty number stays '', because Number('')
    // would make it 0. Errors and texts of formulas fall through to the last case as they are
    // written.
    if (type === 's') cells.set(at, texts[Number(value)])
    else if (type === 'b') cells.set(at, value === '1')
    else if (type === 'n') cells.set(at, value === '' ? '' : Number(value))
    else cells.set(at, value)
  }
  return cells
}
