// Rows that others deleted while somebody without a connection wrote in them, and that he brings back.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { put, typedIn } from '../../testing/books'
import { parseRange, rangeName } from '../address'
import { shiftCells } from '../positions'
import { Workbook } from '../workbook'
import { type DeletedLine, writtenLine } from './deletedLine'

// Rows count from zero, so B2:B5 covers rows 1 to 4: 1 is where the rules begin and 4 where they
// end. With 2 and 3, rows 2 to 4 go and only B2 is left of the range.
test.each([
  [1, 1, 'first'],
  [4, 1, 'first'],
  [1, 2, 'first'],
  [1, 2, 'last'],
  [2, 3, 'last'],
])(
  'rules that began or ended with a row have it again (rows from %i: %i, the %s one first)',
  (at, count, next) => {
    const first = new Workbook(new Y.Doc())
    first.ensureSheet('One')
    first.ydoc.transact(() => {
      const [sheet] = first.sheets()
      put(first, sheet, [['name', 'shift'], ...['a', 'b', 'c', 'd'].map(k => [k, 'x'])])
      const range = parseRange('B2:B5')!
      // The formula names B2 itself, so deleting row 1 touches its reference as well as the range.
      first.setSheet(sheet.id, {
        validations: [{ range, type: 'list', a: 'x,y' }],
        cond: [{ id: 'c', range, kind: 'formula', a: '=B2="x"', style: { b: true } }],
      })
    }, 'seed')
    // Both devices load this one state, so that they edit the same maps and cells rather than two
    // lookalikes.
    const state = Y.encodeStateAsUpdate(first.ydoc)
    const devices = [1, 5].map(id => {
      const ydoc = Object.assign(new Y.Doc(), { clientID: id })
      Y.applyUpdate(ydoc, state)
      return { ydoc, book: new Workbook(ydoc) }
    })
    const [{ book: a }, { book: b }] = devices
    const lines: DeletedLine[] = []
    // Cells overruled without losing their line have no `gone`, and are passed over.
    a.onOverruled = cells => {
      for (const { sheetId, gone } of cells) {
        const line = gone && writtenLine(a, a.sheet(sheetId)!, gone)
        if (line) lines.push(line)
      }
    }
    const line = new Line(devices, () => 0)
    line.disconnect(devices[0])
    // One write in each row that will go, since a line is kept only for a cell that was written
    // in.
    for (let i = 0; i < count; i++) a.setCell(a.sheets()[0], at + i, 1, { v: 'y' })
    shiftCells(b, b.sheets()[0], 'rows', at, -count)
    line.reconnect(devices[0])
    line.settle()
    // Each line still waiting follows the rows that the ones before it put in, so either order
    // must end alike.
    for (const each of next === 'last' ? lines.toReversed() : lines) each.putBack()
    line.settle()
    for (const { book } of devices) {
      const [sheet] = book.sheets()
      const [list] = sheet.field('validations')!
      const [{ range, a: formula }] = sheet.field('cond')!
      expect([typedIn(sheet).length, rangeName(list.range), rangeName(range), formula]).toEqual([
        ...[5, 'B2:B5', 'B2:B5', '=B2="x"'],
      ])
    }
  },
)
