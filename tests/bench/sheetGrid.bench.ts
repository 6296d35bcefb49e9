// The grid over a long list in the real program: scrolling, the filter menu, a filter and Find.

import type { Page } from 'playwright-core'
import type { BookData, CellRecord } from '../../src/renderer/src/sheet/model/records'
import { startProgram } from '../program'
import { ask, chooseFile, nativeFile, pointOf, ready } from '../sheet/workbooks'

interface Measured {
  name: string
  value: number
  unit: string
  wanted: string
}

const CITIES = ['الرياض', 'جدة', 'عمّان', 'القاهرة', 'دبي', 'Tunis', 'Rabat']
const PATIENCE = 300_000

/** A number, a city and an amount that is different in nearly every row, under a colour scale. */
function listOf(rows: number): BookData {
  const cells: Record<string, CellRecord> = {
    '0,0': { v: 'الرقم' },
    '0,1': { v: 'المدينة' },
    '0,2': { v: 'المبلغ' },
  }
  for (let r = 1; r <= rows; r++) {
    cells[`${r},0`] = { v: r }
    cells[`${r},1`] = { v: CITIES[(r * 31) % CITIES.length] }
    cells[`${r},2`] = { v: ((r * 7919) % 1_000_003) / 100 }
  }
  const range = { top: 0, left: 0, bottom: rows, right: 2 }
  const colors = ['#f8696b', '#ffeb84', '#63be7b']
  const cond = [{ id: 'scale', kind: 'scale' as const, colors, range: { ...range, top: 1, left: 2 } }]
  return { sheets: [{ name: 'List', cells, cond, filter: { range, criteria: {} } }] }
}

/** Frames a second while the list is scrolled by many rows in every frame. */
function scrollRate(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const layer = document.querySelector('.grid-scroll')!
    const frames = 240
    const started = performance.now()
    for (let i = 0; i < frames; i++) {
      layer.scrollTop += 777
      await new Promise(requestAnimationFrame)
    }
    const rate = (1000 * frames) / (performance.now() - started)
    layer.scrollTop = 0
    // The grid knows its cells' new places only after the scroll event, which comes with the next frame.
    await new Promise(requestAnimationFrame)
    return rate
  })
}

/** Seconds until the action has its answer, and the longest task in milliseconds meanwhile. */
async function timed(page: Page, action: () => Promise<unknown>) {
  const watching = await page.evaluateHandle(() => {
    const tasks = [0]
    new PerformanceObserver(list => tasks.push(...list.getEntries().map(task => task.duration))).observe({
      type: 'longtask',
    })
    return tasks
  })
  const started = performance.now()
  await action()
  const seconds = (performance.now() - started) / 1000
  // What follows the answer may hold the page up too.
  await page.waitForTimeout(1500)
  return { seconds, still: await watching.evaluate(tasks => Math.max(...tasks)) }
}

async function measure(page: Page, rows: number, limit: number): Promise<Measured[]> {
  const until = (selector: string) =>
    page.waitForFunction(selector => document.querySelector(selector), selector)
  const openMenu = async (cell: string) => {
    await page.mouse.click(...(await pointOf(page, cell, 0.9)))
    await until('.tick-list .check')
  }
  /** The rows that show have moved up: the list's last row stands higher than before. */
  const filtered = async (start: () => Promise<unknown>) => {
    const cell = `A${rows}`
    const { y } = await ask(page, 'cellBox', cell)
    await start()
    await page.waitForFunction(([cell, y]) => globalThis.__gridmont!.cellBox(cell).y < y, [cell, y])
  }
  const submit = () => filtered(() => page.keyboard.press('Enter'))
  const untick = () => page.locator('.tick-list input').nth(1).click()
  const clear = () => ask(page, 'cmd', 'undo').then(() => page.waitForTimeout(500))

  const rate = await scrollRate(page)
  const answers: Record<string, { seconds: number; still: number }> = {}
  answers['the filter menu of distinct amounts'] = await timed(page, () => openMenu('C1'))
  await untick()
  answers['a filter that keeps all of them but one'] = await timed(page, submit)
  await clear()
  answers['the filter menu of seven cities'] = await timed(page, () => openMenu('B1'))
  await untick()
  answers['a filter by city'] = await timed(page, submit)
  await clear()
  const topHalf = { kind: 'top', n: 50, percent: true }
  answers['a filter for the larger half'] = await timed(page, () =>
    filtered(() => ask(page, 'cmd', 'setFilterRule', 2, topHalf)),
  )
  await clear()
  for (const text of ['جدة', '4999']) {
    await ask(page, 'cmd', 'find')
    await page.locator('.sheet-find .field input').fill(text)
    answers[`Find ${text}`] = await timed(page, async () => {
      await page.keyboard.press('Enter')
      await until('.sheet-find .hint:not(.running, :empty)')
    })
    await page.keyboard.press('Escape')
  }

  const stills = Object.entries(answers).toSorted(([, a], [, b]) => b.still - a.still)
  return [
    { name: `${rows.toLocaleString('en')} rows: scrolling`, value: rate, unit: 'fps', wanted: 'over 57' },
    ...Object.entries(answers).map(([name, { seconds }]) => ({
      name,
      value: seconds,
      unit: 's',
      wanted: `under ${limit} s`,
    })),
    ...stills.slice(0, 2).map(([name, { still }]) => ({
      name: `one of the two longest standstills: ${name}`,
      value: still,
      unit: 'ms',
      wanted: 'under 100 ms',
    })),
  ]
}

export async function run(): Promise<Measured[]> {
  const program = await startProgram({ args: ['--app=sheet'] })
  try {
    const page = await program.window('sheet')
    page.setDefaultTimeout(PATIENCE)
    await page.getByText('مصنف فارغ').click()
    await ready(page, 'مصنف')
    const measured: Measured[] = []
    for (const [rows, limit] of [
      [100_000, 0.5],
      [500_000, 2],
    ]) {
      await chooseFile(program, page, `list${rows}.veltgrid`, nativeFile(listOf(rows)))
      const leave = page.getByRole('button', { name: 'عدم الحفظ' })
      void leave.click({ timeout: 10_000 }).catch(() => null) // asked only after changes
      await ready(page, `list${rows}`)
      // Storing the workbook for the first time is no part of what is measured.
      await page.waitForTimeout(rows / 25)
      measured.push(...(await measure(page, rows, limit)))
    }
    return measured
  } finally {
    await program.stop()
  }
}
