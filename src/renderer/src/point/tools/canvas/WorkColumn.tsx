// The middle of the editor: the canvas, with the speaker's notes under it.

import { useEffect, useRef } from 'react'
import { type Controller, type PointProps, Slot } from '../../commands'
import { NotesField } from '../../stage/NotesField'
import { Canvas } from './Canvas'

/** The browser writes on the field itself how high its grip has pulled it. */
function useGrip(controller: Controller, column: { current: HTMLElement | null }, slideId?: string): void {
  const { notesOpen, view } = controller.state
  // biome-ignore lint/correctness/useExhaustiveDependencies: each slide has a field of its own
  useEffect(() => {
    const notes = column.current?.querySelector<HTMLElement>(':scope > .notes-pane')
    if (!notes) return
    const sizes = new ResizeObserver(() => {
      controller.set({ notesHeight: Number.parseFloat(notes.style.height) })
    })
    sizes.observe(notes)
    return () => sizes.disconnect()
  }, [controller, column, slideId, notesOpen, view])
}

export function WorkColumn({ controller, cmd }: PointProps) {
  const { slide, deck, state } = controller
  const column = useRef<HTMLElement>(null)
  useGrip(controller, column, slide?.id)
  return (
    <main ref={column} className="work-column">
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
