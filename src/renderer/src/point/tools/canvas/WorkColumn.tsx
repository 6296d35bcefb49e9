// The middle of the editor: the canvas, with the speaker's notes under it.

import { type PointProps, Slot } from '../../commands'
import { NotesField } from '../../stage/NotesField'
import { Canvas } from './Canvas'

export function WorkColumn({ controller, cmd }: PointProps) {
  const { slide, deck, state } = controller
  return (
    <main className="work-column">
      <Slot name="aboveCanvas" controller={controller} />
      <Canvas controller={controller} cmd={cmd} />
      {slide && state.notesOpen && state.view !== 'master' && (
        <NotesField
          key={slide.id}
          deck={deck}
          slideId={slide.id}
          className="notes-pane"
          data-region="pane"
          dir="auto"
          style={{ height: state.notesHeight }}
        />
      )}
    </main>
  )
}
