// Insert Chart and Change Chart Type: the data drawn as each kind, of which one is picked.

import { type KeyboardEvent, type ReactNode, useEffect, useState } from 'react'
import { asKind, chartKind, kindLabel, loadedWorld, loadWorld } from '../../../drawing/charts'
import { tr } from '../../../i18n'
import { type Choice, DialogTabs, Modal } from '../../../ui'
import { chartData, recommendCharts } from '../../charts'
import { type Hosted, type HostedProps, useController } from '../../commands'
import type { ChartDef } from '../../model/records'
import type { StackEntry } from '../../objects'
import { putChart, useAskedObject } from '../objects'
import { useChartDraft } from './chartDraft'
import { FamilyList } from './FamilyList'
import { FAMILIES, type Family, familyOf } from './families'
import { Option, Options, Preview, Tile } from './Preview'
import { recentKinds, rememberKind } from './recentKinds'

/**
 * Draws the data as several kinds of chart and, once one is picked, puts it on the sheet or
 * applies it to the chart asked about. The dialog appears only after the world map has loaded,
 * because its recommendations are computed once at the start. Tab, family, kind and direction of
 * the series are kept as states, and the definition to insert is derived from them at each render.
 * The submit button, a double press and Enter all end in the same function.
 */
type Tab = 'rec' | 'all'

export interface InsertChartArgs {
  def: ChartDef
  tab?: Tab
  /** The chart whose kind is changed. */
  asked?: StackEntry
}

export const INSERT_CHART_DIALOG: Hosted<InsertChartArgs> = { slot: 'dialog', View: WhenCountriesAreKnown }

const TABS: readonly Choice<Tab>[] = [
  { value: 'rec', label: 'المخططات الموصى بها' },
  { value: 'all', label: 'كل المخططات' },
]

/** The recommendations look for names of countries. */
function WhenCountriesAreKnown(props: HostedProps<InsertChartArgs>) {
  // A dialog mounted too early would keep recommendations made without the countries. When the
  // world is loaded already, the first render shows the dialog at once.
  const [isReady, setReady] = useState(!!loadedWorld())
  useEffect(() => void loadWorld().then(() => setReady(true)), [])
  return isReady && <InsertChartDialog {...props} />
}

/**
 * Declared outside the component so that the ref stays the same function: React then calls it on
 * mounting and unmounting only. A new function at each render would pull the focus back to the
 * chosen option every time.
 */
const focusChosen = (picker: HTMLElement | null) =>
  picker?.querySelector<HTMLElement>('[aria-selected="true"]')?.focus()

function familiesNow(): readonly Family[] {
  const kinds = recentKinds()
  // The recent family exists only when it has kinds, as choosing a family may need its first one.
  return kinds.length ? [{ id: 'recent', label: 'الأخيرة', icon: 'clock', kinds }, ...FAMILIES] : FAMILIES
}

function InsertChartDialog({
  args: { def: start, asked, tab: first = 'rec' },
  onClose,
}: HostedProps<InsertChartArgs>) {
  const ctl = useController()
  const object = useAskedObject(asked)
  const { def, seen } = useChartDraft(start)
  // Computed from the definition as it is at opening; turning the series later does not change the
  // list.
  const [recommended] = useState(() => recommendCharts(chartData(ctl.book, ctl.calc, ctl.sheet, def)))
  // Kept in state because the list marks the chosen family by identity. A recent family built anew
  // at each render would no longer equal the one that was chosen.
  const [families] = useState(familiesNow)
  // A chart whose kind is changed opens on all kinds whatever tab was passed, since the
  // recommended tab is not offered for it.
  const [tab, setTab] = useState(asked ? 'all' : first)
  const [type, setType] = useState(tab === 'rec' ? recommended[0] : def.type)
  const [family, setFamily] = useState(familyOf(type))
  const [byRow, setByRow] = useState(!!def.byRow)

  const chosen = asKind({ ...def, byRow }, type)
  const shown: ChartDef = { ...chosen, title: def.title || tr('عنوان المخطط') }
  // The kind survives a change of list if the new list has it; otherwise the first one is taken,
  // so that an option stays selected for the keyboard.
  const keepAmong = (kinds: readonly string[]) => setType(kinds.includes(type) ? type : kinds[0])
  const chooseFamily = (next: Family) => {
    setFamily(next)
    keepAmong(next.kinds)
  }
  // Each tab lists different kinds, so the kind is checked against the new list. On the way to all
  // kinds, the family is found from the kind, which replaces a family chosen there earlier.
  const chooseTab = (next: Tab) => {
    setTab(next)
    if (next === 'rec') keepAmong(recommended)
    else chooseFamily(familyOf(type))
  }
  // The one way out that changes the sheet. The kind is remembered here and not when it is merely
  // chosen, so browsing leaves no trace among the recent ones.
  const pick = () => {
    rememberKind(type)
    onClose()
    putChart(ctl, seen, chosen, object)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // Enter on a button would normally click it, which only chooses the option again. On a
    // selected option, a family included, it picks instead; elsewhere it keeps its usual effect.
    if (event.key !== 'Enter' || (event.target as Element).ariaSelected !== 'true') return
    event.preventDefault()
    pick()
  }
  // The first press of a double one has chosen already.
  const kindOption = (kind: string, picture: ReactNode) => (
    <Option
      key={kind}
      tip={kindLabel(kind)}
      selected={kind === type}
      onChoose={() => setType(kind)}
      onPick={pick}
    >
      {picture}
    </Option>
  )
  const heading = <h3 translate="no">{kindLabel(type)}</h3>
  const about = <p>{tr(chartKind(type).about)}</p>

  return (
    <Modal
      title={asked ? 'تغيير نوع المخطط' : 'إدراج مخطط'}
      wide
      submit="موافق"
      onSubmit={pick}
      onClose={onClose}
    >
      <DialogTabs options={asked ? TABS.slice(1) : TABS} value={tab} onChange={chooseTab} />
      <div ref={focusChosen} className="chart-picker" role="tabpanel" onKeyDown={onKeyDown}>
        {tab === 'rec' ? (
          <>
            <Options key="rec" label="المخططات الموصى بها" className="chart-recommended">
              {recommended.map(kind =>
                kindOption(kind, <Preview def={asKind(shown, kind)} w={220} h={140} points={100} />),
              )}
            </Options>
            <section>
              {heading}
              <Preview def={shown} w={560} h={330} alt="معاينة" />
              {about}
            </section>
          </>
        ) : (
          <>
            <FamilyList key="all" families={families} family={family} onChoose={chooseFamily} />
            <section>
              <Options label="نوع المخطط" className="chart-tiles">
                {family.kinds.map(kind => kindOption(kind, <Tile def={shown} type={kind} w={90} h={62} />))}
              </Options>
              {heading}
              <Options label="السلاسل في" className="chart-tiles">
                {(chartKind(type).needs.series === 'bothWays' ? [false, true] : [byRow]).map(rows => (
                  <Option
                    key={String(rows)}
                    tip={tr(rows ? 'السلاسل في الصفوف' : 'السلاسل في الأعمدة')}
                    selected={rows === byRow}
                    onChoose={() => setByRow(rows)}
                    onPick={pick}
                  >
                    <Preview def={{ ...shown, byRow: rows }} w={300} h={200} />
                  </Option>
                ))}
              </Options>
              {about}
            </section>
          </>
        )}
      </div>
    </Modal>
  )
}
