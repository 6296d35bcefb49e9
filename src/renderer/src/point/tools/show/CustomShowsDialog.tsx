// Custom Shows: named lists of a deck's slides. Every change of the list holds at once.

import { useState } from 'react'
import { tr, trAs, trWith } from '../../../i18n'
import { IS_GONE, Modal, TextBox } from '../../../ui'
import { IconButton } from '../../../ui/IconButton'
import type { DialogEntry } from '../../commands'
import { type CustomShow, newId, type SlideData } from '../../model'
import { slideLabel, toggled } from '../insert/fields'
import { showResult } from './showResult'
import './showTools.css'

/**
 * Runs a dialog with two faces: the list of custom shows, and the `Definition` form, which takes
 * its place while `defined` holds a show. New and Edit fill `defined`; the form works on its own
 * copy of the name and the slides, and `save` brings the result into the deck's list and returns
 * to it. Remove and copy write to the deck directly, without the form.
 */
interface DefinitionProps {
  custom: CustomShow
  slides: readonly SlideData[]
  onDone: (custom: CustomShow) => void
  onClose: () => void
}

/**
 * Nothing leaves the form until it is submitted, and that needs a name that is not blank and at
 * least one slide.
 */
function Definition({ custom, slides, onDone, onClose }: DefinitionProps) {
  const [name, setName] = useState(custom.name)
  const [wanted, setPicked] = useState(custom.slides)
  // Serves twice: it gives each slide its label, numbered from 1, and it tells which ids still
  // belong to a slide.
  const labels = new Map(slides.map((slide, i) => [slide.id, slideLabel(slide, i + 1)]))
  // Ids of slides that the deck no longer has are passed over. If a, x, b were wanted and x is
  // gone, the form shows a and b, and submits just those.
  const picked = wanted.filter(id => labels.has(id))
  // Both values are read from the old list, so neither is lost: in a, b, c, swapping 2 and 1 gives
  // a, c, b. `with` throws for an index out of range, which the disabled buttons at both ends
  // prevent.
  const swap = (a: number, b: number) => setPicked(picked.with(a, picked[b]).with(b, picked[a]))
  return (
    <Modal
      wide
      title="تعريف عرض مخصص"
      submit="موافق"
      disabled={!name.trim() || !picked.length}
      onSubmit={() => onDone({ ...custom, name: name.trim(), slides: picked })}
      onClose={onClose}
    >
      <TextBox autoFocus label="اسم العرض" en="Show name" value={name} onChange={setName} />
      <div className="show-setup">
        <fieldset>
          <legend>{tr('الشرائح في العرض التقديمي')}</legend>
          <div className="custom-list">
            {slides.map(({ id }) => (
              <label key={id} className="check">
                <input
                  type="checkbox"
                  checked={picked.includes(id)}
                  onChange={() => setPicked(toggled(picked, id))}
                />
                <span translate="no">{labels.get(id)}</span>
              </label>
            ))}
          </div>
        </fieldset>
        <fieldset>
          <legend>{tr('الشرائح في العرض المخصص')}</legend>
          <div className="custom-list">
            {picked.map((id, i) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a file can list a slide twice
              <div key={i} className="show-row">
                <span translate="no">{labels.get(id)}</span>
                <IconButton icon="up" name={tr('لأعلى')} disabled={i === 0} onClick={() => swap(i, i - 1)} />
                <IconButton
                  icon="down"
                  name={tr('لأسفل')}
                  disabled={i === picked.length - 1}
                  onClick={() => swap(i, i + 1)}
                />
              </div>
            ))}
          </div>
        </fieldset>
      </div>
    </Modal>
  )
}

export const CUSTOM_SHOWS_DIALOG: DialogEntry = {
  family: 'show',
  Dialog: function CustomShowsDialog({ controller: { deck, slides, host }, cmd, onClose }) {
    const customs = deck.customShows
    // Starts on the first show; with an empty list nothing is selected.
    const [selectedId, select] = useState<string | undefined>(customs[0]?.id)
    const [defined, define] = useState<CustomShow | null>(null)
    // The id can outlive its show, as after a removal. Nothing is found then, and the action
    // buttons are disabled.
    const selected = customs.find(({ id }) => id === selectedId)

    // This early return must stay below the hooks, which React needs in the same order at each
    // render.
    if (defined) {
      const save = (custom: CustomShow) => {
        // Looked up by id when saving, as the list may have changed while the form was open. -1
        // means that the show is new or has been removed since.
        const at = customs.findIndex(({ id }) => id === custom.id)
        // Comes before the check, so the form closes even when the show is gone and only a message
        // is left.
        define(null)
        // A new one has no slides yet.
        if (at < 0 && defined.slides.length) return host.toast(IS_GONE)
        // A new show is taken as typed. For one still in the list, `showResult` gets it as it was
        // on opening, as the form made it and as it is now.
        const made = at < 0 ? custom : showResult(defined, custom, customs[at])
        // A new show goes to the end; an edited one keeps its place.
        deck.setCustomShows(at < 0 ? [...customs, made] : customs.with(at, made))
        // Back in the list, the show just saved is the selected one.
        select(custom.id)
      }
      return <Definition custom={defined} slides={slides} onDone={save} onClose={() => define(null)} />
    }

    // Only opens the form. The deck hears of the show when it is saved, so closing the form leaves
    // nothing behind. With two shows in the list, the suggested name has the number 3.
    const add = () => define({ id: newId(), name: trWith('عرض مخصص {0}', customs.length + 1), slides: [] })
    // Compares the objects themselves, which works because `selected` was found in this same
    // `customs`.
    const remove = (custom: CustomShow) => deck.setCustomShows(customs.filter(other => other !== custom))
    // The copy needs an id of its own, since shows are found by id. It goes to the end, and the
    // original stays selected.
    const copy = (custom: CustomShow) =>
      deck.setCustomShows([...customs, { ...custom, id: newId(), name: trWith('نسخة من {0}', custom.name) }])
    // The dialog is closed before the show starts.
    const play = ({ id }: CustomShow) => {
      onClose()
      void cmd.playCustom(id)
    }
    // Makes a button that needs a selected show. Edit passes `define` itself, so the selected show
    // becomes the one in the form.
    const action = (label: string, run: (custom: CustomShow) => void, className = 'btn') => (
      <button
        type="button"
        className={className}
        disabled={!selected}
        onClick={() => selected && run(selected)}
      >
        {label}
      </button>
    )
    return (
      <Modal title="عروض مخصصة" onClose={onClose}>
        <div className="custom-shows">
          <div className="custom-list" role="listbox" aria-label={tr('العروض المخصصة')}>
            {customs.map(({ id, name, slides }) => (
              <button
                key={id}
                type="button"
                role="option"
                aria-selected={id === selectedId}
                onClick={() => select(id)}
              >
                <span>
                  <bdi dir="auto">{name}</bdi>
                </span>
                <small>{trWith('{0} شريحة', slides.length)}</small>
              </button>
            ))}
            {!customs.length && (
              <p className="hint">{tr('لا توجد عروض مخصصة بعد. اضغط «جديد» لتختار شرائحها.')}</p>
            )}
          </div>
          <div className="custom-actions">
            <button type="button" className="btn" onClick={add}>
              {tr('جديد...')}
            </button>
            {action(tr('تحرير...'), define)}
            {action(tr('إزالة'), remove)}
            {action(tr('نسخ'), copy)}
            {action(trAs('عرض', 'Show'), play, 'btn primary')}
          </div>
        </div>
      </Modal>
    )
  },
}
