// Show Changes: the latest edits of the workbook, the sheet or the selection.

import { useState } from 'react'
import { isolate, tr, trWith, uiLocale } from '../../../i18n'
import { DialogTabs, LongList } from '../../../ui'
import { type ChangeEntry, loggedChanges } from '../../changeLog'
import {
  clippedRange,
  isOneCell,
  type SheetController,
  useController,
  useWatch,
  visitSheet,
} from '../../commands'
import { inRange } from '../../model/address'
import { hidesFormula } from '../../model/protection'
import type { Steps } from '../../model/slices'
import { reviewPane, useScan } from '../checks'
import './changes.css'

/**
 * Lists logged edits as cards, the last logged first, for the workbook, the sheet on screen or the
 * selection. The whole log arrives through a scan; the component filters it by scope, keeps the
 * tail and reverses it. Each card's sentence is put together from the entry and the present state
 * of its sheet, and a press on the card leads to the cell.
 */
type Scope = 'book' | 'sheet' | 'range'

const MOST_SHOWN = 300
const ROW_HEIGHT = 56 // px
const MOST_LETTERS = 200 // of a cell's text

/**
 * Kept for all cards, since making an Intl formatter costs far more than using one.
 */
const times = new Intl.DateTimeFormat(uiLocale, { dateStyle: 'short', timeStyle: 'short' })

/**
 * A single cell counts as no selection: the pane then opens on the workbook and the selection tab
 * is disabled.
 */
const selectedRange = (ctl: SheetController) =>
  isOneCell(ctl.sheet, ctl.sel.range) ? null : clippedRange(ctl)

/** As a scan, so that the cards are not drawn again between the keys of someone who types. */
function* readLog({ book }: SheetController): Steps<ChangeEntry[]> {
  // The only pause comes before the log is read, so the reading itself is one step.
  yield
  return loggedChanges(book)
}

function goTo(ctl: SheetController, { sheetId, r, c }: ChangeEntry): void {
  // If the entry's sheet no longer exists, the sheet on screen is used and the same row and column
  // are selected there. A refused visit leaves the selection as it is.
  if (!visitSheet(ctl, ctl.book.sheet(sheetId) ? sheetId : ctl.sheet.id)) return
  ctl.selectCell(r, c)
  ctl.focusGrid()
}

function sentenceOf({ book }: SheetController, entry: ChangeEntry): string {
  const { sheetId, r, c, before, after } = entry
  const sheet = book.sheet(sheetId)
  // Judged by the sheet and cell as they are now, not as they were when the edit was made.
  const isHidden = !!sheet && hidesFormula(sheet, sheet.cell(r, c))
  const shown = (text: string) => {
    if (isHidden && text.startsWith('=')) return '…'
    // Cut before the direction marks are added, or the closing mark would be lost with the tail. A
    // text of 250 letters keeps 200 and gets an ellipsis.
    const start = text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS)}…` : text
    // A formula is isolated left to right, so that its signs and references keep their order
    // inside a right-to-left sentence.
    return text.startsWith('=') ? `\u2066${start}\u2069` : isolate(start)
  }
  const values = [isolate(`${entry.sheet}!${entry.cell}`), shown(before), shown(after)]
  // The places are numbered: {0} the cell, {1} the old text, {2} the new. This sentence skips {1},
  // as there was nothing before.
  if (!before) return trWith('أدخل «{2}» في الخلية {0}', ...values)
  const sentence = trWith('غيّر الخلية {0} من «{1}» إلى «{2}»', ...values)
  return after ? sentence : `${sentence} ${tr('(مسحها)')}`
}

function Changes() {
  const ctl = useController()
  const range = useWatch(selectedRange)
  const shownId = useWatch(({ sheet }) => sheet.id)
  // The selection decides only the first scope; selecting something else later does not switch
  // tabs.
  const [scope, setScope] = useState<Scope>(range ? 'range' : 'book')
  const all = useScan(readLog)
  // Row and column do not name a sheet, so the sheet is compared first. If the selection shrinks
  // to one cell while its tab is active, the whole sheet is listed.
  const isMeant = ({ sheetId, r, c }: ChangeEntry) =>
    scope === 'book' || (sheetId === shownId && (scope === 'sheet' || !range || inRange(range, r, c)))
  // Filtering comes before the cut, so the 300 are the latest of the scope and not of the log.
  // Both filter and slice copy, so reverse leaves the log in order.
  const entries = (all ?? []).filter(isMeant).slice(-MOST_SHOWN).reverse()
  return (
    <div className="pane-body sheet-changes">
      <DialogTabs<Scope>
        options={[
          { value: 'book', label: 'المصنف' },
          { value: 'sheet', label: 'الورقة' },
          { value: 'range', label: 'التحديد', disabled: !range },
        ]}
        value={scope}
        onChange={next => {
          setScope(next)
          ctl.focusGrid()
        }}
      />
      {all && !entries.length && (
        <p className="hint">{tr('لا توجد تغييرات مسجلة بعد. تظهر هنا التعديلات على قيم الخلايا وصيغها.')}</p>
      )}
      <LongList items={entries} rowHeight={ROW_HEIGHT}>
        {(entry, index) => (
          <button
            key={index}
            type="button"
            className="pane-row"
            translate="no"
            onClick={() => goTo(ctl, entry)}
          >
            <span>
              <b dir="auto">{entry.author}</b>
              <small>{times.format(entry.at)}</small>
            </span>
            {sentenceOf(ctl, entry)}
          </button>
        )}
      </LongList>
    </div>
  )
}

export const CHANGES_PANE = reviewPane('changes', 'التغييرات', 'history', Changes)
