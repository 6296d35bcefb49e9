// A spelling dialog: the words that are not in the dictionary, one by one.

import { useEffect, useEffectEvent, useReducer, useState } from 'react'
import { bridge } from '../../../bridge'
import { tr } from '../i18n'
import type { Word } from '../lib/words'
import { arrowKeys, Frame, Modal, TextBox } from '../ui'
import { useSuggestions } from './useSuggestions'
import './proofing.css'

/**
 * `at` is the index of the word in `text`. The dialog cuts its context out of `text` by it, so the
 * two must belong together.
 */
export interface WordInText extends Word {
  text: string
}

/** One round through a document. */
export interface SpellingRound<Place> {
  /** The same object until it has been dealt with. */
  readonly current: Place | undefined
  /**
   * These methods return nothing. They change the round itself, and the dialog reads `current`
   * again after each call.
   */
  ignoreOnce(place: Place): void
  ignoreAll(place: Place): void
  change(place: Place, by: string): void
  changeAll(place: Place, by: string): void
}

/** Those of the words that no dictionary knows. */
export type Misspelt = (words: Iterable<string>) => Promise<ReadonlySet<string>>

interface SpellingProps<Place> {
  /** Called once. */
  start: (misspelt: Misspelt) => Promise<SpellingRound<Place>>
  /** Arabic sentences. */
  notices: { failed: string; complete: string }
  /** The line above the text, as shown. */
  heading: (place: Place) => string
  /**
   * Runs after the render that shows a new place, and not again while `current` stays the same
   * object.
   */
  onPlace: (place: Place) => void
  toast: (text: string) => void
  onClose: () => void
}

const TITLE = 'التدقيق الإملائي'
const CONTEXT = 110 // characters on each side of the word

const listKeys = arrowKeys('[role="option"]')

/**
 * Each distinct word is sent once. With no bridge the answer is undefined and this throws, so that
 * a missing check isn't taken for a text without mistakes. An empty answer is still an answer and
 * gives an empty set.
 */
const misspelt: Misspelt = async words => {
  const rejected = await bridge?.spell.check([...new Set(words)])
  if (!rejected) throw new Error('The host gave no answer')
  return new Set(rejected)
}

/**
 * Holds the round that `start` resolves to and shows either a notice or the current word. The
 * round changes in place, so after each action the child calls `onMoved`, and the redraw reads
 * `round.current` afresh.
 */
export function Spelling<Place extends WordInText>(props: SpellingProps<Place>) {
  const { start, notices, heading, onPlace, toast, onClose } = props
  const [round, setRound] = useState<SpellingRound<Place> | 'checking' | 'failed'>('checking')
  // The round stays the same object while its `current` moves on, so setting it again would not
  // render. Counting up does.
  const [, redraw] = useReducer(count => count + 1, 0)
  const place = typeof round === 'string' ? undefined : round.current
  // An effect event sees the latest `start` without being a dependency, so a parent that passes a
  // new function on each render does not begin the check again.
  const begin = useEffectEvent(() =>
    start(misspelt).then(setRound, error => {
      console.error('[spelling]', error)
      setRound('failed')
    }),
  )
  const show = useEffectEvent(onPlace)
  useEffect(() => void begin(), [])
  // Depends on the identity of the place: a redraw that stays at the same word does not call
  // `onPlace` again.
  useEffect(() => {
    if (place) show(place)
  }, [place])

  // Covers three cases: still checking, failed, and a round whose `current` is undefined. The last
  // means that no word is left, and shows the 'complete' notice.
  if (typeof round === 'string' || !place) {
    const words = { checking: 'جارٍ التدقيق…', ...notices }
    return (
      <Modal title={TITLE} onClose={onClose}>
        <p role="status">{tr(words[typeof round === 'string' ? round : 'complete'])}</p>
      </Modal>
    )
  }
  // The word is ignored for the rest of the round only once the dictionary has taken it. If that
  // fails, the place stays current and the user is told by a toast.
  const addWord = async () => {
    try {
      await bridge?.spell.add(place.word)
      round.ignoreAll(place)
    } catch (error) {
      console.error('[spelling]', error)
      toast('تعذّرت إضافة الكلمة إلى القاموس')
    }
  }
  return (
    <Misspelling
      round={round}
      place={place}
      heading={heading(place)}
      onAdd={addWord}
      onMoved={redraw}
      onClose={onClose}
    />
  )
}

