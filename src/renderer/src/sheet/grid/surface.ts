// The surface: a mounted grid's canvas and scrolling layer, their events, and when the canvas is drawn.

import { subscribeFonts } from '../../fonts'
import { startDrag } from '../../lib/drag'
import { onThemeChange } from '../model/theme'
import { drawGrid } from './draw/pass'
import { forgetWidths } from './draw/pen'
import { PICTURE_LOADED } from './draw/pictures'
import { Gestures, type Pointer, type ResizeLine } from './gestures'
import type { GridGeometry, GridHandle, GridProps } from './props'
import { areaAt } from './selections'
import { placeOf } from './targets'
import { Viewport } from './viewport'

/** How often the outline of a copied block moves on. */
const MARCH = 120 // ms

/**
 * The element that scrolls and takes the events is `layer`; `spacer` gets its size from the
 * viewport, which gives the layer its scroll range.
 */
export interface SurfaceParts {
  canvas: HTMLCanvasElement
  layer: HTMLElement
  spacer: HTMLElement
  showResizeLine(line: ResizeLine | null): void
  /** After a drawing that found cells in other places than the one before. */
  onMoved(): void
}

/**
 * Events on the layer go to the viewport or the gestures, and changes of place come back through
 * `moved`. Drawing is gathered into one animation frame by `requestDraw`; only `redraw` draws at
 * once. The owner must call `close`, or the page's listeners, the observer and the interval live
 * on.
 */
export class Surface implements GridHandle {
  private readonly parts: SurfaceParts
  private readonly view: Viewport
  private readonly gestures: Gestures
  /**
   * Aborting it takes off the DOM listeners and runs the other clean-ups that `listenToPage` ties
   * to it.
   */
  private readonly closing = new AbortController()
  private giveUpDrag: (() => void) | undefined
  /**
   * The id of the frame asked for, or 0 when none is pending; `requestDraw` relies on that 0.
   */
  private frame = 0
  /**
   * True from the start, so that the first frame reports `onMoved` too.
   */
  private isMoved = true
  private marching: ReturnType<typeof setInterval> | undefined

  constructor(parts: SurfaceParts, props: GridProps) {
    this.parts = parts
    this.view = new Viewport(parts.layer, parts.spacer, props, this.moved)
    this.gestures = new Gestures(this.view, {
      showResizeLine: parts.showResizeLine,
      toClient: (x, y) => {
        const { left, top } = parts.layer.getBoundingClientRect()
        return [left + x, top + y]
      },
    })
    this.listenToLayer()
    this.listenToPage()
    // Last, because it arranges the layer and so calls `moved`, which asks for the first drawing.
    this.view.measure()
  }

  close(): void {
    this.closing.abort()
    this.giveUpDrag?.()
    // After the abort and the given-up drag, so that a frame which either of them asked for is
    // cancelled as well.
    cancelAnimationFrame(this.frame)
    clearInterval(this.marching)
  }

  update(props: GridProps): void {
    this.view.update(props)
    // Asked for here because the viewport reports only changes of place, while new contents or a
    // new selection may leave the place as it was.
    this.requestDraw()
    if (props.copied.length) {
      // A running interval is kept: starting it anew at every update would hold the outline still
      // while updates come faster than the beat.
      this.marching ??= setInterval(this.requestDraw, MARCH)
    } else {
      clearInterval(this.marching)
      this.marching = undefined
    }
  }

  /** For the layers over the grid, which are drawn with properties that the surface has not been given yet. */
  geometryFor(props: GridProps): GridGeometry {
    const geo = this.view.geometryOf(props)
    const { zoom, rtl, headW, headH, width, height, rows, cols } = geo
    return {
      zoom,
      rtl,
      headW,
      headH,
      width,
      height,
      rows,
      cols,
      client: this.view.client,
      pointAt: (clientX, clientY) => this.inside({ clientX, clientY }),
      box: (r, c) => geo.box(r, c),
    }
  }

  readonly reveal: GridHandle['reveal'] = (...cells) => this.view.reveal(...cells)
  readonly pageRows = () => this.view.geometry.pageRows()
  readonly scrollToRatio = (ratio: number) => this.view.scrollToRatio(ratio)
  readonly scrollPos = () => this.view.scroll
  readonly scrollTo = (x: number, y: number) => this.view.scrollTo(x, y)

