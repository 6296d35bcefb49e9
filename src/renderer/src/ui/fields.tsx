// The fields of dialogs that hold numbers, flags and choices as values, not as text.

import { type ComponentProps, type KeyboardEvent, type ReactNode, useId, useRef, useState } from 'react'
import { tr, trAs } from '../i18n'
import { tabKeys } from './focus'
import { Icon } from './icons/Icon'
import type { Choice } from './ribbon/ChoiceMenu'

interface FieldProps<Value> {
  label: string
  en?: string
  value: Value
  onChange: (value: Value) => void
}

/**
 * The values of a dialog, and what a field takes to show and change one of them. Several may change at once: those that
 * name cells follow them.
 */
export function useFields<Values extends object>(first: Values) {
  const [values, setValues] = useState(first)
  const field = <Name extends keyof Values>(name: Name) => ({
    value: values[name],
    onChange: (value: Values[Name]) => setValues(now => ({ ...now, [name]: value })),
  })
  return { values, field, setValues }
}

/** A caption over its control. */
export function FieldRow({ label, en, children }: { label: string; en?: string; children: ReactNode }) {
  return (
    <label className="field">
      <span>{trAs(label, en)}</span>
      {children}
    </label>
  )
}

/** For the user's own words. `placeholder` is shown as it is. */
export function TextBox(props: FieldProps<string> & { placeholder?: string; autoFocus?: boolean }) {
  const { label, en, onChange, placeholder = ' ', ...input } = props
  return (
    <FieldRow label={label} en={en}>
      <input
        dir="auto"
        translate="no"
        placeholder={placeholder}
        {...input}
        onChange={({ target }) => onChange(target.value)}
      />
    </FieldRow>
  )
}

interface EntryCellProps extends Omit<ComponentProps<'input'>, 'onChange' | 'onFocus' | 'onKeyDown'> {
  value: string
  onChange: (value: string) => void
}

/** In the table of a dialog. Escape takes back what was typed in it, and is the dialog's only where nothing was. */
export function EntryCell({ value, onChange, ...input }: EntryCellProps) {
  const before = useRef(value)
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.nativeEvent.isComposing || value === before.current) return
    event.preventDefault()
    onChange(before.current)
  }
  return (
    <input
      {...input}
      value={value}
      onFocus={() => {
        before.current = value
      }}
      onChange={({ target }) => onChange(target.value)}
      onKeyDown={onKeyDown}
    />
  )
}

/** Its text finds its own direction; the box and its placeholder keep that of the interface. */
export function SearchBox(
  props: Omit<FieldProps<string>, 'en'> & { placeholder?: string; autoFocus?: boolean },
) {
  const { label, placeholder = label, onChange, ...input } = props
  return (
    <div className="search-box">
      <Icon name="search" size={16} />
      <input
        {...input}
        style={{ unicodeBidi: 'plaintext' }}
        aria-label={tr(label)}
        placeholder={tr(placeholder)}
        onChange={({ target }) => onChange(target.value)}
      />
    </div>
  )
}

interface NumberProps extends FieldProps<number> {
  /** These three bound the steppers, not what is typed. */
  min?: number
  max?: number
  step?: number
}

/** Without a caption: the label is its accessible name. An empty box is 0, and stays empty while one types. */
export function NumberInput({ label, en, value, onChange, ...range }: NumberProps) {
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <input
      type="number"
      aria-label={trAs(label, en)}
      {...range}
      value={typed === '' || (typed !== null && Number(typed) === value) ? typed : value}
      onChange={({ target }) => {
        setTyped(target.value)
        onChange(Number(target.value))
      }}
      onBlur={() => setTyped(null)}
    />
  )
}

export function NumberBox(props: NumberProps) {
  return (
    <FieldRow label={props.label} en={props.en}>
      <NumberInput {...props} />
    </FieldRow>
  )
}

