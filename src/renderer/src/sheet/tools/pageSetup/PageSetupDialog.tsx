// The Page Setup dialog: tabs over one form, which changes nothing until OK or Print.

import { useState } from 'react'
import { dialogResult } from '../../../../../common/bothChanges'
import { tr } from '../../../i18n'
import { DialogTabs } from '../../../ui'
import { type Hosted, type HostedProps, useController } from '../../commands'
import { OkDialog } from '../parts'
import { followedText, useFollowedDraft } from '../picking'
import { collect, firstPageOf, formOf, type SetupForm } from './form'
import { HeaderTab } from './HeaderTab'
import { ChartTab, MarginsTab, PageTab, SheetTab } from './tabs'
import './pageSetup.css'

/**
 * Each row ties a tab to the component that draws it, and all of them take the same TabProps. The
 * const assertion is what lets SetupTab be the union of these values.
 */
const TABS = [
  { value: 'page', label: 'الصفحة', Page: PageTab },
  { value: 'margins', label: 'الهوامش', Page: MarginsTab },
  { value: 'hf', label: 'الرأس/التذييل', Page: HeaderTab },
  { value: 'sheet', label: 'الورقة', Page: SheetTab },
  { value: 'chart', label: 'المخطط', en: 'Chart', Page: ChartTab },
] as const

export type SetupTab = (typeof TABS)[number]['value']

interface SetupArgs {
  tab: SetupTab
  /** A chart or a map is selected. */
  chart: boolean
}

export const PAGE_SETUP_DIALOG: Hosted<SetupArgs> = { slot: 'pageSetup', View: PageSetupDialog }

function PageSetupDialog({ args, onClose }: HostedProps<SetupArgs>) {
  const { cmd, screen, sheet } = useController()
  // Only the three boxes that hold cell references pass through followedText; the other fields of
  // the draft are carried over as they are.
  const {
    draft: form,
    setDraft: setForm,
    seen,
  } = useFollowedDraft(
    () => formOf(cmd.layout.page),
    (now, ...shifted) => ({
      ...now,
      area: followedText(now.area, ...shifted),
      titleRows: followedText(now.titleRows, ...shifted),
      titleCols: followedText(now.titleCols, ...shifted),
    }),
  )
  const [chosen, setTab] = useState(args.tab)
  const [isRefused, setRefused] = useState(false)
  // The chart tab exists only while a chart or map is selected. If the chosen tab is not in this
  // list, the next line falls back to the first one.
  const tabs = TABS.filter(({ value }) => value !== 'chart' || args.chart)
  const { value: tab, Page } = tabs.find(({ value }) => value === chosen) ?? tabs[0]

  // A refusal can come only from the three reference boxes, so the mark stays while other fields
  // are edited and goes once one of these is touched.
  const set = (patch: Partial<SetupForm>) => {
    setForm(now => ({ ...now, ...patch }))
    if ('area' in patch || 'titleRows' in patch || 'titleCols' in patch) setRefused(false)
  }
  // Reads the settings again at this moment and merges them with the draft and what the user had
  // seen, so the result is not based only on the state at opening. A wrong reference brings up the
  // sheet tab, where the mark is shown, and returns false, which also stops Print.
  const save = (): boolean => {
    const now = formOf(cmd.layout.page)
    const record = collect(dialogResult(seen, form, now), now)
    if (!record) {
      setTab('sheet')
      setRefused(true)
      return false
    }
    onClose()
    // The record names removed fields as undefined, and setPage relies on that to delete them.
    cmd.layout.setPage(record)
    return true
  }
  const printButton = (
    <button type="button" className="btn" onClick={() => save() && cmd.print()}>
      {tr('طباعة…')}
    </button>
  )
  // The previews take the page number from the draft, so typing a first page shows in them at
  // once; the total is fixed at one page.
  const ctx = { page: firstPageOf(form), pages: 1, file: screen.title(), tab: sheet.name }
  return (
    <OkDialog title="إعداد الصفحة" wide actions={printButton} onSubmit={save} onClose={onClose}>
      <DialogTabs options={tabs} value={tab} onChange={setTab} />
      <div className="setup-page" role="tabpanel">
        <Page form={form} set={set} ctx={ctx} isRefused={isRefused} />
      </div>
    </OkDialog>
  )
}
