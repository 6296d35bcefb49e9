// The middle of the editor: the canvas, with the speaker's notes under it.

import { tr } from '../../../i18n'
import { type PointProps, Slot } from '../../commands'
import { TYPING } from '../../model'
import { Canvas } from './Canvas'

export function WorkColumn({ controller, cmd }: PointProps) {
  const { slide, deck, state } = controller
  return (
    <main className="work-column">
      <Slot name="aboveCanvas" controller={controller} />
      <Canvas controller={controller} cmd={cmd} />
      {slide && state.notesOpen && state.view !== 'master' && (
        <textarea
          key={slide.id} // its own undo must not bring the notes of another slide
          className="notes-pane"
          data-region="pane"
          dir="auto"
          aria-label={tr('الملاحظات')}
          placeholder={tr('انقر لإضافة ملاحظات')}
          style={{ height: state.notesHeight }}
          value={slide.notes ?? ''}
          onChange={({ target }) => deck.setSlide(slide.id, { notes: target.value || null }, TYPING)}
        />
      )}
    </main>
  )
}
