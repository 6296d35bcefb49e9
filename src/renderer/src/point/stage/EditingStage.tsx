// The slide as it is edited: its elements answer the pointer, and the selected ones have frames.

import { type CSSProperties, type MouseEvent, memo, type PointerEvent, type ReactNode, useRef } from 'react'
import type { DeckTheme, SlideData, SlideElement, StageGuides } from '../model'
import { GridOverlay, GuidesOverlay, type MoveGuide, SmartLines } from './aids'
import { changedIn, type Drag, type Frame, type Point } from './gestures'
import { ElementView, SlideView } from './render'
import { SelectionFrame } from './SelectionFrame'
import type { Stage } from './size'
import type { GridPrefs } from './snapping'
import { drawnTableHeight, heightFor } from './tableHeight'
import { type Pointer, useStageDrag } from './useStageDrag'
import './stage.css'

/**
 * Turns a pointer's place in the window into stage units, from the slide's top left corner.
 */
export type StagePoint = (event: Pointer) => Point

interface EditingStageProps {
  slide: SlideData
  theme: DeckTheme
  stage: Stage
  /**
   * The drawn width in pixels; `stage` has its own units.
   */
  width: number
  number: number
  selected: readonly string[]
  editingId: string | null
  /** A layer over the slide takes the pointer, so that no element needs to. */
  covered: boolean
  grid: GridPrefs
  guides: StageGuides
  /** The in-place editor of the element that is being edited. */
  editorOf: (el: SlideElement) => ReactNode
  /**
   * `under` lies below the grid, guides and frames, `over` above them. Both are drawn in stage
   * units.
   */
  under: (stagePoint: StagePoint) => ReactNode
  over: (stagePoint: StagePoint) => ReactNode
  /** Answers the ids of the elements that the press goes on to move. */
  onPick: (el: SlideElement, adding: boolean) => readonly string[]
  /** Takes it alone. */
  onSelect: (el: SlideElement) => void
  onOpen: (el: SlideElement, at: Pointer) => void
  /**
   * Called once at a drop, for all elements that were moved together.
   */
  onFrames: (slideId: string, frames: ReadonlyMap<string, Partial<Frame>>) => void
  onGuide: MoveGuide
}

interface HitProps {
  el: SlideElement
  theme: DeckTheme
  frame?: Frame
  children?: ReactNode
}

/**
 * Presses find their element through `data-hit`. `frame` overrides the stored place while a drag
 * is previewed; the memo spares elements whose props stay the same.
 */
const Hit = memo(({ el, theme, frame, children }: HitProps) => (
  <div className={children ? 'hit editing' : 'hit'} data-hit={el.id} data-kind={el.kind}>
    <ElementView el={frame ? { ...el, ...frame } : el} theme={theme} prompts>
      {children}
    </ElementView>
  </div>
))

const frameOf = ({ x, y, w, h, rot }: SlideElement): Frame => ({ x, y, w, h, rot })

/**
 * Changes no slide itself. A press asks `onPick` what to move, a drag lives in `preview`, and the
 * drop is handed to `onFrames`.
 */