  /**
   * For a cell inside a merged B2:C3 this is the box from B2 to C3, whichever of the four is asked
   * for.
   */
  readonly cellBox = (r: number, c: number) => {
    const { top, left, bottom, right } = areaAt(this.view.props.sheet, r, c)
    return this.view.geometry.box(top, left, bottom, right)
  }

  /**
   * Draws now and drops the pending frame, which would only repeat it. It does not call `onMoved`
   * itself.
   */
  readonly redraw = () => {
    cancelAnimationFrame(this.frame)
    this.frame = 0
    const { view, parts } = this
    const cut = drawGrid(parts.canvas, view.props, view.geometry)
    // What the second drawing cuts is not reported from here, so one call widens columns at most
    // once. `moved` then has the layers over the grid follow the new widths.
    if (!cut.length || !view.props.onCut?.(view.props.sheet, cut)) return
    drawGrid(parts.canvas, view.props, view.geometry)
    this.moved()
  }

  private readonly requestDraw = () => {
    // Ten requests before the next frame make one drawing. `redraw` sets the id back to 0 first,
    // so a request made during the drawing gets a frame of its own.
    this.frame ||= requestAnimationFrame(() => {
      this.redraw()
      if (this.isMoved) this.parts.onMoved()
      this.isMoved = false
    })
  }

  private readonly moved = () => {
    this.isMoved = true
    this.requestDraw()
  }

  private inside({ clientX, clientY }: { clientX: number; clientY: number }) {
    const { left, top } = this.parts.layer.getBoundingClientRect()
    return { x: clientX - left, y: clientY - top }
  }

  private pointerOf(event: MouseEvent): Pointer {
    const { timeStamp: time, shiftKey: shift, ctrlKey, metaKey } = event
    return { ...this.inside(event), time, shift, ctrl: ctrlKey || metaKey }
  }

  private listenToLayer(): void {
    const { view, gestures } = this
    const { layer } = this.parts
    // Not passive, since the wheel and mouse listeners must be able to call `preventDefault`.
    const on = <K extends keyof HTMLElementEventMap>(
      type: K,
      listener: (event: HTMLElementEventMap[K]) => void,
    ) => layer.addEventListener(type, listener, { signal: this.closing.signal, passive: false })
    on('scroll', () => view.scrolled())
    on('wheel', event => view.wheel(event))
    // The focus stays where the keys are typed, also while a reference is pointed at.
    on('mousedown', event => event.preventDefault())
    on('pointerdown', event => {
      const pointer = this.pointerOf(event)
      // A press on a scrollbar also reaches the layer, but must not select the cells beneath.
      if (view.isOnScrollbar(pointer.x, pointer.y)) return
      if (event.button === 2) gestures.pressRight(pointer)
      if (event.button !== 0) return
      gestures.press(pointer)
      // Not every press begins a drag; without one there is nothing to follow or to end.
      if (!gestures.isDragging) return
      this.giveUpDrag = startDrag(event, {
        onMove: event => gestures.move(this.pointerOf(event)),
        // Any ending other than a drop gives the gesture up instead of completing it.
        onEnd: how => (how === 'dropped' ? gestures.release() : gestures.giveUp()),
      })
    })
    on('pointermove', event => {
      layer.style.cursor = gestures.cursorAt(this.pointerOf(event))
    })
    on('contextmenu', event => {
      event.preventDefault()
      const { x, y } = this.inside(event)
      view.props.onContextMenu(event.clientX, event.clientY, placeOf(view.geometry.hit(x, y)))
    })
  }

  private listenToPage(): void {
    const { signal } = this.closing
    const withNewFonts = () => {
      // Widths measured with the former fonts would otherwise be used again in the new drawing.
      forgetWidths()
      this.requestDraw()
    }
    document.fonts.addEventListener('loadingdone', withNewFonts, { signal })
    window.addEventListener(PICTURE_LOADED, this.requestDraw, { signal })
    // At once: until the next frame the canvas would show at its former size.
    const observer = new ResizeObserver(() => {
      // Measuring comes first, as the drawing uses the new size; `moved` then asks for the frame
      // that calls `onMoved`.
      this.view.measure()
      this.redraw()
      this.moved()
    })
    // Device pixels, so that a change of the pixel ratio is noticed even where the size in CSS
    // pixels stays the same.
    observer.observe(this.parts.layer, { box: 'device-pixel-content-box' })
    const ends = [subscribeFonts(withNewFonts), onThemeChange(this.requestDraw), () => observer.disconnect()]
    for (const end of ends) signal.addEventListener('abort', () => end())
  }
}
