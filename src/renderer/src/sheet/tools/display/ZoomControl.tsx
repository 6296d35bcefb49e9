// The status bar's zoom control.

import { tr } from '../../../i18n'
import { Icon, type IconName, stop } from '../../../ui'
import { useController, useWatch } from '../../commands'
import './display.css'

export function ZoomControl() {
  const ctl = useController()
  // The state holds a factor while this control works in whole percents: 1.25 reads as 125, and
  // the plus button then asks for 135, which is set as 1.35.
  const percent = useWatch(({ state }) => Math.round(state.zoom * 100))
  // This way goes through setZoom, which holds the limits: plus at 400 asks for 410 and stays at
  // 400. The slider writes the state directly, so its own min and max have to match those limits.
  const zoomTo = (next: number) => ctl.cmd.setZoom(next / 100)
  const button = (label: string, icon: IconName, by: number) => (
    <button
      type="button"
      className="icon-btn"
      aria-label={tr(label)}
      title={tr(label)}
      onMouseDown={stop}
      onClick={() => zoomTo(percent + by)}
    >
      <Icon name={icon} size={14} />
    </button>
  )
  return (
    <div className="sheet-zoom">
      {button('تصغير', 'minus', -10)}
      <input
        type="range"
        aria-label={tr('التكبير')}
        min={10}
        max={400}
        step={10}
        value={percent}
        // Past the command, which would take the focus away between two steps of the slider.
        onChange={event => ctl.set({ zoom: Number(event.target.value) / 100 })}
        onPointerUp={() => ctl.focusGrid()}
      />
      {button('تكبير', 'plus', 10)}
      <button
        type="button"
        className="sheet-percent"
        dir="ltr"
        onMouseDown={stop}
        onClick={() => zoomTo(100)}
      >
        {percent}%
      </button>
    </div>
  )
}
