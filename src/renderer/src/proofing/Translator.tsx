// The body of a translator pane.

import { useState } from 'react'
import { tr } from '../i18n'
import { ChoiceBox, FieldRow } from '../ui'
import { guessDirection, TRANSLATE_ERRORS, TRANSLATE_LANGUAGES, translateText } from './translation'
import './proofing.css'

/**
 * The strings are the Arabic keys that tr receives on render. Whoever passes other words has to
 * give both, since the prop has the type of this object.
 */
const WORDS = {
  insert: 'إدراج',
  note: 'تعمل الترجمة عبر خدمة MyMemory المجانية على الإنترنت: يُرسل إليها النص المراد ترجمته فقط، عند ضغطك الزر. حدها نحو 5000 حرف في اليوم.',
}

/**
 * The text only fills the first state: a later change of this prop does not replace what was
 * typed.
 */
interface TranslatorProps {
  /** The text to begin with. */
  text: string
  /** Absent where nothing can be written. */
  onInsert?: (translation: string) => void
  /** Arabic: the insert button, and the note under it. */
  words?: typeof WORDS
}

export function Translator({ text, onInsert, words = WORDS }: TranslatorProps) {
  const [source, setSource] = useState(text)
  // Guessed once, from the opening text. One Arabic letter is enough: "Hello سلام" starts as ar to
  // en, "Hello" as en to ar. Editing the source later leaves the chosen languages as they are.
  const [{ from, to }, setDirection] = useState(() => guessDirection(text))
  const [result, setResult] = useState('')
  const [message, setMessage] = useState('')
  const [running, setRunning] = useState(false)

  // translateText hands back failures of the service as a value with an error, so running is reset
  // without a try. On an error the previous translation stays in the lower box.
  const translate = async () => {
    setMessage('')
    setRunning(true)
    const answer = await translateText(source, from, to)
    setRunning(false)
    // An error code without a text of its own gets the general service message.
    if ('error' in answer) setMessage(TRANSLATE_ERRORS[answer.error] ?? TRANSLATE_ERRORS.service)
    else setResult(answer.text)
  }
  const options = TRANSLATE_LANGUAGES
  return (
    <div className="pane-body translator">
      <div className="field-grid">
        <ChoiceBox
          label="من"
          en="From"
          options={options}
          value={from}
          onChange={from => setDirection({ from, to })}
        />
        <ChoiceBox label="إلى" options={options} value={to} onChange={to => setDirection({ from, to })} />
      </div>
      <FieldRow label="النص الأصلي">
        <textarea dir="auto" rows={4} value={source} onChange={({ target }) => setSource(target.value)} />
      </FieldRow>
      <div className="pane-buttons">
        <button
          type="button"
          className="btn primary"
          disabled={running || !source.trim() || from === to}
          onClick={translate}
        >
          {tr(running ? 'جارٍ الترجمة…' : 'ترجمة')}
        </button>
      </div>
      {message && (
        <p className="form-error" role="alert">
          {tr(message)}
        </p>
      )}
      <FieldRow label="الترجمة">
        <textarea dir="auto" rows={4} readOnly value={result} />
      </FieldRow>
      <div className="pane-buttons">
        <button
          type="button"
          className="btn"
          disabled={!result || !onInsert}
          onClick={() => onInsert?.(result)}
        >
          {tr(words.insert)}
        </button>
      </div>
      <p className="hint">{tr(words.note)}</p>
    </div>
  )
}
