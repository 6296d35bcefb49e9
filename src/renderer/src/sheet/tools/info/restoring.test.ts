// @vitest-environment happy-dom
import { expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { takeDelivery } from '../../../../../common/sync/delivery'
import { orphansOf } from '../../../lib/orphans'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import type { ToastAction } from '../../../ui'
import { bookToData } from '../../model/bookData'
import { Workbook } from '../../model/workbook'
import { bookOf, put, typedIn } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { bring } from '../../testing/twoWindows'
import { followSheets } from '../entry'
import { replaceBook, tellRestores } from './restoring'

const VERSION = { label: 'Before the sale', createdAt: 1 }

test.each([
  { away: false, hears: 'at once' },
  { away: true, hears: 'when he is back' },
])(
  'whoever has a workbook open hears $hears that another went back to a version, and has all of his own again at a press',
  ({ away }) => {
    const { book, sheet } = bookOf([['tea', 5]])
    const version = bookToData(book)
    book.setSheet(sheet.id, { name: 'Prices' })
    put(book, book.sheet(book.addSheet('Sums'))!, [['=SUM(Prices!B1:B2)']])
    const other = new Workbook(new Y.Doc())
    bring(book, other)
    const { ctl } = screenOf(other, { onOpen: [followSheets, tellRestores] })
    const orphans = orphansOf(other.ydoc)
    onTestFinished(orphans.subscribe(() => undefined))
    const notices: [string, ToastAction | undefined][] = []
    ctl.screen.toast = (text, action) => void notices.push([text, action])

    put(other, other.sheets()[0], [['soap', 3]], 1)
    if (!away) {
      bring(other, book)
      unconfirmedOf(other.ydoc).confirming()()
    }
    const updates: Uint8Array[] = []
    book.ydoc.on('update', update => updates.push(update))
    ctl.selectCell(2, 0)
    ctl.editing.start('sal', 'enter')
    replaceBook(screenOf(book).ctl, version, VERSION)
    // All that one step changes goes out as one update.
    if (away) bring(book, other)
    else takeDelivery(other.ydoc, { updates: [Y.mergeUpdates(updates)] }, 'remote')

    expect(other.sheets().map(each => [each.name, typedIn(each)])).toEqual([['Sheet1', [['tea', 5]]]])
    const message = expect.stringContaining('Before the sale')
    expect(ctl.editing.edit).toBe(null)
    expect(notices).toMatchObject([[message, { label: 'تراجع' }]])
    expect(orphans.get()).toMatchObject([
      { message, text: 'sal', caret: 3 },
      ...(away ? [{ message, text: 'soap · 3' }] : []),
    ])
    notices[0][1]!.run()
    expect(orphans.get()).toEqual([])
    expect(ctl.editing.edit).toMatchObject({ text: 'sal' })
    ctl.editing.commit('none')
    expect(other.sheets().map(each => [each.name, typedIn(each)])).toEqual([
      [
        'Prices',
        [
          ['tea', 5],
          ['soap', 3],
          ['sal', null],
        ],
      ],
      ['Sums', [['=SUM(Prices!B1:B2)']]],
    ])
  },
)

test('what was written without a connection while another went back to a version comes back in a sheet beside the others, and what was being typed in its cell', () => {
  const { book, sheet } = bookOf([['tea', 5]])
  const version = bookToData(book)
  put(book, sheet, [['oil', 8]], 1)
  const other = new Workbook(new Y.Doc())
  bring(book, other)
  const { ctl } = screenOf(other, { onOpen: [followSheets, tellRestores] })
  const orphans = orphansOf(other.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  const notices: unknown[] = []
  ctl.screen.toast = text => void notices.push(text)
  put(other, other.sheets()[0], [['soap', 3]], 2)
  replaceBook(screenOf(book).ctl, version, VERSION)
  put(book, book.sheets()[0], [['salt', 1]], 1)
  ctl.selectCell(3, 1)
  ctl.editing.start('=SUM(1', 'enter')
  bring(book, other)

  expect(notices).toEqual([expect.stringContaining('Before the sale')])
  const [typing, unheard] = orphans.get()
  expect([typing, unheard].map(({ text, caret }) => [text, caret])).toEqual([
    ['=SUM(1', 6],
    ['soap · 3', undefined],
  ])
  unheard.putBack!('soap · 3')
  expect([ctl.sheet.name, ctl.sel.active]).toEqual(['Sheet1 (2)', { r: 2, c: 0 }])
  typing.putBack!('=SUM(1;2)')
  ctl.editing.commit('none')
  const tea = ['tea', 5]
  expect(other.sheets().map(each => [each.name, typedIn(each)])).toEqual([
    ['Sheet1', [tea, ['salt', 1], [null, null], [null, '=SUM(1;2)']]],
    ['Sheet1 (2)', [tea, ['oil', 8], ['soap', 3]]],
  ])
})
