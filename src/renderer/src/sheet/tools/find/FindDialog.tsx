// The Find and Replace panel, which stays open beside the grid.

import { type KeyboardEvent, useEffect, useState } from 'react'
import { tr } from '../../../i18n'
import { chordsOf } from '../../../lib/chords'
import { CheckBox, type Choice, DialogTabs, Icon } from '../../../ui'
import { type Hosted, type HostedProps, useController } from '../../commands'
import { TextBox } from '../parts'
import { type Query, Search } from './search'
import './find.css'

type Mode = 'find' | 'replace'

export const FIND_DIALOG: Hosted<Mode> = { slot: 'find', View: FindDialog }

const TABS: readonly Choice<Mode>[] = [
  { value: 'find', label: 'بحث', en: 'Find' },
  { value: 'replace', label: 'استبدال' },
]

const OPTIONS = [
  ['matchCase', 'مطابقة حالة الأحرف'],
  ['whole', 'مطابقة محتوى الخلية بالكامل'],
  ['allSheets', 'في كل الأوراق'],
] as const

function FindDialog({ args, onClose }: HostedProps<Mode>) {
  const ctl = useController()
  const [search] = useState(() => new Search(ctl))
  const [query, setQuery] = useState<Query>({
    text: '',
    matchCase: false,
    whole: false,
    allSheets: false,
    inFormulas: args === 'replace',
  })
  const [replacement, setReplacement] = useState('')
  const [note, setNote] = useState('')
  const [running, setRunning] = useState(0)
  useEffect(() => search.follow(), [search])
  const isReplacing = query.inFormulas

  const change = (patch: Partial<Query>) => {
    search.stop()
    setQuery({ ...query, ...patch })
  }
  const run = async (action: Promise<string | null>) => {
    setRunning(count => count + 1)
    const answer = await action.finally(() => setRunning(count => count - 1))
    if (answer !== null) setNote(answer)
  }
  const findNext = () => run(search.findNext(query))
  const replace = () => run(search.replace(query, replacement))
  const onEnter = (action: () => void) => (event: KeyboardEvent) => {
    if (event.key === 'Enter' && !event.nativeEvent.isComposing) action()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const chord = chordsOf(event.nativeEvent).find(name => name === 'Ctrl+F' || name === 'Ctrl+H')
    if (chord) change({ inFormulas: chord === 'Ctrl+H' })
    else if (event.key === 'Escape') onClose()
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  const button = (label: string, onClick: () => void, className = 'btn') => (
    <button type="button" className={className} onClick={onClick}>
      {tr(label)}
    </button>
  )

  return (
    <div
      className="sheet-find"
      role="dialog"
      aria-label={tr('بحث واستبدال')}
      tabIndex={-1}
      onKeyDown={onKeyDown}
    >
      <header>
        <DialogTabs
          options={TABS}
          value={isReplacing ? 'replace' : 'find'}
          onChange={mode => change({ inFormulas: mode === 'replace' })}
        />
        <button type="button" className="icon-btn" aria-label={tr('إغلاق')} onClick={onClose}>
          <Icon name="close" size={16} />
        </button>
      </header>
      <TextBox
        label="البحث عن"
        autoFocus
        value={query.text}
        onKeyDown={onEnter(findNext)}
        onChange={text => {
          search.restart()
          setNote('')
          change({ text })
        }}
      />
      {isReplacing && (
        <TextBox
          label="الاستبدال بـ"
          value={replacement}
          onKeyDown={onEnter(replace)}
          onChange={setReplacement}
        />
      )}
      {OPTIONS.map(([name, label]) => (
        <CheckBox key={name} label={label} value={query[name]} onChange={on => change({ [name]: on })} />
      ))}
      <div className="modal-actions">
        {isReplacing && (
          <button
            type="button"
            className="btn"
            data-once
            onClick={() => run(search.replaceAll(query, replacement))}
          >
            {tr('استبدال الكل')}
          </button>
        )}
        {isReplacing && button('استبدال', replace)}
        {button('بحث عن التالي', findNext, 'btn primary')}
      </div>
      <p className={running ? 'hint running' : 'hint'} role="status" translate="no">
        {running ? tr('جارٍ البحث…') : note}
      </p>
    </div>
  )
}
