/*
 * Prints how long a bold style and then all borders take on large selections, with the number of
 * stored cells after each; nothing is asserted, so only an error or the timeout fails it.
 */
import { test } from 'vitest'
import { bookOf } from '../testing/books'
import { screenOf } from '../testing/screen'
import { parseRange } from '../model/address'
const range = (t: string) => parseRange(t)!
test('speed', { timeout: 120000 }, async () => {
 for (const [n, sel] of [[20000,'A1:C20000'],[20000,'A2:XFD20000'],[20000,'A:C'],[100000,'A:C']] as const) {
  const { book, sheet } = bookOf([])
  // One transaction for the whole seed, so observers run once and not for each cell.
  book.ydoc.transact(() => { for (let r = 0; r < n; r++) { sheet.cells.set(`${r},0`, { v: r%2 ? 'pen' : 'cup' }); sheet.cells.set(`${r},1`, { v: r }) } }, 'seed')
  book.setSheet(sheet.id, { filter: { range: range('A1:B'+n), criteria: { 0: ['pen'] } } })
  const s = screenOf(book)
  s.select(sel)
  let t = performance.now()
  await s.cmd.setStyle({ b: true })
  console.log(n, sel, 'style', performance.now() - t, sheet.cells.size)
  t = performance.now()
  await s.cmd.borders('all')
  console.log(n, sel, 'borders', performance.now() - t, sheet.cells.size)
 }
})