interface MisspellingProps<Place> {
  round: SpellingRound<Place>
  place: Place
  heading: string
  /**
   * Resolves also when adding failed, since the error is caught inside, so the redraw after it
   * still happens.
   */
  onAdd: () => Promise<void>
  /** The round may stand at another place now. */
  onMoved: () => void
  onClose: () => void
}

function Misspelling<Place extends WordInText>(props: MisspellingProps<Place>) {
  const { round, place, heading, onAdd, onMoved, onClose } = props
  const { word, text, at } = place
  const suggestions = useSuggestions(word)
  // The typed or picked text is kept together with its place. Once the round moves on, the place
  // no longer matches and the field falls back to the first suggestion, or to an empty text,
  // without an effect to reset it.
  const [chosen, setChosen] = useState<{ place: Place; field: string }>()
  const field = chosen?.place === place ? chosen.field : (suggestions?.[0] ?? '')
  const choose = (field: string) => setChosen({ place, field })
  // Spaces around the replacement are dropped. If nothing is left, both change buttons are
  // disabled.
  const by = field.trim()
  // For a word of 5 characters at 200, the context is 90 to 200 and 205 to 315. At 40 the start
  // would be -70, which `slice` counts from the end of the text, hence the `Math.max` below.
  const end = at + word.length

  const change = () => {
    // The form's submit handler checks for an empty replacement itself, as well as the button
    // being disabled.
    if (by) round.change(place, by)
    onMoved()
  }
  // Builds the buttons that don't submit the form. `run` may be plain or async.
  const button = (label: string, run: () => unknown, disabled = false) => (
    <button
      type="button"
      className="btn"
      disabled={disabled}
      onClick={async () => {
        // Waits for the action before the redraw. Adding to the dictionary moves the round only
        // after the host has answered, and an earlier redraw would still show the old word.
        await run()
        onMoved()
      }}
    >
      {tr(label)}
    </button>
  )
  return (
    <Frame label={tr(TITLE)} className="spelling-dialog" onSubmit={change} onClose={onClose}>
      <h2>{tr(TITLE)}</h2>
      <p className="hint">{heading}</p>
      <p className="spelling-context" dir="auto">
        {text.slice(Math.max(0, at - CONTEXT), at)}
        <mark>{word}</mark>
        {text.slice(end, end + CONTEXT)}
      </p>
      <TextBox label="تغيير إلى" autoFocus value={field} onChange={choose} />
      <p className="hint">{tr('اقتراحات')}</p>
      <div className="spelling-suggestions" role="listbox" aria-label={tr('اقتراحات')} onKeyDown={listKeys}>
        {suggestions?.length === 0 && <p className="pane-row hint">{tr('(لا توجد اقتراحات)')}</p>}
        {suggestions?.map(suggestion => (
          <button
            key={suggestion}
            type="button"
            role="option"
            className="pane-row"
            aria-selected={suggestion === field}
            aria-current={suggestion === field}
            onClick={() => choose(suggestion)}
          >
            <bdi dir="auto">{suggestion}</bdi>
          </button>
        ))}
      </div>
      <div className="modal-actions">
        {button('تجاهل مرة واحدة', () => round.ignoreOnce(place))}
        {button('تجاهل الكل', () => round.ignoreAll(place))}
        {button('إضافة إلى القاموس', onAdd)}
        <button type="submit" className="btn primary" disabled={!by}>
          {tr('تغيير')}
        </button>
        {button('تغيير الكل', () => round.changeAll(place, by), !by)}
        {button('إغلاق', onClose)}
      </div>
    </Frame>
  )
}
