// A menu of plain choices. It closes nothing: `onPick` calls the close function of the popover that holds it.

import { tr, trAs } from '../../i18n'
import { classes } from './Btn'

export type ChoiceValue = string | number | null

export interface Choice<T extends ChoiceValue = ChoiceValue> {
  value: T // distinct within the list
  label: string
  en?: string
  sample?: string // classes that make the entry show its effect
  isSample?: boolean // the label is no words, and keeps its own direction: "a. b. c."
  own?: boolean // the label is the user's own words
  ar?: string // of an own label that is put together in the interface's language: what macros know it by
}

interface ChoiceMenuProps<T extends ChoiceValue> {
  options: readonly Choice<T>[]
  onPick: (value: T) => void
  current?: T // absent: no entry is marked
}

const wordsOf = ({ label, en, isSample }: Choice) => (isSample ? <bdi>{label}</bdi> : trAs(label, en))

export function ChoiceMenu<T extends ChoiceValue>({ options, onPick, current }: ChoiceMenuProps<T>) {
  return (
    <div className="menu">
      {options.map(option => (
        <button
          key={String(option.value)}
          type="button"
          aria-roledescription={tr('عنصر قائمة')}
          className={classes('menu-item', option.sample, option.value === current && 'checked')}
          aria-current={option.value === current || undefined}
          dir={option.own ? 'auto' : undefined}
          data-ar={option.own ? option.ar : option.label}
          data-en={option.en}
          onClick={() => onPick(option.value)}
        >
          {option.own ? option.label : wordsOf(option)}
        </button>
      ))}
    </div>
  )
}
