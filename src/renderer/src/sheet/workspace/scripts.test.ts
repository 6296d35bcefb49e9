/*
 * Runs user scripts in the QuickJS interpreter against workbooks built in memory, and checks both
 * what a script returns and what it leaves in the book. Most tests go through open, which builds a
 * book with a screen and wraps a few lines of script in a main function for runCode. The outcome
 * is an object with ok, result or error, and logs, which the tests mostly compare in part. The
 * first groups cover ordinary runs and the object model, the next one the limits on steps, memory,
 * stack, time and output. The last tests cover table sums, recorded actions, the script editor and
 * scripts read from a file.
 */
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { afterEach, describe, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { cleanBook } from '../files/cleanBook'
import { parseRange } from '../model/address'
import { createTable } from '../model/lists/tableEdits'
import { Workbook } from '../model/workbook'
import { GALLERY, saveScript, scriptsOf } from '../scripts'
import { compile } from '../scripts/compile'
import { FAILURES, LIMIT_RESULT } from '../scripts/limits'
import { bookOf, type Typed, typedIn } from '../testing/books'
import { screenOf } from '../testing/screen'
import { deleteEdited, saveEdited } from '../tools/scripts/editing'
import { runCode } from '../tools/scripts/running'

// Node has no page to fetch from and no web workers.
vi.mock('../scripts/loading', () => ({
  compileScript: async (script: string) => compile(script),
  // An ES module has no require of its own; createRequire makes one, whose resolve finds the
  // WebAssembly file inside the installed package.
  interpreterBinary: () =>
    readFile(createRequire(import.meta.url).resolve('@jitl/quickjs-wasmfile-release-sync/wasm')),
}))

// Some tests replace performance.now. Without this, one that fails halfway would leave its clock
// to the tests after it.
afterEach(() => void vi.restoreAllMocks())

function open(rows: Typed[][] = []) {
  const { book, sheet } = bookOf(rows)
  const screen = screenOf(book)
  const run = (body: string) =>
    runCode(
      screen.ctl,
      `async function main(workbook) { const sheet = workbook.getActiveWorksheet();\n${body}\n}`,
    )
  const sample = (id: string) => runCode(screen.ctl, GALLERY.find(each => each.id === id)!.code)
  return { ...screen, book, sheet, run, sample }
}

/**
 * Only the part of an outcome to compare; error may be a text or one of expect's matchers.
 */
const failed = (error: unknown) => ({ ok: false, error })

describe('a run', () => {
  test.each([
    [
      'takes an arrow function with types',
      'const main = (w: X): number => 1 as number',
      { ok: true, result: 1 },
    ],
    ['waits for a promise', 'async function main() { await 0; return [1] }', { ok: true, result: [1] }],
    [
      'gives a cycle as text',
      'function main() { const a = {}; a.a = a; return a }',
      { result: '[object Object]' },
    ],
    ['keeps strict mode', 'function main() { "use strict"; x = 1 }', { ok: false }],
    ['needs a main', 'function other() {}', failed(FAILURES.noMain)],
    [
      'names the line of a fault',
      'function main() {\n\n  let = = 2\n}',
      failed(expect.stringMatching(/ \(السطر 3\)$/)),
    ],
    [
      'names it for the parser too',
      'function main() {\nlet a; let a\n}',
      failed(expect.stringMatching(/ \(السطر 2\)$/)),
    ],
    [
      'prints',
      'function main() { console.log("a", 1, {b: 2}); console.warn("x"); throw 7 }',
      { logs: ['a 1 {"b":2}', '⚠ x'], error: '7' },
    ],
    [
      'formats numbers and dates',
      'function main() { return [1234.5.toLocaleString("en"), new Intl.DateTimeFormat("en-GB", {timeZone: "UTC"}).format(0), ["b", "A", "a10", "a9"].sort(Intl.Collator("en", {numeric: true}).compare).join()] }',
      { result: ['1,234.5', '01/01/1970', 'A,a9,a10,b'] },
    ],
  ])('%s', async (_name, code, expected) => {
    // Compares only the fields that a row names: the strict mode row accepts any message, and the
    // printing row checks logs and error but not ok.
    expect(await runCode(open().ctl, code)).toMatchObject(expected)
  })

  test('keeps what it wrote before a failure as one undo step, and other devices get it whole', async () => {
    const { book, sheet, run, cmd } = open([[5]])
    // Stands for a second device: it starts from the same state and afterwards gets only the
    // updates that the book sends.
    const other = new Workbook(new Y.Doc())
    Y.applyUpdate(other.ydoc, Y.encodeStateAsUpdate(book.ydoc))
    // Called once for the whole run, though the script awaits between its writes and fails at the
    // end. More calls would mean that the other device saw a half-done state.
    const updates = vi.fn((update: Uint8Array) => Y.applyUpdate(other.ydoc, update))
    book.ydoc.on('update', updates)
    const heard: string[] = []
    // Hears this sheet only, so the cell written on the added sheet is not in the list. Each key
    // is row and column from 0, and each changed cell comes once.
    sheet.cells.observe(event => heard.push(...event.keysChanged))
    const body = `sheet.getRange("A1:B1").setValues([[1, "2"]]); await 0
      workbook.addWorksheet("New").getRange("A1").setValue(3); sheet.getRange("C1").setValue(true); throw Error("no")`
    expect(await run(body)).toMatchObject(failed('no'))
    expect(updates).toHaveBeenCalledOnce()
    expect(heard).toEqual(['0,0', '0,1', '0,2'])
    // The text "2" arrives as the number 2, as if it had been typed.
    expect(other.sheets().map(typedIn)).toEqual([[[1, 2, true]], [[3]]])
    cmd.undo()
    expect(book.sheets().map(typedIn)).toEqual([[[5]]])
  })

  // With A1 at 5 and then 6, B1 gives 10 and 12. The added sheet first sees 0 + 12, then 100 + 12.
  // Two inserted rows carry B1 to B3, and A3 = 1 makes that 2, hence 102. Its formula must follow
  // both the move and the new name. C4 then stretches the used range, whose end is row 3 and
  // column 2 counted from 0.
  test('reads the results of its own writes, also on a sheet that it added and after rows moved', async () => {
    const { run, ctl, sheet, book } = open([[1, '=A1*2']])
    expect(ctl.calc.value(sheet, 0, 1)).toBe(2)
    const { result } = (await run(`const seen = [], see = (s, a) => seen.push(s.getRange(a).getValue())
      for (const n of [5, 6]) { sheet.getRange("A1").setValue(n); see(sheet, "B1") }
      const added = workbook.addWorksheet("N")
      added.getRange("B1").setFormula("=A1+Sheet1!B1"); see(added, "B1")
      added.getRange("A1").setValue(100); see(added, "B1")
      sheet.getRange("1:2").insert("Down"); sheet.setName("Moved"); sheet.getRange("A3").setValue(1); see(added, "B1")
      added.getRange("C4").setValue(0)
      return [seen, added.getRange("B1").getFormula(), added.getUsedRange().getAddress()]`)) as {
      result: unknown
    }
    expect(result).toEqual([[10, 12, 12, 112, 102], '=A1+Moved!B3', 'N!A1:C4'])
    expect(book.sheets()[1].usedEnd()).toEqual({ row: 3, col: 2 })
  })
})

describe('the object model', () => {
  // The third address starts as B2:C2, since a count of 0 rows still gives one; moved down a row
  // it is B3:C3, with C3 as its last cell. A formula set as a value is written alike in both
  // cells, while setFormula shifts it, so the second row reads =A1 and =A2. Hiding the whole
  // column A reaches one row past the two in use: index 2 is hidden, index 3 is not.
  test.each([
    [
      'addresses',
      'return [sheet.getRange("Other!b2:a1"), sheet.getRange("B2:C3").getEntireColumn(), sheet.getRangeByIndexes(1, 1, 0, 2).getOffsetRange(1, 0).getLastCell()].map(r => r.getAddress())',
      ['Sheet1!A1:B2', 'Sheet1!B:C', 'Sheet1!C3'],
    ],
    [
      'formulas move, values do not',
      'sheet.getRange("B1:B2").setValue("=A1"); sheet.getRange("C1:C2").setFormula("=A1"); return sheet.getRange("B2:C2").getFormulas()',
      [['=A1', '=A2']],
    ],
    [
      'errors, blanks and texts',
      'const r = sheet.getRange("A1:C1"); r.setValues([["=1/0", null, "50%"]]); return [r.getValues(), r.getTexts()]',
      [[['#DIV/0!', '', 0.5]], [['#DIV/0!', '', '50%']]],
    ],
    [
      'an emptied cell keeps its style',
      'const r = sheet.getRange("A1"), f = r.getFormat().getFont(); f.setBold(1); f.setColor("FF0000"); r.setValue(""); return [r.getValue(), f.getBold(), f.getColor()]',
      ['', true, '#FF0000'],
    ],
    [
      'a value set on a merged area is in its first cell',
      'const r = sheet.getRange("A8:C8"); r.merge(); r.setValue(7); r.setFormula("=1+1"); return r.getValues()',
      [[2, '', '']],
    ],
    [
      'hidden rows end after the last one in use',
      'sheet.getRange("A:A").setRowHidden(true); return [2, 3].map(r => sheet.getCell(r, 0).getRowHidden())',
      [true, false],
    ],
    [
      'names of new sheets',
      'return ["a:b/c", "SHEET1", ""].map(name => workbook.addWorksheet(name).getName())',
      ['abc', 'ورقة4', 'ورقة5'],
    ],
  ])('%s', async (_name, body, result) => {
    expect(await open([[1], [2]]).run(body)).toMatchObject({ ok: true, result })
  })

  // Names of sheets are compared without regard to case, so "b" is taken once "B" exists.
  test.each([
    ['sheet.getRange("A1:B2").setValues([[1, 2, 3], [4, 5, 6]])', 'أبعاد القيم لا تطابق النطاق (2 × 2).'],
    ['sheet.getRange("A1:B1").setValues([[7, 1 / 0]])', 'قيمة غير صالحة: Infinity'],
    ['sheet.getRange("A1").setValue(NaN)', 'قيمة غير صالحة: NaN'],
    ['sheet.getRange("A1").setHyperlink({ address: "javascript:x" })', 'قيمة غير صالحة: javascript:x'],
    ['sheet.getRange("nowhere")', 'عنوان غير صالح: nowhere'],
    ['sheet.getCell(-1, 0.5).setValue(1)', 'عنوان غير صالح'],
    ['sheet.delete()', 'ورقة ظاهرة واحدة'],
    ['sheet.setVisibility("Hidden")', 'ورقة ظاهرة واحدة'],
    ['workbook.addWorksheet("B"); sheet.setName("b")', 'هذا الاسم مستخدم'],
  ])('refuses %s', async (body, message) => {
    const { run, sheet } = open([[1]])
    expect(await run(body)).toMatchObject(failed(expect.stringContaining(message)))
    // A refused call writes nothing at all. In the second row the 7 is valid and comes before the
    // infinite value, yet A1 must still hold 1.
    expect(sheet.cells.toJSON()).toEqual({ '0,0': { v: 1 } })
  })

  test("a table's totals are none of its rows", async () => {
    const { run, sheet } = open([['a'], [1], [2], [3]])
    const range = { top: 0, left: 0, bottom: 3, right: 0 }
    // Of the four rows the first is the header and the last holds the totals, which leaves two
    // records, 1 and 2.
    sheet.tables.set('t', { name: 'T', range, style: 'green', header: true, totals: true, banded: true })
    const body =
      'const [t] = workbook.getTables(); return [t.getRowCount(), t.getRangeBetweenHeaderAndTotal().getValues()]'
    expect(await run(body)).toMatchObject({ result: [2, [[1], [2]]] })
  })

  test('protection holds on every sheet, not only the one shown', async () => {
    const { run, book, sheet, ctl } = open([
      [1],
      [{ f: '=A1', s: { hiddenF: true } }],
      [{ s: { unlocked: true } }],
    ])
    // Another sheet is shown during the run, because a run is refused outright while the protected
    // one is shown, as the end of this test checks.
    ctl.showSheet(book.addSheet('Open'))
    book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow: ['formatRows'] } })
    book.setProp('protectBook', { hash: '', salt: '' })
    // Of the eleven tries only the row height gets through, as formatRows is the one thing
    // allowed. The value 9 lands in A3, the unlocked cell, and skips the two locked ones without
    // an error. The hidden formula of A2 reads as an empty text.
    const body = `const s = workbook.getWorksheet("sheet1"), r = s.getRange("A1:A3"); r.setValue(9)
      const tries = [() => r.delete("Up"), () => r.insert("Right"), () => r.merge(), () => r.setColumnHidden(true),
        () => s.addTable(r), () => s.delete(), () => s.setName("x"), () => s.setVisibility("Hidden"),
        () => s.setTabColor("#ff0000"), () => workbook.addWorksheet(), () => r.getFormat().setRowHeight(40)]
      return [tries.filter(act => { try { act(); return true } catch {} }).length, r.getCell(1, 0).getFormula()]`
    expect(await run(body)).toMatchObject({ result: [1, ''] })
    expect([typedIn(sheet), sheet.rowHeight(0)]).toEqual([[[1], ['=A1'], [9]], 40])
    ctl.showSheet(sheet.id)
    // Even an empty script is turned down, with no logs and 0 ms.
    expect(await run('')).toEqual({ ok: false, error: 'الورقة محمية', logs: [], ms: 0 })
  })

  // The samples build on each other's state, so their order matters. The json sample fails on the
  // plain sheet and works only after subtable has made a sheet with a table and shown it.
  test('the six samples', async () => {
    const { sample, book, sheet, select, ctl, cmd } = open([
      ['الاسم', 'Age'],
      [{ v: 'سعاد', link: 'https://example.com', s: { u: true, color: '#0563c1' } }, 30],
      [],
      ['Omar', 41],
    ])
    book.setHidden(sheet, 'rows', [1], true)
    await sample('unhide')
    expect(sheet.rowHeight(1)).toBeGreaterThan(0)
    select('B3')
    await sample('freeze')
    expect(sheet.info()).toMatchObject({ freezeRows: 2, freezeCols: 1 })
    expect((await sample('links')).logs).toEqual(['أُزيل 1 ارتباط'])
    // The underline and the blue go along with the link, so the bare value is left.
    expect(sheet.cell(1, 0)).toEqual({ v: 'سعاد' })
    expect((await sample('empty')).logs).toEqual(['Sheet1: 1'])
    expect(await sample('json')).toMatchObject(failed('لا يوجد جدول في هذه الورقة'))
    select('A1:B2')
    await sample('subtable')
    expect(ctl.sheet.name).toBe('ورقة2')
    expect(await sample('json')).toMatchObject({ result: [{ الاسم: 'سعاد', Age: 30 }] })
    // One step takes back all that subtable did, the new sheet included.
    cmd.undo()
    expect(book.sheets()).toEqual([sheet])
  })
})

