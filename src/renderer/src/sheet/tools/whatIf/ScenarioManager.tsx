// The Scenario Manager: a sheet's scenarios, which are added, changed, shown in their cells and compared.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { Modal } from '../../../ui'
import { type Hosted, type HostedProps, useController, useWatch } from '../../commands'
import { rangeName } from '../../model/address'
import type { SheetScenario } from '../../model/records'
import { cleanScenarios, scenarioSummary, showScenario } from '../../whatIf'
import { ListBox } from '../parts'
import { followedText, useShifts } from '../picking'
import { ScenarioEditor } from './ScenarioEditor'

export const SCENARIO_MANAGER: Hosted = { slot: 'dataDialog', View: ScenarioManager }

function ScenarioManager({ onClose }: HostedProps<void>) {
  const ctl = useController()
  const { book, calc } = ctl
  const { sheet, stored } = useWatch(({ sheet }) => ({ sheet, stored: sheet.field('scenarios') }))
  const list = cleanScenarios(stored)
  const [index, setIndex] = useState(0)
  const [editing, setEditing] = useState<'new' | 'chosen' | null>(null)
  const [results, setResults] = useState('')
  useShifts((...shifted) => setResults(now => followedText(now, ...shifted)))
  const chosen: SheetScenario | undefined = list[index]

  const save = (next: SheetScenario[]) =>
    ctl.apply('cells', () => book.setSheet(sheet.id, { scenarios: next.length ? next : null }))
  const show = () => chosen && ctl.apply('cells', () => showScenario(book, sheet, chosen))
  const summarise = () => {
    const id = ctl.apply('structure', () => scenarioSummary(book, calc, sheet, list, results))
    if (!id) return
    onClose()
    ctl.goTo(id, 0, 0)
  }

  if (editing) {
    const old = editing === 'chosen' ? chosen : undefined
    const onDone = (draft: SheetScenario) => {
      const named = { ...draft, name: draft.name.trim() || `${tr('سيناريو')} ${list.length + 1}` }
      save(old ? list.with(index, named) : [...list, named])
      setEditing(null)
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
          entries={list.map(({ name }, value) => ({ value, text: name }))}
          value={index}
          rows={6}
          onChange={setIndex}
          onOpen={show}
        />
      ) : (
        <p className="hint scenario-none">{tr('لا توجد سيناريوهات. اختر «إضافة» لإنشاء واحد.')}</p>
      )}
      <div className="scenario-row">
        <button type="button" className="btn" onClick={() => setEditing('new')}>
          {tr('إضافة…')}
        </button>
        <button
          type="button"
          className="btn"
          disabled={!chosen}
          onClick={() => save(list.toSpliced(index, 1))}
        >
          {tr('حذف')}
        </button>
        <button type="button" className="btn" disabled={!chosen} onClick={() => setEditing('chosen')}>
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
