// @vitest-environment happy-dom
import { expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { takeDelivery } from '../../../../../common/sync/delivery'
import { orphansOf } from '../../../lib/orphans'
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
    if (!away) bring(other, book)
    const updates: Uint8Array[] = []
    book.ydoc.on('update', update => updates.push(update))
    ctl.selectCell(2, 0)
    ctl.editing.start('sal', 'enter')
    replaceBook(screenOf(book).ctl, version, VERSION)
    // All that one step changes goes out as one update.
    if (away) bring(book, other)
    else takeDelivery(other.ydoc, { updates: [Y.mergeUpdates(updates)] }, 'remote')

    expect(other.sheets().map(each => [each.name, typedIn(each)])).toEqual([['Sheet1', [['tea', 5]]]])
    expect([ctl.editing.edit, orphans.get()]).toEqual([null, []])
    expect(notices).toMatchObject([[expect.stringContaining('Before the sale'), { label: 'تراجع' }]])
    notices[0][1]!.run()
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