describe('a hostile script', () => {
  test('finds nothing of the page', async () => {
    const { run } = open()
    // The constructor of an object's constructor is the Function of the realm where the object was
    // made, and "return this" run by it gives that realm's global object. One entry in the set
    // means that methods of the workbook, the console and even a thrown error all belong to the
    // interpreter.
    const body = `const roots = [workbook, sheet.getRange, console.log, __guard, Intl.Collator]
      try { sheet.getRange("?") } catch (error) { roots.push(error) }
      const scopes = new Set(roots.map(root => root.constructor.constructor("return this")()))
      return [scopes.size, Object.getOwnPropertyNames([...scopes][0]).filter(name => /^[a-z]/.test(name)).sort().join(" ")]`
    // The global names that begin with a small letter, sorted. Apart from main, which the script
    // declares itself, and the workbook and console it is given, they belong to the language; a
    // name from Node or a browser, such as process or fetch, would show up here.
    const names =
      'console decodeURI decodeURIComponent encodeURI encodeURIComponent isFinite isNaN main parseFloat parseInt undefined workbook'
    expect(await run(body)).toMatchObject({ result: [1, names] })
  })

  // For messages whose wording is not fixed here: some visible character is enough.
  const anyText = expect.stringMatching(/\S/)
  // Each body runs into a limit other than time. Filling the workbook, for instance, asks for 26 ×
  // 5000 = 130,000 cells of 30,000 characters, which is 3.9 billion in all.
  test.each([
    ['an endless loop', 'for (;;);', FAILURES.steps],
    ['an import', 'await import("node:fs")', anyText],
    ['a promise that nobody settles', 'await new Promise(() => {})', FAILURES.pending],
    ['a thrown proxy', 'throw new Proxy({}, { get() { throw 1 } })', anyText],
    ['endless recursion', 'const f = () => f() + 1; f()', FAILURES.stack],
    ['recursion inside a built-in', 'JSON.parse("[".repeat(1e6))', FAILURES.stack],
    ['recursion in the compiler', `return ${'['.repeat(50_000)}`, FAILURES.stack],
    [
      'filling memory with buffers',
      'const all = []; for (;;) all.push(new ArrayBuffer(1e7))',
      FAILURES.memory,
    ],
    [
      'filling memory with objects',
      'for (workbook.all = [];;) workbook.all.push({ a: [1, 2], b: {} })',
      FAILURES.memory,
    ],
    ['filling the workbook', 'sheet.getRange("A1:Z5000").setValue("x".repeat(30000))', FAILURES.memory],
    [
      'reading all cells',
      'sheet.getRange("XFD1048576").setValue(1); sheet.getUsedRange().getValues()',
      FAILURES.memory,
    ],
    ['forged calls', 'Array.prototype.toJSON = () => "constructor"; sheet.getName()', anyText],
  ])(
    '%s ends with a message, and the next script runs',
    async (_name, body, error) => {
      const { run } = open()
      // The clock stands still, so the time limit cannot end the script and hide that another
      // limit failed to.
      vi.spyOn(performance, 'now').mockReturnValue(0)
      expect(await run(body)).toMatchObject(failed(error))
      // The same screen is used again: a script that was cut off must leave nothing behind that
      // hinders the next.
      expect(await run('return 1')).toMatchObject({ result: 1 })
    },
    300_000,
  )

  // Here time is the limit that has to work, also where the script catches errors itself or has
  // already ended. The thrown object runs its slow pattern only when its message is read, after
  // main has failed. The formula calls itself twice for each n from 50 down, which comes to 2^50
  // calls at n = 0.
  test.each([
    ['a runaway pattern', '/(a+)+$/.test("a".repeat(60) + "b")'],
    ['one endless built-in', '[].includes.call({ length: 2 ** 53 }, 1)'],
    ['a slow search', '"a".repeat(2e7).indexOf("a".repeat(1e7) + "b")'],
    ['an unguarded loop that catches', 'main.constructor("for (;;) try { for (;;); } catch {}")()'],
    ['an endless chain of promises', 'const again = () => void Promise.resolve().then(again); again()'],
    [
      'a thrown object that never says why',
      'throw { get message() { return /(a+)+b/.test("a".repeat(60)) } }',
    ],
    [
      'a formula without end',
      'const r = sheet.getRange("A1"); r.setFormula("=LET(f,LAMBDA(g,n,IF(n<1,1,g(g,n-1)+g(g,n-1))),f(f,50))"); r.getValue()',
    ],
    ['a long call of the workbook', 'try { sheet.getRange("A1:SF5000").setFormula("=A1") } catch {}'],
  ])('%s is stopped by the clock', async (_name, body) => {
    const { run } = open()
    let now = 0
    // Each reading moves the clock on by 5 ms, so the limit is reached after a number of readings
    // and not after real seconds.
    const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 5))
    expect(await run(body)).toMatchObject(failed(FAILURES.time))
    // The next script gets the real clock back; otherwise its own readings would use up its time.
    clock.mockRestore()
    expect(await run('return 1')).toMatchObject({ result: 1 })
  })

  test('cannot hand the page a value of any size', async () => {
    // Nine texts of a million characters make more than 9 million, of which only a bounded part
    // may come out.
    const { result } = (await open().run('return Array(9).fill("x".repeat(1e6))')) as { result: unknown }
    expect(result).toHaveLength(LIMIT_RESULT - 1)
  })

  test('cannot print without end', async () => {
    const { logs } = await open().run('for (let i = 0; i < 20000; i++) console.log(i)')
    // Counting from 0, entry 9999 is the ten-thousandth line. One notice follows it, and the other
    // 10,000 lines are dropped.
    expect(logs.slice(9999)).toEqual(['9999', '… لم تُعرض بقية المخرجات.'])
  })
})

