// Move Split: while it is on, the keyboard moves the edges of the slide list and of the notes, and does nothing else.

import type { Controller, KeyEntry } from '../../commands'

const STEP = 12

const within = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

function moveSplit(controller: Controller, key: string): void {
  const { listWidth, notesHeight, viewDir } = controller.state
  const towards = (more: string, less: string) => (key === more ? STEP : key === less ? -STEP : 0)
  const wider = towards('ArrowRight', 'ArrowLeft') * (viewDir === 'rtl' ? -1 : 1)
  controller.set({
    listWidth: within(listWidth + wider, 120, 420),
    notesHeight: within(notesHeight + towards('ArrowUp', 'ArrowDown'), 40, 400),
    movingSplit: key !== 'Enter' && key !== 'Escape',
  })
}

export const MOVE_SPLIT_KEYS: KeyEntry = {
  exclusive: true,
  when: ({ cmd }) => cmd.movingSplit,
  run: ({ controller, chord }) => moveSplit(controller, chord),
}
