// The Scenario Manager: a sheet's scenarios, which are added, changed, shown in their cells and compared.

import { useState } from 'react'
import { dialogResult } from '../../../../../common/bothChanges'
import { tr } from '../../../i18n'
import { IS_GONE, Modal } from '../../../ui'
import { type Hosted, type HostedProps, useController, useWatch } from '../../commands'
import { rangeName } from '../../model/address'
import type { SheetScenario } from '../../model/records'
import { cleanScenarios, scenarioSummary, showScenario } from '../../whatIf'
import { ListBox } from '../parts'
import { followedText, useShifts } from '../picking'
import { ScenarioEditor } from './ScenarioEditor'

export const SCENARIO_MANAGER: Hosted = { slot: 'dataDialog', View: ScenarioManager }

/** Names by which the scenarios of a list are known, whatever others add before them. One may stand there twice. */
const keysOf = (list: readonly SheetScenario[]): string[] =>
  list.map(({ name }, i) => `${list.slice(0, i).filter(other => other.name === name).length} ${name}`)

/** Its entries belong to its cells. */
const apart = ({ cells, values, ...others }: SheetScenario) => ({
  ...others,
  entries: [cells, values] as const,
})

function scenarioResult(seen: SheetScenario, made: SheetScenario, now: SheetScenario): SheetScenario {
  const { entries, ...others } = dialogResult(apart(seen), apart(made), apart(now))
  const [cells, values] = entries
  return { ...others, cells, values }
}

function ScenarioManager({ onClose }: HostedProps<void>) {
  const ctl = useController()
  const { book, calc } = ctl
  const { sheet, stored } = useWatch(({ sheet }) => ({ sheet, stored: sheet.field('scenarios') }))
  const list = cleanScenarios(stored)
  const keys = keysOf(list)
  const [picked, pick] = useState(keys[0])
  const [editing, setEditing] = useState<SheetScenario | 'new' | null>(null)
  const [results, setResults] = useState('')
  useShifts((...shifted) => setResults(now => followedText(now, ...shifted)))
  const index = keys.indexOf(picked)
  const chosen: SheetScenario | undefined = list[index]

  const save = (next: SheetScenario[]) =>
    ctl.apply('cells', () => book.setSheet(sheet.id, { scenarios: next.length ? next : null }))
  const show = () => chosen && ctl.apply('cells', () => showScenario(book, sheet, chosen))
  const remove = () => {
    const left = list.toSpliced(index, 1)
    save(left)
    pick(keysOf(left)[Math.min(index, left.length - 1)])
  }
  const summarise = () => {
    const id = ctl.apply('structure', () => scenarioSummary(book, calc, sheet, list, results))
    if (!id) return
    onClose()
    ctl.goTo(id, 0, 0)
  }

  if (editing) {
    const old = editing === 'new' ? undefined : editing
    const onDone = (draft: SheetScenario, seen: SheetScenario) => {
      const named = { ...draft, name: draft.name.trim() || `${tr('سيناريو')} ${list.length + 1}` }
      setEditing(null)
      if (!old) {
        save([...list, named])
        if (!chosen) pick(keysOf([...list, named])[list.length])
      } else if (chosen) {
        const next = list.with(index, scenarioResult(seen, named, chosen))
        save(next)
        pick(keysOf(next)[index])
      } else ctl.toast(IS_GONE)
    }
    return (
      <ScenarioEditor
        title={old ? 'تحرير السيناريو' : 'إضافة سيناريو'}
        scenario={old ?? { name: '', cells: rangeName(ctl.sel.range), values: [] }}
        onDone={onDone}
        onClose={() => setEditing(null)}
      />
    )
  }

  return (
    <Modal title="إدارة السيناريوهات" onClose={onClose}>
      {list.length ? (
        <ListBox
          label="السيناريوهات"
          entries={list.map(({ name }, i) => ({ value: keys[i], text: name }))}
          value={picked}
          rows={6}
          onChange={pick}
          onOpen={show}
        />
      ) : (
        <p className="hint scenario-none">{tr('لا توجد سيناريوهات. اختر «إضافة» لإنشاء واحد.')}</p>
      )}
      <div className="scenario-row">
        <button type="button" className="btn" onClick={() => setEditing('new')}>
          {tr('إضافة…')}
        </button>
        <button type="button" className="btn" disabled={!chosen} onClick={remove}>
          {tr('حذف')}
        </button>
        <button type="button" className="btn" disabled={!chosen} onClick={() => setEditing(chosen)}>
          {tr('تحرير…')}
        </button>
        <button type="button" className="btn primary" disabled={!chosen} onClick={show}>
          {tr('إظهار')}
        </button>
      </div>
      {chosen && (
        <p className="scenario-about">
          {tr('الخلايا المتغيرة')}: <bdi dir="ltr">{chosen.cells}</bdi>
          {chosen.comment && ' — '}
          <bdi dir="auto">{chosen.comment}</bdi>
        </p>
      )}
      <div className="scenario-row">
        <input
          dir={results ? 'ltr' : undefined}
          spellCheck={false}
          aria-label={tr('خلايا النتائج، مثل C10')}
          placeholder={tr('خلايا النتائج، مثل C10')}
          value={results}
          onChange={({ target }) => setResults(target.value)}
        />
        <button type="button" className="btn" disabled={!list.length} onClick={summarise}>
          {tr('ملخص…')}
        </button>
      </div>
      <p className="hint">
        {tr('الورقة')}: <bdi dir="auto">{sheet.name}</bdi>
      </p>
    </Modal>
  )
}
