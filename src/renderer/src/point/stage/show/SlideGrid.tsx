// All the slides of the deck, to jump to one. Those that the show passes over are pale.

import { tr } from '../../../i18n'
import { gridKeys, stop } from '../../../ui'
import { stageOf } from '../size'
import { Thumbnail } from '../Thumbnail'
import { ShowButton, type ShowProps } from './controls'

const THUMB_WIDTH = 220

/** The arrow keys begin at the current slide. */
function reveal(button: HTMLElement | null): void {
  button?.scrollIntoView({ block: 'center' })
  button?.focus({ preventScroll: true })
}

export function SlideGrid({ show }: ShowProps) {
  const { theme, stageW } = show.setup
  const { position } = show.state.place
  const close = () => show.set({ grid: false })
  return (
    <section className="show-grid" aria-label={tr('كل الشرائح')}>
      <header>
        <h2>{tr('كل الشرائح')}</h2>
        <ShowButton icon="close" label="إغلاق" onClick={close} />
      </header>
      <div onKeyDownCapture={gridKeys}>
        {show.plan.order.map((slide, i) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: a custom show can list a slide twice
            key={i}
            ref={i === position ? reveal : undefined}
            type="button"
            aria-current={i === position}
            onMouseDown={stop}
            onClick={() => {
              close()
              show.goTo(i)
            }}
          >
            <Thumbnail
              slide={slide}
              theme={theme}
              stage={stageOf(stageW)}
              width={THUMB_WIDTH}
              number={show.numberOf(slide)}
              isPale={!show.plan.plays.has(slide)}
            />
            {show.numberOf(slide)}
          </button>
        ))}
      </div>
    </section>
  )
}
