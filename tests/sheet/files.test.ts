// Workbook files, templates and the Info page in the real program.

import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../src/renderer/src/office'
import { parseRange } from '../../src/renderer/src/sheet/model/address'
import type { BookData } from '../../src/renderer/src/sheet/model/records'
import { run } from '../outside'
import { type Program, startProgram } from '../program'
import { ask, chooseFile, notice, openBook, poll, ready, shown } from './workbooks'

/**
 * One program and one window serve all the tests here, which run in the order they stand in. A
 * test can meet the workbook that the one before it left open, and the one about the keyboard
 * counts on that.
 */
let program: Program
let page: Page

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
})
// If the start itself fails, `program` is still undefined; the `?.` keeps this hook from adding a
// second error to the first.
afterAll(() => program?.stop())

/**
 * The folder is read at each call, not once, because `program` has no value until the hook above
 * has run.
 */
const pathOf = (name: string) => join(program.folder, name)
const button = (name: string) => page.getByRole('button', { name, exact: true })

/**
 * The answer for the save dialog is laid ready before F12, since the dialog may ask at once.
 * `meanwhile` runs after the key and before the wait for the message, so its work can fall into
 * the time of the save. A save that reports nothing fails at the last wait.
 */
async function save(name: string, meanwhile?: () => Promise<unknown>): Promise<void> {
  program.answer({ kind: 'save', answer: pathOf(name) })
  await ask(page, 'select', 'A1')
  await page.keyboard.press('F12')
  await meanwhile?.()
  await page.getByText(new RegExp(`تم حفظ.*${name}`)).waitFor()
}

/**
 * Names are taken relative to the program's folder, and each result keeps its base name under
 * `into` with the new extension. The profile of its own keeps this run apart from a LibreOffice
 * that is already open, which would otherwise take over the command.
 */
async function convert(to: string, into: string, ...names: string[]): Promise<void> {
  const profile = `-env:UserInstallation=file://${pathOf('profile')}`
  await run('soffice', [
    profile,
    '--headless',
    '--convert-to',
    to,
    '--outdir',
    pathOf(into),
    ...names.map(pathOf),
  ])
}

const DOT = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><circle cx="4" cy="4" r="4"/></svg>')}`
/**
 * The figures are chosen so that each part of the total can be seen. C2 spills 12.5*2 = 25 and 4*2
 * = 8 into C2:C3. B4 is then 12.5+4 = 16.5, plus 8 for the one name that begins with the pattern,
 * plus 2 numbers in column C: 26.5. Other values in column C would change it.
 */
const PRICES: BookData = {
  sheets: [
    {
      name: 'الأسعار',
      rtl: true,
      merges: { '0,0': { bottom: 0, right: 2 } },
      cells: {
        '0,0': { v: 'قائمة الأسعار', s: { b: true, ha: 'center' } },
        '1,0': { v: 'قلم', note: 'أزرق' },
        '1,1': { v: 12.5, link: 'https://example.com/pen' },
        '1,2': { f: '=B2:B3*2' },
        '2,0': { v: 'دفتر' },
        '2,1': { v: 4 },
        '3,1': { f: '=SUM(B2:B3)+MAXIFS(C2:C3,A2:A3,"دف*")+COUNT(C:C)' },
        '3,3': { pic: DOT },
      },
      cond: [
        { id: 'a', range: parseRange('B2:B3')!, kind: 'cell', op: 'gt', a: '10', style: { fill: '#ffc7ce' } },
      ],
      objects: { a: { kind: 'picture', src: DOT, anchor: { r: 6, c: 1, dx: 3, dy: 3 }, w: 40, h: 40 } },
    },
  ],
}

// This has to come first: it starts from the page that the program opens with, where the gallery
// can be reached.
test('a template opens from the gallery', async () => {
  await page.getByText('المزيد من القوالب').click()
  await button('أعمال').click()
  const card = page.locator('.gallery-card', { hasText: 'سجل الدوام الأسبوعي' })
  await card.scrollIntoViewIfNeeded()
  await card.locator('img').waitFor()
  await card.click()
  await ready(page, 'سجل الدوام')
  expect(await shown(page, 'F15')).toEqual(['260.00'])
})

