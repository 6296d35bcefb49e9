// The Format Cells dialog: six tabs over one form, of which OK writes only what was changed.

import { type ComponentType, useState } from 'react'
import { DialogTabs } from '../../../ui'
import {
  type Hosted,
  type HostedProps,
  rangesOf,
  type SheetController,
  shownParts,
  tellGone,
  useController,
} from '../../commands'
import { formatLines } from '../../model/lineFormats'
import { actionAllowed } from '../../model/protection'
import { writtenPart } from '../../model/regions'
import { part, type Steps } from '../../model/slices'
import { inChosenFormat } from '../../model/text/chosenFormats'
import type { CellWrites } from '../../model/workbook'
import { OkDialog } from '../parts'
import { usePinned } from '../picking'
import { AlignmentTab } from './AlignmentTab'
import { BorderTab } from './BorderTab'
import { FillTab } from './FillTab'
import { FontTab } from './FontTab'
import { changedKeys, changesHeight, type FormatForm, formOf, restyled, type TabProps } from './form'
import { NumberTab } from './NumberTab'
import { ProtectionTab } from './ProtectionTab'
import './formatCells.css'

/**
 * The keys are at once the tabs' identifiers, their labels and the members of FormatTab, so
 * renaming one also changes what callers may pass to open the dialog.
 */
const TABS = {
  الرقم: NumberTab,
  المحاذاة: AlignmentTab,
  الخط: FontTab,
  الحدود: BorderTab,
  التعبئة: FillTab,
  الحماية: ProtectionTab,
} satisfies Record<string, ComponentType<TabProps>>

export type FormatTab = keyof typeof TABS

const TAB_CHOICES = (Object.keys(TABS) as FormatTab[]).map(value => ({ value, label: value }))

export const FORMAT_DIALOG: Hosted<FormatTab | undefined> = { slot: 'styles', View: FormatCellsDialog }

/**
 * Works in two stages: read prepares the new cells of each area in steps without writing, and the
 * callback then stores them, so the two must agree on the order of the ranges.
 */
function apply(ctl: SheetController, first: FormatForm, form: FormatForm, chosen: ReadonlySet<string>): void {
  const { book, sheet, sel, cmd } = ctl
  const patch = changedKeys(first, form, chosen)
  // Borders are counted apart because they are not in the patch. With neither changed there are no
  // ranges, so no cell is touched, yet a change of merging below still takes effect.
  const isChanged = Object.keys(patch).length + Object.keys(form.sides).length > 0
  const ranges = isChanged ? rangesOf(sel) : []
  // Borders end with the used part of whole columns and rows.
  const areas = ranges.map(range => writtenPart(sheet, range))
  const parts = areas.map(area => shownParts(ctl, area))
  function* read(): Steps<CellWrites[]> {
    const writes: CellWrites[] = []
    for (const [i, area] of areas.entries()) {
      // Each cell is restyled against its whole area, since which borders it gets depends on where
      // in the area it lies.
      const steps = book.updateSteps(sheet, parts[i], (cell, r, c) =>
        inChosenFormat(
          sheet,
          { r, c },
          cell,
          restyled(cell.s, patch, form.sides, area, r, c),
          'fmt' in patch,
        ),
      )
      // Gives each area an equal share of the progress: the second of four runs from 0.25 to 0.5.
      writes.push(yield* part(steps, i / areas.length, (i + 1) / areas.length))
    }
    return writes
  }
  void ctl.applyPlanned('cells', read, writes => {
    // One transaction holds both the cells and the formats of whole rows and columns. The writes
    // are matched to the ranges by index.
    book.transact(() => {
      for (const [i, range] of ranges.entries()) {
        book.setAllowedCells(writes[i])
        // Takes the full range, not the part in use, and passes no sides, so whole columns and
        // rows receive the patch but no borders.
        formatLines(book, sheet, range, (s, r, c) => restyled(s, patch, {}, range, r, c))
      }
    })
    // Compared with the state at opening, so a merge that was already there is not made again.
    if (form.merge !== first.merge) cmd.merge(form.merge ? 'merge' : 'unmerge')
    if (changesHeight(patch) && actionAllowed(sheet, 'formatRows')) cmd.autoFit('rows')
  })
}

function FormatCellsDialog({ args, onClose }: HostedProps<FormatTab | undefined>) {
  const ctl = useController()
  const [tab, setTab] = useState(args && args in TABS ? args : 'الرقم')
  // Kept unchanged while the dialog is open, as the state that OK compares the form with.
  const [first] = useState(() =>
    formOf(ctl.cmd.style, !!ctl.sheet.mergeAt(ctl.sel.range.top, ctl.sel.range.left)),
  )
  const [form, setForm] = useState(first)
  // Collects the name of each field that was set, even if it ended at its first value. The set is
  // changed in place, which causes no render, but the setForm that follows does.
  const [chosen] = useState(() => new Set<string>())
  const set = (patch: Partial<FormatForm>) => {
    for (const field of Object.keys(patch)) chosen.add(field)
    setForm(now => ({ ...now, ...patch }))
  }
  const places = usePinned(rangesOf(ctl.sel))
  const Page = TABS[tab]
  const onSubmit = () => {
    onClose()
    // The ranges were pinned while the dialog was open. If none of them is left, the user is told
    // so and nothing is written.
    if (places.current.some(Boolean)) apply(ctl, first, form, chosen)
    else tellGone(ctl)
  }
  return (
    <OkDialog title="تنسيق الخلايا" className="format-cells" wide onSubmit={onSubmit} onClose={onClose}>
      <DialogTabs options={TAB_CHOICES} value={tab} onChange={setTab} />
      <div className="format-page" role="tabpanel">
        <Page form={form} set={set} />
      </div>
    </OkDialog>
  )
}
