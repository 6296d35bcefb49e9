// Stepping through the preview, copy by copy.

import type { Editor } from '@tiptap/core'
import { useMemo, useState } from 'react'
import { tr, trWith } from '../../../i18n'
import { Btn, Icon, type IconName } from '../../../ui'
import { useFollow } from '../../actions'
import { copyStarts } from '../../mailings/model/engine'
import { placesOf } from '../../positions/objectPositions'
import type { Merge } from './merge'

/** The same nodes as long as no rule changes. */
const rulesIn = ({ state }: Editor) => placesOf(state.doc, 'mergeRule').map(({ node }) => node)

/**
 * The buttons and the number field both end in setMergeIndex. The index counts recipients from 0,
 * while the field shows and takes numbers from 1.
 */
export function RecordMover({ editor, actions, records }: Merge) {
  const { mergeIndex, setMergeIndex } = actions
  const isPreviewing = mergeIndex !== null
  const current = mergeIndex ?? 0
  const [typed, setTyped] = useState<string | null>(null)
  const rules = useFollow(editor, rulesIn)
  // With the preview off this is an empty list, so all four buttons are disabled.
  const starts = useMemo(
    () =>
      isPreviewing ? copyStarts({ type: 'doc', content: rules.map(rule => rule.toJSON()) }, records) : [],
    [isPreviewing, rules, records],
  )
  // Relies on the starts being in ascending order. With starts 0, 2, 5 and index 3, earlier is 0,
  // 2 and later is 5, so the previous button goes to 2 and the first one to 0.
  const earlier = starts.filter(start => start < current)
  const later = starts.filter(start => start > current)

  // Index 0 is a real target, so the test is against undefined and not for a falsy value.
  const move = (icon: IconName, label: string, to: number | undefined) => (
    <Btn
      icon={<Icon name={icon} size={16} />}
      label={label}
      disabled={to === undefined}
      onClick={() => setMergeIndex(to ?? current)}
    />
  )
  // Blur or Enter with nothing typed gives 0, which changes nothing. With 5 records, 12 becomes
  // index 4. Clearing the typed text makes the field follow the index again.
  const takeTyped = () => {
    const number = Number(typed)
    if (Number.isInteger(number) && number >= 1) setMergeIndex(Math.min(number, records.length) - 1)
    setTyped(null)
  }
  return (
    <div className="merge-mover">
      {move('first', 'أول مستلم', earlier[0])}
      {move('chevron-start', 'المستلم السابق', earlier.at(-1))}
      <input
        type="number"
        aria-label={tr('رقم المستلم')}
        min={1}
        max={records.length}
        disabled={!isPreviewing}
        value={typed ?? current + 1}
        onChange={({ target }) => setTyped(target.value)}
        onBlur={takeTyped}
        onKeyDown={({ key }) => key === 'Enter' && takeTyped()}
      />
      <span>{isPreviewing ? `/ ${records.length}` : trWith('{0} مستلم', records.length)}</span>
      {move('chevron-end', 'المستلم التالي', later[0])}
      {move('last', 'آخر مستلم', later.at(-1))}
    </div>
  )
}