test('a price list is saved in every format while it is edited, and another program reads the same', {
  timeout: 600_000,
}, async () => {
  await openBook(program, page, 'prices', PRICES)
  // The order counts: the first six are the ones handed to LibreOffice further down. A new text
  // format belongs after them.
  const kinds = ['xlsx', 'xlsm', 'xltx', 'xltm', 'ods', 'xml', 'csv', 'txt', 'tsv', 'prn', 'html']
  for (const kind of kinds) {
    // F9 gets a new value during each save. It lies outside column C and below the rows that are
    // compared, so it changes neither the total of 26.5 nor the patterns below.
    await save(`as-${kind}.${kind}`, () => ask(page, 'set', 'F9', kind))
    // The four formats of the xlsx family must lose nothing. The others must tell of a loss: ods,
    // xml and html name the conditional format, the plain texts name the formulas.
    if (!kind.startsWith('x') || kind === 'xml')
      expect(await notice(page)).toContain(/ods|xml|html/.test(kind) ? 'تنسيق شرطي' : 'الصيغ')
  }
  // The pattern takes any white space between the values, so it fits the columns of prn as well as
  // the tabs of tsv.
  for (const kind of ['prn', 'tsv'])
    expect(readFileSync(pathOf(`as-${kind}.${kind}`), 'utf8')).toMatch(/دفتر\s+4\s+8/)
  // openpyxl reads the file independently of the program's own reader, so a mistake that writer
  // and reader share would still show. The values are printed in one line and compared as one
  // text.
  const facts =
    's = openpyxl.load_workbook(sys.argv[1]).active; print(s["A2"].comment.text, s["B2"].value, s["B2"].hyperlink.target, s.merged_cells, len(s.conditional_formatting))'
  // With `-X utf8` Python prints the Arabic note as UTF-8 whatever the locale of the machine is.
  const { stdout } = await run('systemPython', [
    '-X',
    'utf8',
    '-c',
    `import openpyxl, sys; ${facts}`,
    pathOf('as-xlsx.xlsx'),
  ])
  expect(stdout.trim()).toBe('أزرق 12.5 https://example.com/pen A1:C1 1')
  // The same picture stands once in cell D4 and once floating, and the file has to hold two PNG
  // entries for them although the source is an SVG.
  expect(
    openArchive(readFileSync(pathOf('as-xlsx.xlsx'))).names.filter(name => name.endsWith('.png')),
  ).toHaveLength(2)

  // Without their stored results the formulas have to be worked out.
  for (const [kind, result] of [
    ['xlsx', /(?<=<\/f>)<v>[^<]*<\/v>/g],
    ['ods', /(?<=formula="[^"]*") office:value-type="float" office:value="[^"]*"><text:p>[^<]*<\/text:p/g],
  ] as const) {
    const archive = openArchive(readFileSync(pathOf(`as-${kind}.${kind}`)))
    // In xlsx only a `<v>` right after `</f>` goes, so plain numbers stay. In ods the match begins
    // after the formula attribute and stops before the last `>`. So `formula="x"
    // office:value-type="float" office:value="25"><text:p>25</text:p>` becomes
    // `formula="x"><text:p/>`.
    const blank = (name: string) => archive.text(name)!.replace(result, kind === 'ods' ? '><text:p/' : '')
    // Only entries that end in .xml are handled as text. Pictures and the rest are carried over as
    // bytes, which decoding would spoil.
    const entries = archive.names.map(name => ({
      name,
      content: name.endsWith('.xml') ? blank(name) : archive.bytes(name)!,
      stored: true,
    }))
    writeFileSync(pathOf(`bare-${kind}.${kind}`), writeArchive(entries))
  }
  // Each base name differs, as the kind is part of it. With equal base names the converted files
  // would overwrite each other in `seen`.
  const names = [...kinds.slice(0, 6).map(kind => `as-${kind}.${kind}`), 'bare-xlsx.xlsx', 'bare-ods.ods']
  await convert('csv:Text - txt - csv (StarCalc):44,34,76', 'seen', ...names)
  for (const name of names) {
    const text = readFileSync(pathOf(`seen/${name.split('.')[0]}.csv`), 'utf8')
    // Row 4 begins with a comma because A4 is empty, then comes the total worked out above. The
    // name is passed as the message, so a failure tells which of the eight files was read wrongly.
    expect(text, name).toMatch(/قلم,12.5,25.*\nدفتر,4,8.*\n,26.5/)
  }

  for (const kind of ['html', 'ods', 'xml']) {
    // The file comes back under a new name, so that waiting for its title cannot be satisfied by
    // the workbook that was open before.
    await chooseFile(program, page, `back-${kind}.${kind}`, readFileSync(pathOf(`as-${kind}.${kind}`)))
    await ready(page, `back-${kind}`)
    // C3 holds no formula of its own: its 8 is the second row of what C2 spills, so the array has
    // to survive the way through the file as well.
    expect(await shown(page, 'A1', 'B2', 'C3', 'B4'), kind).toEqual(['قائمة الأسعار', '12.5', '8', '26.5'])
    expect((await ask(page, 'style', 'A1')).b).toBe(true)
  }
})

// `save` selects A1 before it starts. If the end of the save pulled the focus back to the grid,
// the typed B3 would land in A1. The last check therefore looks at A1, which still holds the
// heading of the price list opened in the test before.
test('a save that ends leaves the keyboard in the field that its user has gone to', async () => {
  const nameBox = page.getByLabel('مربع الاسم')
  await save('meanwhile.xlsx', () => nameBox.click())
  await page.keyboard.type('B3')
  await page.keyboard.press('Enter')
  await expect.poll(() => nameBox.inputValue()).toBe('B3')
  expect(await shown(page, 'A1')).toEqual(['قائمة الأسعار'])
})

test("another program's ODS, with times and 5,000 equal rows, opens whole", async () => {
  // The header is row 1, so the 5000 equal rows fill rows 2 to 5001, just the range of the sum:
  // 5000 * 2 = 10000. LibreOffice writes equal neighbouring rows once with a repeat count; a
  // reader that ignored the count would show 2 and leave B5001 empty.
  writeFileSync(pathOf('equal.csv'), `10:30:00,2026-08-11T10:30:00,=SUM(A2:A5001)\n${'2,x\n'.repeat(5000)}`)
  await convert('ods', 'theirs', 'equal.csv')
  await chooseFile(program, page, 'equal.ods', readFileSync(pathOf('theirs/equal.ods')))
  await ready(page, 'equal')
  expect(await shown(page, 'B1', 'C1', 'B5001')).toEqual(['2026-08-11T10:30:00', '10000', 'x'])
})

test('the lines of a cell of a web page stay apart', async () => {
  // The line break has to become a line feed, or the cell would read 1234. The content of the
  // style element must not join the text, and the cell and row are left unclosed, which HTML
  // allows.
  await chooseFile(program, page, 'lines.html', '<table><tr><td>12<br>34<style>p {}</style></table>')
  await ready(page, 'lines')
  expect(await ask(page, 'cellAt', 'A1')).toMatchObject({ v: '12\n34' })
})

test('dates, shares, formulas and the direction come home from a web page', async () => {
  // Each cell would be lost if only its shown text were read back: the day would be a text, 0.16
  // would be "16%", the formula its result, and "007" the number 7.
  const cells = {
    '0,0': { v: 46030, s: { fmt: 'dd/mm/yyyy' } },
    '0,1': { v: 0.16, s: { fmt: '0%' } },
    '0,2': { f: '=A1+1' },
    '0,3': { v: '007' },
  }
  await openBook(program, page, 'days', { sheets: [{ name: 'A', rtl: true, cells }] })
  await save('days.html')
  await chooseFile(program, page, 'home.html', readFileSync(pathOf('days.html')))
  await ready(page, 'home')
  expect((await ask(page, 'book')).sheets).toMatchObject([{ name: 'A', rtl: true, cells }])
})

test('what cannot be read or written is told', async () => {
  // Neither file can be read, for different reasons: the page has no table, and the ods is not
  // even an archive.
  for (const name of ['page.html', 'damaged.ods']) {
    await chooseFile(program, page, name, '<p>no tables</p>')
    expect(await notice(page)).toContain('تعذّر قراءة الملف')
  }
  // The formula lacks its closing bracket, so it cannot be written as one. The sheet has no name
  // here, which is why the pattern below accepts whatever stands before `!A1`.
  const sheet = {
    cells: { '0,0': { f: '=SUM(' } },
    validations: [{ range: parseRange('A1')!, type: 'whole' as const }],
  }
  await openBook(program, page, 'losing', { sheets: [sheet] })
  await save('losing.xlsx')
  expect(await notice(page)).toMatch(/التحقق من صحة البيانات، الصيغ في .*!A1/)
  // A folder that already has the file's name makes the write fail. `save` cannot be used for it,
  // as it waits for the message of success.
  mkdirSync(pathOf('taken.xlsx'))
  program.answer({ kind: 'save', answer: pathOf('taken.xlsx') })
  await page.keyboard.press('F12')
  expect(await notice(page)).toContain('لم يُحفظ الملف')

  // A text file has to spell out each field up to the last filled cell. Here that would be
  // 1,048,576 rows of 16,384 columns, more than 17 billion fields, so the notice has to name the
  // cell that is to blame.
  await ask(page, 'set', 'XFD1048576', 'far')
  program.answer({ kind: 'save', answer: pathOf('far.csv') })
  await page.keyboard.press('F12')
  expect(await notice(page)).toContain('XFD1048576')
})

test('a text keeps its sheet until its owner lets another one take the place', async () => {
  await chooseFile(program, page, 'stock.csv', 'Item;Price\n0012;2,50\n')
  await ready(page, 'stock')
  // This gives the workbook its place on disk, so that the later Control+S goes there without a
  // dialog for the path. The content is then read as the state that a cancelled save must leave
  // alone.
  await save('stock.csv')
  const list = readFileSync(pathOf('stock.csv'), 'utf8')
  await button('إضافة ورقة').click()
  await ask(page, 'set', 'A1', 'aside')
  await page.keyboard.press('Control+s')
  // The sheet's name stands between two invisible direction marks in this text. Typed anew without
  // them, the text would no longer match.
  await page.getByRole('dialog').getByText('لن يكون فيه: الورقة «⁨Sheet1⁩»').waitFor()
  await button('إلغاء').click()
  expect(readFileSync(pathOf('stock.csv'), 'utf8')).toBe(list)
  await page.keyboard.press('Control+s')
  await button('الكتابة فوقه').click()
  // The write ends some time after the click, so the file is polled. It now holds the new sheet,
  // since that is the active one.
  await expect.poll(() => readFileSync(pathOf('stock.csv'), 'utf8')).toContain('aside')
})

test('the Info page sets the author, and restores a version in both windows', async () => {
  // `Rate` is a name that belongs to this sheet and points to A1, so B1 is ten times A1. The
  // results 20, 70 and 90 below tell which state a window shows.
  const cells = { '0,0': { v: 2 }, '0,1': { f: '=Rate*10' } }
  await openBook(program, page, 'kept', {
    sheets: [{ name: 'A', cells }],
    props: { names: { 'Rate@#0': { ref: '=A!$A$1', scope: '#0' } } },
  })
  // The wait at the end matters: the Info page closes when the version is in place, and what
  // follows needs the grid.
  const restore = async (label: string) => {
    await ask(page, 'cmd', 'info')
    await button('سجل النسخ').click()
    await page.locator('.info-versions li', { hasText: label }).first().getByRole('button').click()
    await page.locator('.modal').getByRole('button', { name: 'استعادة', exact: true }).click()
    await page.locator('.sheet-info').waitFor({ state: 'detached' })
  }
  await ask(page, 'cmd', 'info')
  await button('إضافة مؤلف').click()
  // The line feed is typed as Enter and keeps the author. The title below is left with Escape
  // instead, and the return of its "add" button shows that nothing was kept.
  await page.keyboard.type('ليلى\n')
  await button('إضافة عنوان').click()
  await page.keyboard.type('dropped')
  await page.keyboard.press('Escape')
  await button('إضافة عنوان').waitFor()
  await button('إدارة المصنف').click()
  await page.getByText('حفظ نسخة الآن').click()
  await page.locator('.modal input').fill('الأولى')
  await page.keyboard.press('Enter')
  await page.locator('.info-versions li', { hasText: 'الأولى' }).waitFor()
  await page.keyboard.press('Escape')
  await ready(page, 'kept')
  await save('kept.xlsx')
  expect(openArchive(readFileSync(pathOf('kept.xlsx'))).text('docProps/core.xml')).toContain(
    '<dc:creator>ليلى<',
  )

  await ask(page, 'cmd', 'newWindow')
  const other = await program.window('sheet', 1)
  await ready(other, 'kept')
  // The edit is made in the first window and read in the second: 7 * 10 = 70.
  await ask(page, 'set', 'A1', '7')
  await poll(() => shown(other, 'B1')).toEqual(['70'])
  await ask(page, 'set', 'A1', '9')
  await restore('الأولى')
  for (const each of [page, other]) await poll(() => shown(each, 'B1')).toEqual(['20'])
  // The test never saved a version of this name; restoring the first one made it. Going back to it
  // gives the 9 again, so B1 is 90 in both windows.
  await restore('قبل الاستعادة')
  for (const each of [page, other]) await poll(() => shown(each, 'B1')).toEqual(['90'])
  await ready(page, 'kept')
})
