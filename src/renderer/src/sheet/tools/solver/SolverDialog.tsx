// Solver's dialog: the objective, the changing cells and the conditions.

import { useEffect, useRef, useState } from 'react'
import { tr } from '../../../i18n'
import { CheckBox, type Choice, Modal, RadioGroup, useFields } from '../../../ui'
import { type Hosted, type HostedProps, useController } from '../../commands'
import { rangeName } from '../../model/address'
import type { SolverCondition, SolverJob } from '../../solver'
import { RangeBox, useShifts } from '../picking'
import { Conditions, followedCondition } from './Conditions'
import { runSolver } from './solving'

/**
 * `SolverDialog` can be named before its declaration because function declarations are hoisted.
 */
export const SOLVER_DIALOG: Hosted = { slot: 'analysis', View: SolverDialog }

/**
 * Only `value` brings up the box for `target`; with the other two the target keeps its text in the
 * job, unseen.
 */
const GOALS: readonly Choice<SolverJob['goal']>[] = [
  { value: 'max', label: 'أقصى' },
  { value: 'min', label: 'أدنى' },
  { value: 'value', label: 'قيمة' },
]

/**
 * Holds the whole job as one record of fields, whose texts go to `runSolver` as typed. The
 * changing cells start as the range selected when the dialog opens.
 */
function SolverDialog({ onClose }: HostedProps<void>) {
  const ctl = useController()
  const {
    values: job,
    field,
    setValues: setJob,
  } = useFields<SolverJob>({
    objective: '',
    goal: 'max',
    target: '0',
    variables: rangeName(ctl.sel.range),
    conditions: [],
    nonNegative: true,
  })
  // While true, the fields and the submit button are disabled, so the job can't be edited and a
  // second search can't start.
  const [isSolving, setSolving] = useState(false)
  // A ref, since a new controller needs no render and the cleanup must find the latest one.
  const search = useRef<AbortController>(null)
  // Closing the dialog stops a running search, which then ends without an answer to offer.
  useEffect(() => () => search.current?.abort(), [])

  // Rewrites the added conditions only; the line being typed is followed in `Conditions`.
  useShifts((...shifted) => {
    const follow = (each: SolverCondition) => followedCondition(each, ...shifted)
    setJob(now => ({ ...now, conditions: now.conditions.map(follow) }))
  })
  const start = async () => {
    search.current = new AbortController()
    setSolving(true)
    // `onClose` is called only once the values are in the cells. With no cells to write, the
    // dialog stays open and the job can be changed. `finally` enables the fields again even if the
    // search fails, and doesn't wait for the user to accept or refuse the result.
    await runSolver(ctl, job, search.current.signal, onClose).finally(() => setSolving(false))
  }
  return (
    <Modal
      title="معلمات Solver"
      wide
      submit="حل"
      submitEn="Solve"
      disabled={isSolving || !job.objective.trim() || !job.variables.trim()}
      onSubmit={start}
      onClose={onClose}
    >
      <fieldset className="solver-fields" disabled={isSolving}>
        <RangeBox label="تعيين الهدف" dir="ltr" autoFocus {...field('objective')} />
        <div className="solver-goal check-row">
          <RadioGroup label="الهدف" options={GOALS} {...field('goal')} />
          {job.goal === 'value' && (
            <input
              aria-label={tr('قيمة')}
              dir="auto"
              value={job.target}
              onChange={event => field('target').onChange(event.target.value)}
            />
          )}
        </div>
        <RangeBox label="بتغيير الخلايا" dir="ltr" {...field('variables')} />
        <Conditions {...field('conditions')} />
        <CheckBox label="جعل المتغيرات غير المقيدة غير سالبة" {...field('nonNegative')} />
      </fieldset>
      <p className="hint solver-status" role="status">
        {isSolving && tr('جارٍ البحث عن حل… اختر «إلغاء» لإيقافه.')}
      </p>
    </Modal>
  )
}
