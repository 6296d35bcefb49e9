// The clipboard pane: records what is copied while it is open, and pastes it again.

import { useEffect, useSyncExternalStore } from 'react'
import { tr, trWith } from '../../../i18n'
import { IconButton, PaneHead, stop } from '../../../ui'
import type { PaneProps } from '../../actions'
import { useEditable } from '../../actions/useEditable'
import { firstUnits } from '../../references/model/texts'
import { observeClips, pasteClips, readClips, recordSelection, setClips, wordsOf } from './clips'

const SHOWN_LETTERS = 120
const NAME_LETTERS = 20

export function ClipboardPane({ editor, onClose }: PaneProps) {
  const clips = useSyncExternalStore(observeClips, readClips)
  const locked = !useEditable(editor)

  useEffect(() => {
    const { dom } = editor.view
    // A copy in the box of a form's field is not the document's.
    const record = ({ target }: Event) => target instanceof HTMLInputElement || recordSelection(editor)
    // On the way down: a cut has not taken anything away yet.
    dom.addEventListener('copy', record, true)
    dom.addEventListener('cut', record, true)
    return () => {
      dom.removeEventListener('copy', record, true)
      dom.removeEventListener('cut', record, true)
    }
  }, [editor])

  return (
    <aside className="side-pane" aria-label={tr('الحافظة')}>
      <PaneHead title="الحافظة" icon="clipboard" closeLabel="إغلاق جزء الحافظة" onClose={onClose} />
      <div className="pane-body">
        <div className="pane-buttons">
          <button
            type="button"
            className="btn"
            disabled={locked || !clips.length}
            onMouseDown={stop}
            onClick={() => pasteClips(editor, clips.toReversed())}
          >
            {tr('لصق الكل')}
          </button>
          <button type="button" className="btn" disabled={!clips.length} onClick={() => setClips([])}>
            {tr('مسح الكل')}
          </button>
        </div>
        {!clips.length && <p className="hint">{tr('انسخ أو قص شيئًا من المستند ليظهر هنا.')}</p>}
        {clips.map(clip => {
          const words = wordsOf(clip) || tr('صورة')
          return (
            <div key={clip.id} className="pane-line ruled" translate="no">
              <button
                type="button"
                className="pane-row"
                dir="auto"
                title={tr('لصق')}
                disabled={locked}
                onMouseDown={stop}
                onClick={() => pasteClips(editor, [clip])}
              >
                {firstUnits(words, SHOWN_LETTERS)}
              </button>
              <IconButton
                icon="trash"
                name={trWith('حذف {0}', firstUnits(words, NAME_LETTERS))}
                title={tr('حذف')}
                onClick={() => setClips(clips.filter(other => other !== clip))}
              />
            </div>
          )
        })}
      </div>
    </aside>
  )
}
