// The spelling dialog: the words that are not in the dictionary one by one, from the current slide round the deck.

import { useEffect, useReducer, useState } from 'react'
import { bridge } from '../../../../../bridge'
import { tr } from '../../../i18n'
import { useSuggestions } from '../../../proofing'
import { arrowKeys, Frame, Modal, TextBox } from '../../../ui'
import type { Controller, DialogEntry } from '../../commands'
import { NOTES, type Place, placesOf, SpellCheck } from '../../review'

const TITLE = 'التدقيق الإملائي'
const NOTICES = {
  checking: 'جارٍ التدقيق…',
  failed: 'تعذّر التدقيق الإملائي. لم يتغير شيء في العرض التقديمي.',
  complete: 'اكتمل التدقيق الإملائي للعرض التقديمي كله.',
}
const CONTEXT = 110 // characters on each side of the word

const listKeys = arrowKeys('[role="option"]')

async function startCheck({ deck, slides, index }: Controller): Promise<SpellCheck | 'failed'> {
  const places = placesOf(slides, index)
  try {
    const rejected = await bridge?.spell.check([...new Set(places.map(({ word }) => word))])
    return rejected ? new SpellCheck(deck, places, new Set(rejected)) : 'failed'
  } catch (error) {
    console.error('[spelling]', error)
    return 'failed'
  }
}

function showPlace(controller: Controller, { slide, el }: Place): void {
  controller.reveal(slide, el === NOTES ? undefined : el)
  if (el !== NOTES) return
  if (!controller.hasCanvas) controller.cmd.setView('normal')
  controller.set({ notesOpen: true })
}

export const SPELLING_DIALOG: DialogEntry = {
  family: 'review',
  Dialog({ controller, onClose }) {
    const [check, setCheck] = useState<SpellCheck | 'checking' | 'failed'>('checking')
    const [, redraw] = useReducer(count => count + 1, 0)
    const place = typeof check === 'string' ? undefined : check.current
    useEffect(() => void startCheck(controller).then(setCheck), [controller])
    useEffect(() => place && showPlace(controller, place), [controller, place])

    if (typeof check === 'string' || !place) {
      return (
        <Modal title={TITLE} onClose={onClose}>
          <p role="status">{tr(NOTICES[typeof check === 'string' ? check : 'complete'])}</p>
        </Modal>
      )
    }
    const addWord = async () => {
      try {
        await bridge?.spell.add(place.word)
        check.ignoreAll(place)
      } catch (error) {
        console.error('[spelling]', error)
        controller.host.toast('تعذّرت إضافة الكلمة إلى القاموس')
      }
    }
    return <Misspelling check={check} place={place} onAdd={addWord} onMoved={redraw} onClose={onClose} />
  },
}

interface MisspellingProps {
  check: SpellCheck
  place: Place
  onAdd: () => Promise<void>
  /** The check may stand at another place now. */
  onMoved: () => void
  onClose: () => void
}

function Misspelling({ check, place, onAdd, onMoved, onClose }: MisspellingProps) {
  const { word, text, at } = place
  const suggestions = useSuggestions(word)
  const [chosen, setChosen] = useState<{ place: Place; field: string }>()
  const field = chosen?.place === place ? chosen.field : (suggestions?.[0] ?? '')
  const choose = (field: string) => setChosen({ place, field })
  const by = field.trim()
  const end = at + word.length

  const change = () => {
    if (by) check.change(place, by)
    onMoved()
  }
  const button = (label: string, run: () => unknown, disabled = false) => (
    <button
      type="button"
      className="btn"
      disabled={disabled}
      onClick={async () => {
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
      <p className="hint">{tr(place.el === NOTES ? 'ليست في القاموس (الملاحظات)' : 'ليست في القاموس')}</p>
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
        {button('تجاهل مرة واحدة', () => check.ignoreOnce(place))}
        {button('تجاهل الكل', () => check.ignoreAll(place))}
        {button('إضافة إلى القاموس', onAdd)}
        <button type="submit" className="btn primary" disabled={!by}>
          {tr('تغيير')}
        </button>
        {button('تغيير الكل', () => check.changeAll(place, by), !by)}
        {button('إغلاق', onClose)}
      </div>
    </Frame>
  )
}
