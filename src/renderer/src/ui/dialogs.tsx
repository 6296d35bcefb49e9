// The dialog service: a form of a few fields, a question or a notice. One at a time; the others wait for their turn.

import { createContext, type ReactNode, use, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { tr, trAs } from '../i18n'
import { Frame } from './Frame'
import { CheckBox, yesAndNo } from './fields'
import { PickButton } from './PickButton'

/** Calls when what a box names has gone elsewhere, with what its text says then. Answers how to stop that. */
export type FieldWatch = (change: (follow: (text: string) => string) => void) => () => void

export interface FieldPick {
  /** Null for nothing. */
  choose: () => Promise<string | null>
  watch: FieldWatch
}

export interface DialogField {
  name: string // the key in the answer
  label: string
  /** English, where the Arabic word has another meaning in the interface table. */
  en?: string
  own?: boolean // the label is the user's own words
  value?: string
  /** In "lines" Enter begins another line, and Ctrl+Enter accepts. */
  type?: 'text' | 'lines' | 'password' | 'number' | 'color'
  placeholder?: string
  /** Writing begins here, and not in the first field. */
  focus?: boolean
  dir?: 'ltr' // for formulas, whatever the script of their first letter
  /** A button beside the box lets the user select in the document what the box is to say. */
  pick?: FieldPick
  /** For a box that may name something without such a button. */
  watch?: FieldWatch
  /** Values of other fields that writing here chooses, for a box that counts only with them. */
  chooses?: Readonly<Record<string, string>>
  /** A choice list in place of a text box. With `own`, the label is the user's own words. */
  options?: readonly { value: string; label: string; en?: string; own?: boolean }[]
}

/** What a form answers when its user changes nothing. */
export const untouched = (fields: readonly DialogField[]): Record<string, string> =>
  Object.fromEntries(fields.map(({ name, value = '' }) => [name, value]))

/** For a dialog whose answer comes too late: there is nothing left that it could be written to. */
export const IS_GONE = 'حُذف على جهاز آخر ما كنت تغيّره، فلم يتغير شيء'
/** For one whose answer can bring it back. */
export const WAS_DELETED = 'حُذف على جهاز آخر ما كنت تغيّره.'

export interface Dialogs {
  /** Answers every field's text by name, or null when cancelled. */
  form: (
    title: string,
    fields: readonly DialogField[],
    submit?: string,
  ) => Promise<Record<string, string> | null>
  confirm: (title: string, message: string, options?: ConfirmOptions) => Promise<boolean>
  info: (title: string, message: string) => Promise<void>
  /** Answers one of the choices, or null when cancelled. The first is the default. */
  choose: <Value extends string>(
    title: string,
    message: string,
    choices: readonly Choice<Value>[],
    refuse?: string,
  ) => Promise<Value | null>
  /** The same, where there is no way round a choice. */
  decide: <Value extends string>(
    title: string,
    message: string,
    choices: readonly Choice<Value>[],
  ) => Promise<Value>
}

interface ConfirmOptions {
  submit?: string
  refuse?: string
  danger?: boolean
  /** The address of a picture of what the question is about. */
  picture?: string
}

export interface Choice<Value extends string> {
  value: Value
  label: string
}

type Question =
  | { kind: 'form'; title: string; submit: string; fields: readonly DialogField[] }
  | ({ kind: 'confirm'; title: string; submit: string; message: string } & ConfirmOptions)
  | { kind: 'info'; title: string; message: string }
  | {
      kind: 'choice'
      title: string
      message: string
      choices: readonly Choice<string>[]
      refuse?: string | null
    }

/** The answer: a form's values, the choice, or whether the person accepted. */
type Answer = Record<string, string> | string | boolean

interface DialogRequest {
  id: number
  question: Question
  settle: (answer: Answer) => void
}

const DialogsContext = createContext<Dialogs | null>(null)

export function useDialogs(): Dialogs {
  const dialogs = use(DialogsContext)
  if (!dialogs) throw new Error('useDialogs needs a DialogProvider around it')
  return dialogs
}

/** For Escape in a dialog that holds much work: a question comes first where that would be lost. */
export function useAskedClose(isChanged: () => boolean, onClose: () => void): () => Promise<void> {
  const { confirm } = useDialogs()
  return async () => {
    const title = 'إغلاق بدون حفظ'
    if (!isChanged() || (await confirm(title, 'سيضيع ما غيّرته هنا.', { submit: title }))) onClose()
  }
}

let lastId = 0

export function DialogProvider({ children }: { children: ReactNode }) {
  const [waiting, setWaiting] = useState<readonly DialogRequest[]>([])

  const dialogs = useMemo<Dialogs>(() => {
    const ask = (question: Question) =>
      new Promise<Answer>(settle => {
        const request = { id: ++lastId, question, settle }
        setWaiting(requests => [...requests, request])
      })
    return {
      form: async (title, fields, submit = 'موافق') => {
        const answer = await ask({ kind: 'form', title, fields, submit })
        return typeof answer === 'object' ? answer : null
      },
      confirm: async (title, message, { submit = 'موافق', ...options } = {}) =>
        (await ask({ ...options, kind: 'confirm', title, message, submit })) === true,
      info: async (title, message) => {
        await ask({ kind: 'info', title, message })
      },
      choose: async <Value extends string>(
        title: string,
        message: string,
        choices: readonly Choice<Value>[],
        refuse?: string,
      ) => {
        const answer = await ask({ kind: 'choice', title, message, choices, refuse })
        return choices.find(({ value }) => value === answer)?.value ?? null
      },
      decide: async <Value extends string>(
        title: string,
        message: string,
        choices: readonly Choice<Value>[],
      ) => (await ask({ kind: 'choice', title, message, choices, refuse: null })) as Value,
    }
  }, [])

  const close = useCallback((request: DialogRequest, answer: Answer) => {
    setWaiting(requests => requests.filter(other => other !== request))
    request.settle(answer)
  }, [])

  const shown = waiting[0]
  return (
    <DialogsContext value={dialogs}>
      {children}
      {shown && (
        <DialogView key={shown.id} question={shown.question} onAnswer={answer => close(shown, answer)} />
      )}
    </DialogsContext>
  )
}

interface DialogViewProps {
  question: Question
  onAnswer: (answer: Answer) => void
}

function DialogView({ question, onAnswer }: DialogViewProps) {
  const [values, setValues] = useState<Record<string, string>>(() =>
    question.kind === 'form' ? untouched(question.fields) : {},
  )
  const choices = question.kind === 'choice' ? question.choices : []
  const accept = () => onAnswer(question.kind === 'form' ? values : (choices[0]?.value ?? true))
  const cancel = () => onAnswer(false)
  const mustChoose = question.kind === 'choice' && question.refuse === null
  const danger = question.kind === 'confirm' && question.danger
  const focused =
    question.kind === 'form'
      ? Math.max(
          0,
          question.fields.findIndex(({ focus }) => focus),
        )
      : 0
  const title = tr(question.title)

  return (
    <Frame label={title} onClose={mustChoose ? undefined : cancel} onSubmit={accept} above>
      <h2>{title}</h2>
      {question.kind === 'form' ? (
        question.fields.map((field, index) => (
          <FieldView
            key={field.name}
            field={field}
            first={index === focused}
            value={values[field.name]}
            onChange={value => setValues(before => ({ ...before, ...field.chooses, [field.name]: value }))}
          />
        ))
      ) : (
        <p className="modal-message" translate="no">
          {tr(question.message)}
        </p>
      )}
      {question.kind === 'confirm' && question.picture && (
        <img className="modal-picture" src={question.picture} alt="" />
      )}
      <div className="modal-actions">
        <button
          type="submit"
          className={danger ? 'btn danger' : 'btn primary'}
          autoFocus={question.kind !== 'form'}
        >
          {tr(
            question.kind === 'info'
              ? 'حسنًا'
              : question.kind === 'choice'
                ? choices[0].label
                : question.submit,
          )}
        </button>
        {choices.slice(1).map(({ value, label }) => (
          <button key={value} type="button" className="btn" onClick={() => onAnswer(value)}>
            {tr(label)}
          </button>
        ))}
        {question.kind !== 'info' && !mustChoose && (
          <button type="button" className="btn" onClick={cancel}>
            {tr((question.kind !== 'form' && question.refuse) || 'إلغاء')}
          </button>
        )}
      </div>
    </Frame>
  )
}

/** For a box whose first words are to be typed over. */
export const selectOnce = (field: HTMLInputElement | null) => field?.select()

interface FieldViewProps {
  field: DialogField
  first: boolean
  value: string
  onChange: (value: string) => void
}

function FieldView(props: FieldViewProps) {
  const { field, onChange } = props
  const { pick, watch = pick?.watch } = field
  const latest = useRef(props)
  latest.current = props
  useEffect(() => {
    return watch?.(follow => {
      const value = follow(latest.current.value)
      latest.current = { ...latest.current, value } // the next call may come before it is drawn
      latest.current.onChange(value)
    })
  }, [watch])
  if (!pick) return <FieldBox {...props} />
  return (
    <div className="field-pick">
      <FieldBox {...props} />
      <PickButton onClick={() => void pick.choose().then(text => text !== null && onChange(text))} />
    </div>
  )
}

function FieldBox({ field, first, value, onChange }: FieldViewProps) {
  const answers = field.options && yesAndNo(field.options)
  if (answers)
    return (
      <CheckBox
        label={field.label}
        en={field.en}
        value={value === answers.yes}
        autoFocus={first}
        onChange={isTicked => onChange(isTicked ? answers.yes : answers.no)}
      />
    )
  return (
    <label className="field">
      <span translate={field.own ? 'no' : undefined}>
        {field.own ? field.label : trAs(field.label, field.en)}
      </span>
      {field.options ? (
        <select autoFocus={first} value={value} onChange={event => onChange(event.target.value)}>
          {field.options.map(option => (
            <option
              key={option.value}
              value={option.value}
              dir={option.own ? 'auto' : undefined}
              translate={option.own ? 'no' : undefined}
            >
              {option.own ? option.label : trAs(option.label, option.en)}
            </option>
          ))}
        </select>
      ) : field.type === 'lines' ? (
        <textarea
          autoFocus={first}
          dir="auto"
          rows={4}
          value={value}
          onChange={event => onChange(event.target.value)}
          onKeyDown={event => {
            if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
            event.preventDefault()
            event.currentTarget.form?.requestSubmit()
          }}
        />
      ) : (
        <input
          ref={first ? selectOnce : undefined}
          autoFocus={first}
          dir={field.dir ?? (field.type === 'number' ? undefined : 'auto')}
          type={field.type ?? 'text'}
          step={field.type === 'number' ? 'any' : undefined}
          value={value}
          placeholder={field.placeholder ? tr(field.placeholder) : ' '}
          onChange={event => onChange(event.target.value)}
        />
      )}
    </label>
  )
}

export const YES_NO = [
  { value: 'yes', label: 'نعم' },
  { value: 'no', label: 'لا' },
]
