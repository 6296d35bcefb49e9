// The layouts of slides, each as an empty slide of this deck.

import { tr } from '../../../i18n'
import type { PointCommands } from '../../commands'
import { SlideView } from '../../stage/render'
import './pickers.css'

interface LayoutPickerProps {
  cmd: PointCommands
  /** Which slide will have the layout: it looks as that will. */
  on: 'new' | 'current'
  onPick: (layout: string) => void
}

export function LayoutPicker({ cmd, on, onPick }: LayoutPickerProps) {
  const sample = on === 'new' ? cmd.newSlideSample : cmd.layoutSample
  return (
    <div className="slide-layouts">
      {cmd.layouts.map(({ id, label }) => (
        <button key={id} type="button" aria-label={tr(label)} data-ar={label} onClick={() => onPick(id)}>
          <SlideView slide={sample(id)} theme={cmd.theme} width={120} prompts />
          {tr(label)}
        </button>
      ))}
    </div>
  )
}