export function EditingStage(props: EditingStageProps) {
  const { slide, theme, stage, width, number, selected, editingId, grid, guides } = props
  const root = useRef<HTMLDivElement>(null)
  // Pixels per stage unit: 640 pixels for a stage of 1280 give 0.5.
  const scale = width / stage.w

  const stagePoint: StagePoint = ({ clientX, clientY }) => {
    const box = root.current?.getBoundingClientRect()
    if (!box) return { x: 0, y: 0 }
    // Measured at each call, so scrolling in between does no harm. Both axes divide by the width,
    // as the slide has one scale: at 640 pixels for 1280 units, 100 pixels become 200.
    return { x: ((clientX - box.left) * stage.w) / box.width, y: ((clientY - box.top) * stage.w) / box.width }
  }
  const { preview, beginDrag } = useStageDrag(stagePoint)

  // A table's height on screen can differ from the stored one, so the drawn height is measured and
  // taken into account, both when a drag starts and when it ends.
  const asDrawn = (id: string, frame: Frame): Frame => ({
    ...frame,
    h: heightFor(frame.h, drawnTableHeight(root.current, id)),
  })

  const elementAt = ({ target }: MouseEvent) => {
    // The target may be deep inside an element, so the search goes upwards. Beside all elements
    // the answer is undefined.
    const id = (target as Element).closest<HTMLElement>('[data-hit]')?.dataset.hit
    return slide.els.find(el => el.id === id)
  }

  const onPointerDown = (event: PointerEvent) => {
    const el = elementAt(event)
    // Before `stopPropagation`, so a press on the bare slide still reaches the handlers further
    // out.
    if (!el) return
    event.stopPropagation()
    // The open editor handles presses in its own text.
    if (el.id === editingId) return
    const grip = ((event.target as HTMLElement).dataset.grip ?? 'move') as Drag['grip']
    const adding = event.shiftKey || event.ctrlKey || event.metaKey
    // A handle changes its own element alone. Otherwise the answer of `onPick` counts, because
    // `selected` still holds the selection from before this press.
    const ids = grip === 'move' ? props.onPick(el, adding) : [el.id]
    // After the pick, so another button can select too, but starts no drag.
    if (event.button !== 0 || !ids.length) return
    const held = slide.els.filter(({ id }) => ids.includes(id))
    // What the drag can snap to: neither hidden elements nor those that move along.
    const others = slide.els.filter(({ id, hide }) => !hide && !ids.includes(id))
    const frames = new Map(held.map(el => [el.id, asDrawn(el.id, frameOf(el))]))
    const snap = { prefs: grid, guides, others, scale, stage }
    beginDrag(
      event,
      { grip, frames, snap },
      {
        // Compared with the stored element, not with the frame at the start. `dropped` must hold a
        // frame for every id that was given to `beginDrag`.
        onDrop: dropped =>
          props.onFrames(
            slide.id,
            new Map(held.map(el => [el.id, changedIn(asDrawn(el.id, dropped.get(el.id)!), el)])),
          ),
        // The press kept the others, to move them along.
        onClick: () => ids.length > 1 && !adding && props.onSelect(el),
      },
    )
  }

  const onMouseDown = (event: MouseEvent) => {
    // In an open box, but beside its text: the browser would take the focus and the caret away.
    const beside =
      editingId && elementAt(event)?.id === editingId && !(event.target as HTMLElement).isContentEditable
    if (!beside) return
    event.preventDefault()
    // The keyboard may have been elsewhere, as in the list of slides, where Backspace would delete the slide.
    const box = (event.target as Element).closest('[data-hit]')
    // Where the focus is already inside, the caret stays as it is. Otherwise the text gets it,
    // without scrolling the view.
    if (!box?.contains(document.activeElement))
      box?.querySelector<HTMLElement>('[contenteditable="true"]')?.focus({ preventScroll: true })
  }

  const onDoubleClick = (event: MouseEvent) => {
    const el = elementAt(event)
    // A double click in the open box is left to its editor.
    if (el && el.id !== editingId) props.onOpen(el, event)
  }

  const renderEl = (el: SlideElement) => (
    <Hit key={el.id} el={el} theme={theme} frame={preview?.frames.get(el.id)}>
      {el.id === editingId ? props.editorOf(el) : undefined}
    </Hit>
  )
  // A hidden element gets no frame, nor does the one being edited. Handles depend on the whole
  // selection: with two selected and one of them hidden, the single frame has none.
  const framed = slide.els.filter(({ id, hide }) => selected.includes(id) && !hide && id !== editingId)

  return (
    <div
      ref={root}
      className="editing-stage"
      style={{ width, '--unscale': 1 / scale } as CSSProperties}
      onPointerDown={onPointerDown}
      onMouseDown={onMouseDown}
      onDoubleClick={onDoubleClick}
    >
      <SlideView
        slide={slide}
        theme={theme}
        width={width}
        number={number}
        live="camera"
        render={renderEl}
        inkRuns={props.covered}
      />
      {/* Beside the slide, which clips: handles stay in reach past its edges. */}
      <div className="stage-layers" style={{ width: stage.w, height: stage.h, scale }}>
        {props.under(stagePoint)}
        {grid.grid && <GridOverlay stage={stage} spacing={grid.spacing} />}
        {grid.guides && <GuidesOverlay stage={stage} guides={guides} scale={scale} onMove={props.onGuide} />}
        {preview && <SmartLines stage={stage} lines={preview.lines} />}
        {framed.map(el => (
          <SelectionFrame
            key={el.id}
            id={el.id}
            frame={preview?.frames.get(el.id) ?? el}
            handles={selected.length === 1}
            isTable={el.kind === 'table'}
          />
        ))}
        {props.over(stagePoint)}
      </div>
    </div>
  )
}
