// One scenario while it is added or changed: its name, its cells and an entry for each of them.

import { tr } from '../../../i18n'
import { cellRange, useController } from '../../commands'
import { cellName } from '../../model/address'
import { scenarioCells } from '../../model/positions'
import type { SheetScenario } from '../../model/records'
import { cellToEntry, numberText, typingIn } from '../../model/text/entry'
import { OkDialog, TextBox } from '../parts'
import { followedText, useFollowedDraft } from '../picking'

interface ScenarioEditorProps {
  title: string
  scenario: SheetScenario
  /** Also told is what the scenario was when the editor was opened. */
  onDone: (scenario: SheetScenario, seen: SheetScenario) => void
  onClose: () => void
}

export function ScenarioEditor({ title, scenario, onDone, onClose }: ScenarioEditorProps) {
  const { sheet } = useController()
  const { draft, setDraft, seen } = useFollowedDraft(
    () => scenario,
    (now, ...shifted) => {
      const cells = followedText(now.cells, ...shifted)
      const isWhole = scenarioCells(cells).length === scenarioCells(now.cells).length
      return { ...now, cells, values: isWhole ? now.values : [] }
    },
  )
  const change = (fields: Partial<SheetScenario>) => setDraft(now => ({ ...now, ...fields }))
  const names = scenarioCells(draft.cells).map(([r, c]) => cellName(r, c))
  // What is not typed here stays as the cells have it.
  const values = scenarioCells(draft.cells).map(
    ([r, c], i) => draft.values[i] ?? cellToEntry(sheet.cell(r, c)),
  )
  /** What was typed is kept as all computers read it. */
  const stored = () =>
    scenarioCells(draft.cells).map(([r, c], i) =>
      values[i] === seen.values[i]
        ? values[i]
        : numberText(values[i], typingIn(sheet, cellRange({ r, c })).decimal),
    )
  return (
    <OkDialog
      title={title}
      disabled={!names.length}
      onSubmit={() => onDone({ ...draft, values: stored() }, seen)}
      onClose={onClose}
    >
      <TextBox label="اسم السيناريو" value={draft.name} onChange={name => change({ name })} />
      <TextBox
        label="الخلايا المتغيرة"
        dir="ltr"
        value={draft.cells}
        onChange={cells => change({ cells, values: [] })}
      />
      <p className="hint">{tr('أدخل قيمة لكل خلية متغيرة')}</p>
      <div className="field-pair scenario-values">
        {names.map((name, i) => (
          <TextBox
            // biome-ignore lint/suspicious/noArrayIndexKey: a cell may be named twice
            key={i}
            label={name}
            value={values[i]}
            onChange={text => change({ values: values.with(i, text) })}
          />
        ))}
      </div>
      <TextBox label="تعليق" value={draft.comment ?? ''} onChange={comment => change({ comment })} />
    </OkDialog>
  )
}