interface ChoiceProps<Value extends string | number> extends FieldProps<Value> {
  options: readonly Choice<Value>[]
  disabled?: boolean
  /** Makes it an open list that shows so many. */
  rows?: number
  /** It shows the value of one of several things: the same can be picked for all of them. */
  isOfFirst?: boolean
}

const nameOf = ({ label, en, own }: Choice) => (own ? label : trAs(label, en))

/** Without a caption. A value that is not among the options is offered before them. */
export function ChoiceInput<Value extends string | number>(props: ChoiceProps<Value>) {
  const { label, en, value, options, disabled, rows, isOfFirst, onChange } = props
  const isTold = useRef(false)
  const isKnown = options.some(option => option.value === value)
  const all = isKnown ? options : [{ value, label: String(value), own: true }, ...options]
  const begin = () => {
    isTold.current = false
  }
  return (
    <select
      aria-label={trAs(label, en)}
      data-ar={label}
      data-en={en}
      value={value}
      disabled={disabled}
      size={rows}
      onPointerDown={begin}
      onKeyDown={begin}
      onChange={({ target }) => {
        isTold.current = true
        onChange(all.find(option => String(option.value) === target.value)!.value)
      }}
      // Each pick ends with a click without a pointer, and only one of another value is a change before that.
      onClick={({ detail }) => isOfFirst && detail === 0 && !isTold.current && onChange(value)}
    >
      {all.map(option => (
        <option key={option.value} value={option.value} translate="no">
          {nameOf(option)}
        </option>
      ))}
    </select>
  )
}

export function ChoiceBox<Value extends string | number>(props: ChoiceProps<Value>) {
  return (
    <FieldRow label={props.label} en={props.en}>
      <ChoiceInput {...props} />
    </FieldRow>
  )
}

export function RadioGroup<Value extends string>({ label, value, options, onChange }: ChoiceProps<Value>) {
  const name = useId()
  return (
    <div className="radio-group" role="radiogroup" aria-label={tr(label)}>
      {options.map(option => (
        <label key={option.value} className="check">
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            onChange={() => onChange(option.value)}
          />
          {nameOf(option)}
        </label>
      ))}
    </div>
  )
}

/** The values of a choice between yes and no alone: it is shown as a box to tick. */
export function yesAndNo(options: readonly { value: string; label: string }[]) {
  const [yes, no] = ['نعم', 'لا'].map(word => options.find(({ label }) => label === word)?.value)
  return options.length === 2 && yes !== undefined && no !== undefined ? { yes, no } : null
}

export function CheckBox({
  label,
  en,
  value,
  disabled,
  autoFocus,
  onChange,
}: FieldProps<boolean> & { disabled?: boolean; autoFocus?: boolean }) {
  return (
    <label className="check">
      <input
        type="checkbox"
        data-ar={label}
        checked={value}
        disabled={disabled}
        autoFocus={autoFocus}
        onChange={({ target }) => onChange(target.checked)}
      />
      {trAs(label, en)}
    </label>
  )
}

/** `onChange` hears of every colour that the chooser passes through. */
export function ColorInput({ label, en, value, onChange }: FieldProps<string>) {
  return (
    <label className="check color-input">
      <input
        type="color"
        aria-label={trAs(label, en)}
        data-ar={label}
        value={value.toLowerCase()}
        onChange={({ target }) => onChange(target.value)}
      />
      <span>{trAs(label, en)}</span>
    </label>
  )
}

interface TabsProps<Value extends string> extends Omit<ChoiceProps<Value>, 'label'> {
  options: readonly (Choice<Value> & { disabled?: boolean })[]
}

export function DialogTabs<Value extends string>(props: TabsProps<Value>) {
  return (
    <div className="tabs dialog-tabs" role="tablist" onKeyDown={tabKeys}>
      {props.options.map(option => (
        <button
          key={option.value}
          type="button"
          role="tab"
          aria-selected={option.value === props.value}
          tabIndex={option.value === props.value ? 0 : -1}
          disabled={option.disabled}
          onClick={() => props.onChange(option.value)}
        >
          {nameOf(option)}
        </button>
      ))}
    </div>
  )
}
