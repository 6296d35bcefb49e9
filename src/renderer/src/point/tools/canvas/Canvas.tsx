// The editing canvas: the current slide on the grey work area, fitted to it or zoomed.

import { type PointerEvent, useEffect, useLayoutEffect, useRef } from 'react'
import { COMMA, tr } from '../../../i18n'
import { clipOf } from '../../../lib/clipboard'
import { Icon } from '../../../ui'
import { type Controller, type PointProps, runKeys } from '../../commands'
import { Rulers } from '../../stage/aids'
import { fitWidthOf, wheelZoom } from '../../stage/zoom'
import { elWords } from '../../structure'
import { CurrentSlide } from './CurrentSlide'
import './canvas.css'

type Area = { current: HTMLDivElement | null }

export function Canvas({ controller, cmd }: PointProps) {
  const { slide, stage, width, state, lists } = controller
  const area = useRef<HTMLDivElement>(null)
  useFit(controller, area)
  useZoom(controller, area)
  useKeyboard(controller, area)

  const onPointerDown = ({ target, clientX, clientY, currentTarget: area }: PointerEvent<HTMLElement>) => {
    const { left, top } = area.getBoundingClientRect()
    // clientLeft covers the left border and a scrollbar on the left, so after taking it off x runs
    // from 0 to clientWidth over the content. A scrollbar on the left gives a negative x, one on
    // the right an x past clientWidth.
    const x = clientX - left - area.clientLeft
    const onScrollbar =
      target === area && (x < 0 || x > area.clientWidth || clientY - top > area.clientHeight)
    // A press that bubbles up from a child clears the selection too, because only a press on the
    // area itself is tested against the scrollbars.
    if (!onScrollbar) controller.select([])
  }
  // The focus stays here while Tab goes from object to object: a screen reader hears which one is chosen.
  const els = slide?.els ?? []
  // Filtering els rather than walking state.selected gives the names in slide order. With nothing
  // chosen the joined text is empty, and the label falls back to the slide's number, counted from
  // 1.
  const chosen = els.filter(({ id }) => state.selected.includes(id)).map(el => elWords(el, els))
  const standIn = lists.standIns.find(({ shown }) => shown(controller))

  return (
    <div
      ref={area}
      className="slide-canvas"
      data-region="document"
      role="application"
      aria-label={chosen.join(COMMA) || tr(`الشريحة ${controller.index + 1}`)}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes the keys that edit the slide
      tabIndex={0}
      data-zoomed={state.zoom !== null || undefined}
      data-painting={!!controller.armedTool?.press || undefined}
      onPointerDown={onPointerDown}
      onPasteCapture={event => {
        // The capture phase comes before the paste handlers of the open editor further in. If
        // takePaste declines, the event goes on to that editor; if it accepts, the two calls below
        // keep the same paste from happening twice.
        if (!state.editingId || !cmd.takePaste(clipOf(event.clipboardData))) return
        event.preventDefault()
        event.stopPropagation()
      }}
      onKeyDown={event => runKeys(lists.canvasKeys, controller, event.nativeEvent)}
    >
      {slide ? (
        <div className={state.grid.ruler ? 'canvas-slide ruled' : 'canvas-slide'}>
          {state.grid.ruler && <Rulers stage={stage} width={width} />}
          {standIn ? (
            <standIn.View controller={controller} cmd={cmd} width={width} />
          ) : (
            <CurrentSlide controller={controller} slide={slide} />
          )}
        </div>
      ) : (
        <div className="canvas-empty">
          <p>{tr('لا توجد شرائح في هذا العرض.')}</p>
          <button type="button" className="btn primary" onClick={() => cmd.newSlide('title')}>
            <Icon name="slide-add" size={18} />
            {tr('شريحة جديدة')}
          </button>
        </div>
      )}
    </div>
  )
}

function useFit(controller: Controller, area: Area): void {
  const { w, h } = controller.stage
  const { ruler } = controller.state.grid
  useLayoutEffect(() => {
    const element = area.current as HTMLElement
    // The offset sizes include borders and scrollbars, so a scrollbar that comes or goes does not
    // change the result and cannot set off another round of measuring. The observer watches the
    // border box for the same reason.
    const measure = () =>
      controller.set({
        fitWidth: fitWidthOf({ w: element.offsetWidth, h: element.offsetHeight }, { w, h }, ruler),
      })
    // The observer reports only after layout, so this first call is what gives fitWidth its value
    // before anything is painted.
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(element, { box: 'border-box' })
    return () => sizes.disconnect()
  }, [controller, area, w, h, ruler])
}

function useZoom(controller: Controller, area: Area): void {
  const { zoom, viewDir } = controller.state
  useLayoutEffect(() => {
    const element = area.current
    if (!element || zoom === null) return
    // In a right-to-left area scrollLeft is 0 at the right edge and falls below zero towards the
    // left. With 1600 px of content in a 1000 px view the middle is 300, or -300 from right to
    // left.
    element.scrollLeft = ((element.scrollWidth - element.clientWidth) / 2) * (viewDir === 'rtl' ? -1 : 1)
    element.scrollTop = (element.scrollHeight - element.clientHeight) / 2
  }, [area, zoom, viewDir])

  useEffect(() => {
    const element = area.current as HTMLElement
    const onWheel = (event: WheelEvent) => {
      if (!event.ctrlKey || !event.deltaY) return
      event.preventDefault()
      const up = event.deltaY < 0
      // A fitted slide grows from the width of the area, and shrinks from its own.
      const fromArea = up && controller.state.zoom === null
      // The state is read when the wheel turns, so the listener need not be attached again after
      // each zoom. With an area 1200 px wide and a stage of 960, the first step up starts from
      // 1.25, whatever smaller scale the fitted slide has.
      const scale = fromArea ? element.clientWidth / controller.stage.w : controller.scale
      controller.set({ zoom: wheelZoom(scale, up) })
    }
    // In a passive listener preventDefault does nothing, and the whole window would zoom along
    // with the slide.
    element.addEventListener('wheel', onWheel, { passive: false })
    return () => element.removeEventListener('wheel', onWheel)
  }, [controller, area])
}

/** The keys follow the selection: after Insert, Delete must not remove the slide because the list had the focus. */
function useKeyboard(controller: Controller, area: Area): void {
  const { selected, editingId } = controller.state
  useLayoutEffect(() => {
    controller.canvas = area.current
    return () => {
      controller.canvas = null
    }
  }, [controller, area])

  // Effects run in the order they are declared, so controller.canvas is already set here. Focus
  // that nobody holds, as when its element was removed, rests on the body and is fetched back. A
  // field outside the slide list and the notes keeps it, and so does an open editor.
  useLayoutEffect(() => {
    const { activeElement } = document
    const elsewhere = selected.length > 0 && activeElement?.closest('.slide-list, .notes-pane')
    if (!editingId && (activeElement === document.body || elsewhere)) controller.focus()
  }, [controller, selected, editingId])
}
