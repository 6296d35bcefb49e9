// The layouts of slides, each as an empty slide in the deck's theme.

import { tr } from '../../../i18n'
import type { PointCommands } from '../../commands'
import { layoutBoxes, type SlideData, stageWidth } from '../../model'
import { SlideView } from '../../stage/render'
import './pickers.css'

const emptySlide = (layout: string, stageW: number): SlideData => ({
  id: layout,
  layout,
  els: layoutBoxes(layout, stageW).map((box, i) => ({ ...box, id: layout + i })),
})

export function LayoutPicker({ cmd, onPick }: { cmd: PointCommands; onPick: (layout: string) => void }) {
  return (
    <div className="slide-layouts">
      {cmd.layouts.map(({ id, label }) => (
        <button key={id} type="button" aria-label={tr(label)} data-ar={label} onClick={() => onPick(id)}>
          <SlideView slide={emptySlide(id, stageWidth(cmd.look))} theme={cmd.theme} width={120} prompts />
          {tr(label)}
        </button>
      ))}
    </div>
  )
}