test('sums read a record for which a script inserts a row above the first one of a table', async () => {
  const { run, book, sheet } = open([
    ['what', 'sum', null, '=SUM(B2:B3)'],
    ['x', 1],
    ['y', 2],
  ])
  createTable(book, sheet, parseRange('A1:B3')!, true)
  // The new row 2 pushes both records down, to rows 3 and 4. Shifting the reference alone would
  // give B3:B4 and leave out the new first record, so the start has to stay at B2.
  await run('sheet.getRange("2:2").insert("Down")')
  expect(sheet.cell(0, 3)?.f).toBe('=SUM(B2:B4)')
})

test('Record Actions gives a script that repeats the result', async () => {
  // A function, so that the recorded book and the one for the replay each get rows of their own.
  const rows = () => [[1, { v: 'x', s: { fill: '#ff0000' } }], [2], [3]]
  const { ctl, cmd, select, sheet } = open(rows())
  cmd.automate.recordActions()
  select('C1:C3')
  // The active cell is C2, not the first of C1:C3. A recording that took the formula as typed in
  // C1 would replay with references one row off.
  ctl.select({ ...ctl.sel, active: { r: 1, c: 2 } })
  ctl.editing.start('=A2*2', 'enter')
  ctl.editing.commit('none', true)
  cmd.setStyle({ b: true, ha: 'center', fmt: '0.0' })
  select('B1')
  // B1 starts with a red fill, so the recording must also carry the removal of a style.
  cmd.setStyle({ fill: undefined })
  cmd.insert('rows')
  select('H9')
  cmd.remove('cellsUp')
  cmd.view.record()
  const { code } = ctl.state.slots.side!.args as { code: string }
  const again = open(rows())
  expect(await runCode(again.ctl, code)).toMatchObject({ ok: true })
  expect(again.sheet.cells.toJSON()).toEqual(sheet.cells.toJSON())
  // The step on the empty cell H9 shows up in a comment of the script, and the replayed cells
  // match all the same.
  expect(code).toContain('// H9')
})

