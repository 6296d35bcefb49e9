// The bar that steers reading aloud, and the ribbon's button that shows it.

import { useEffect, useRef, useState } from 'react'
import { tr, trAs } from '../../../i18n'
import { Btn, ChoiceBox, FieldRow, Icon, IconButton } from '../../../ui'
import type { EditorContext } from '../../actions'
import { Reader, type ReaderState } from './reader'
import { pageSpeech } from './speech'
import './readAloud.css'

/**
 * Shows a toggle for reading aloud and the bar that steers it. The bar creates a Reader when it
 * mounts, and draws whatever state that Reader reports; its buttons call the Reader back, which
 * then reports again. Only whether the settings are open is the bar's own state, while the
 * readingAloud flag is shared through the actions.
 */
export function ReadAloudButton({
  actions: { readingAloud, setReadingAloud },
}: Pick<EditorContext, 'actions'>) {
  return (
    <Btn
      large
      icon={<Icon name="read-aloud" />}
      label="قراءة بصوت عالٍ"
      isOpen={readingAloud}
      onClick={() => setReadingAloud(!readingAloud)}
    />
  )
}

export function ReadAloudBar({ editor, actions }: EditorContext) {
  // A ref, since the handlers need the Reader but replacing it needs no drawing: it reports its
  // state by itself.
  const reader = useRef<Reader>(null)
  const [state, setState] = useState<ReaderState>()
  const [showsSettings, setShowsSettings] = useState(false)
  // The Reader calls setState once while it is being constructed, which gives the bar its first
  // state. Another editor, or unmounting, closes the old Reader and with it the speech, the timer
  // and the listeners.
  useEffect(() => {
    const opened = new Reader(editor, pageSpeech, setState)
    reader.current = opened
    return () => opened.close()
  }, [editor])
  // Nothing is drawn until the effect has run. Hooks must stay above this return, or their order
  // would change between renders.
  if (!state) return null

  const { playing, message, speed, voice, voices } = state
  const toggle = playing ? tr('إيقاف مؤقت') : trAs('تشغيل', 'Play')
  // A name is the option's value, so voices that share one become a single choice; the reader then
  // takes the one that fits the paragraph.
  const names = [...new Set(voices.map(({ name }) => name))]
  // The empty value leaves the choice to the language. Only the label is shortened: 'Microsoft
  // Hoda' is shown as 'Hoda', but the full name stays the value, because the reader compares it
  // with the voices' names.
  const choices = [
    { value: '', label: 'تلقائي حسب اللغة' },
    ...names.map(name => ({ value: name, label: name.replace(/^Microsoft /, ''), own: true })),
  ]
  return (
    <div className="read-aloud">
      <div role="toolbar" aria-label={tr('قراءة بصوت عالٍ')}>
        <IconButton
          icon="chevron-start"
          name={tr('الفقرة السابقة')}
          title={tr('السابق')}
          onClick={() => reader.current?.skip(-1)}
        />
        <IconButton
          icon={playing ? 'pause' : 'play'}
          name={toggle}
          title={toggle}
          onClick={() => reader.current?.toggle()}
        />
        <IconButton
          icon="chevron-end"
          name={tr('الفقرة التالية')}
          title={tr('التالي')}
          onClick={() => reader.current?.skip(1)}
        />
        <IconButton
          icon="settings"
          name={tr('إعدادات القراءة')}
          title={tr('الإعدادات')}
          aria-expanded={showsSettings}
          onClick={() => setShowsSettings(!showsSettings)}
        />
        <IconButton
          icon="stop"
          name={tr('إيقاف القراءة')}
          title={trAs('إيقاف', 'Stop')}
          onClick={() => actions.setReadingAloud(false)}
        />
      </div>
      {showsSettings && (
        <section>
          <FieldRow label="السرعة">
            <input
              type="range"
              aria-label={tr('سرعة القراءة')}
              min={0.5}
              max={2}
              step={0.1}
              value={speed}
              onChange={({ target }) => reader.current?.set({ speed: Number(target.value) })}
            />
          </FieldRow>
          <ChoiceBox
            label="الصوت"
            options={choices}
            value={voice}
            onChange={voice => reader.current?.set({ voice })}
          />
        </section>
      )}
      {message && <p role="status">{tr(message)}</p>}
    </div>
  )
}