test('the editor renames and deletes only its own script', async () => {
  const { ctl, book, told } = open()
  for (const name of ['a', 'b']) saveScript(book, name, { name, code: 'same', at: 1 })
  // The name field says a, but the script that was opened is b. Both hold the same code, so only
  // saved can tell which of them is meant.
  const opened = { name: 'a', code: 'same', saved: { name: 'b', code: 'same' } }
  // Getting back the very same object means that nothing was saved, because another script has the
  // name.
  expect(saveEdited(ctl, opened)).toBe(opened)
  expect(told).toEqual(['اسم مستخدم'])
  // The spaces around the name are cut off, and b goes away as c appears.
  const renamed = saveEdited(ctl, { ...opened, name: ' c ' })
  expect(Object.keys(scriptsOf(book))).toEqual(['a', 'c'])
  // The field says a again, yet the script saved as c is the one deleted.
  await deleteEdited(ctl, { ...renamed, name: 'a' })
  expect(Object.keys(scriptsOf(book))).toEqual(['a'])
})

test('a file keeps the scripts that hold code', () => {
  // Only a is kept: the code of b is a number, and c is no object. A name that is not a text gives
  // way to the key, and a time out of range becomes 0.
  const scripts = { a: { code: 'x', at: 1e99, name: 4 }, b: { code: 7 }, c: null, constructor: { code: '' } }
  expect(cleanBook({ sheets: [], props: { scripts } })?.props?.scripts).toEqual({
    a: { name: 'a', code: 'x', at: 0 },
  })
})
