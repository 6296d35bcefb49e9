// The deck beside the canvas: thumbnails in their sections. The slide sorter lays out the same slides as tiles.

import { type DragEvent, Fragment, memo, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { tr } from '../../../i18n'
import { takesDrops } from '../../../lib/drag'
import { Icon } from '../../../ui'
import { type Controller, type PointProps, runKeys } from '../../commands'
import { type DeckTheme, plainText, type SlideData } from '../../model'
import type { Stage } from '../../stage/size'
import { Thumbnail } from '../../stage/Thumbnail'
import { moveSlide, outlineParts } from '../../structure'
import { sectionName, sectionStarts } from '../slides'
import { SlideMarks } from './SlideMarks'
import { useSteadyList } from './steadyList'
import './slideList.css'

/** Of the pane's width: the number column and the margins. */
const BESIDE_THUMB = 68
/**
 * The sorter draws at this fixed width, whereas thumbnails in the pane follow the width of the
 * list.
 */
const TILE_WIDTH = 260
/**
 * Prefix of each item's DOM id. `aria-activedescendant` builds the same id, and `dropPlace` cuts
 * the prefix off to get back to the slide.
 */
const ITEM = 'slide-item-'
/**
 * A type of its own lets the list tell its slides from dragged text or files, which it leaves
 * alone.
 */
const DRAGGED_SLIDE = 'application/x-slidmere-slide'

/**
 * `starts` holds, for each slide, the id of the slide that opens its section. Folding is kept by
 * that id, and a folded section still shows its header. The count is the distance to the last
 * slide with the same start: a section running from index 2 to 4 has 4 - 2 + 1 = 3.
 */
export function SlideList({ controller }: PointProps) {
  const { slides, state } = controller
  const starts = sectionStarts(slides)
  const item = itemsOf(controller, state.listWidth - BESIDE_THUMB)
  return (
    <List controller={controller} className="slide-list" width={state.listWidth}>
      {slides.map((slide, index) => (
        <Fragment key={slide.id}>
          {slide.section !== undefined && (
            <SectionHeader
              controller={controller}
              slide={slide}
              count={starts.lastIndexOf(slide.id) - index + 1}
            />
          )}
          {!state.folded.has(starts[index]) && item(slide, index)}
        </Fragment>
      ))}
    </List>
  )
}

/**
 * Shows every slide, without section headers and regardless of which sections are folded.
 */
export function SlideSorter({ controller }: PointProps) {
  return (
    <List controller={controller} className="slide-sorter">
      {controller.slides.map(itemsOf(controller, TILE_WIDTH))}
    </List>
  )
}

/** The layouts of an opened file may each have their own. */
function hasOtherArtwork({ slides, deck: { backings } }: Controller): boolean {
  const shown = slides.map(({ fileLayout }) =>
    backings
      .get(fileLayout)
      ?.els.map(({ id }) => id)
      .join(),
  )
  // Each slide is reduced to the joined element ids of its backing, so "a,b" twice is one kind of
  // artwork and "a,b" beside "c" is two. A slide without a backing gives `undefined`, which counts
  // as a kind too.
  return new Set(shown).size > 1
}

/**
 * A single entry takes the place of the whole list, drawn from the controller's current slide and
 * numbered 1.
 */
export function MasterList({ controller }: PointProps) {
  const { slide, theme, stage, state } = controller
  return (
    <section className="slide-list" aria-label={tr('الشريحة الرئيسية')} style={{ width: state.listWidth }}>
      <div className="slide-item current">
        <span className="slide-marks">1</span>
        {slide && (
          <Thumbnail
            slide={slide}
            theme={theme}
            stage={stage}
            width={state.listWidth - BESIDE_THUMB}
            number={1}
          />
        )}
      </div>
      <p className="hint">{tr('ما تضعه هنا يظهر خلف كل الشرائح.')}</p>
      {hasOtherArtwork(controller) && (
        <p className="hint">
          {tr(
            'ما كان هنا من قبل هو خلف شريحتك الحالية. لبعض الشرائح غيره: انتقل إلى إحداها ثم افتح «الشريحة الرئيسية».',
          )}
        </p>
      )}
    </section>
  )
}

/** That of the slide under the pointer; in a gap, between the slides on both sides of it, above or below a section's name. */
function dropPlace(
  event: DragEvent<HTMLElement>,
  dragged: string,
  ids: readonly string[],
): [to: number, isAboveName?: boolean] {
  const { target, currentTarget: list, clientX, clientY } = event
  const items = [...list.querySelectorAll('.slide-item')]
  const placeOf = ({ id }: Element) => ids.indexOf(id.slice(ITEM.length))
  const under = items.find(item => item.contains(target as Node))
  // Directly on an item the dragged slide takes that item's place, and the question of a section
  // name does not arise.
  if (under) return [placeOf(under)]
  const isRtl = getComputedStyle(list).direction === 'rtl'
  // Finds the last item that comes before the pointer in reading order: one that ends above it, or
  // one in the same row that lies on the starting side. In a right-to-left list that side is the
  // right, so the item's left edge must be beyond the pointer. One rule serves both the single
  // column and the rows of the sorter.
  const before = items.findLast(item => {
    const { top, bottom, left, right } = item.getBoundingClientRect()
    return bottom < clientY || (top <= clientY && (isRtl ? left > clientX : right < clientX))
  })
  const next = before ? placeOf(before) + 1 : 0
  const name = before?.nextElementSibling
  const { top, bottom } = name?.getBoundingClientRect() ?? { top: 0, bottom: 0 }
  // With a header between 100 and 120, a drop at 105 counts as above the name and one at 115 as
  // below it. That tells the end of one section from the beginning of the next, which the index
  // alone cannot do.
  const isAboveName = !!name?.matches('.section-header') && clientY < (top + bottom) / 2
  // A slide dragged from further up leaves a hole that shifts the gap by one. Among a b c d,
  // moving a between c and d gives `next` 3 and so 2; moving d between a and b stays at 1.
  return [ids.indexOf(dragged) < next ? next - 1 : next, isAboveName]
}

interface ListProps {
  controller: Controller
  className: string
  width?: number
  children: ReactNode
}

/**
 * The frame shared by the pane and the sorter: keyboard, scrolling and dropping are handled here,
 * so the items need only start a drag.
 */
function List({ controller, className, width, children }: ListProps) {
  const list = useRef<HTMLDivElement>(null)
  const { index } = controller
  const { currentId } = controller.state
  useSteadyList(list)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the list follows the current slide
  useLayoutEffect(() => {
    // 'nearest' scrolls no further than needed, and not at all when the current slide is already
    // in view.
    list.current?.querySelector('.current')?.scrollIntoView({ block: 'nearest' })
  }, [currentId, index])
  // In the sorter no canvas takes the keys.
  useLayoutEffect(() => {
    if (controller.state.view === 'sorter') list.current?.focus({ preventScroll: true })
  }, [controller])
  return (
    <div
      ref={list}
      className={className}
      data-region="pane"
      role="listbox"
      aria-label={tr('الشرائح')}
      aria-activedescendant={ITEM + currentId}
      tabIndex={0}
      style={{ width }}
      onKeyDown={event => {
        // Only keys pressed on the list itself count. A focused section header keeps Enter and
        // Space for folding.
        if (event.target === list.current)
          runKeys(controller.lists.slideListKeys, controller, event.nativeEvent)
      }}
      {...takesDrops((event: DragEvent) => {
        // Cancelling this event is what tells the browser that a drop is allowed. The content of a
        // drag cannot be read until the drop, so only its type is checked.
        if (event.dataTransfer.types.includes(DRAGGED_SLIDE)) event.preventDefault()
      })}
      onDrop={event => {
        const id = event.dataTransfer.getData(DRAGGED_SLIDE)
        if (!id) return
        event.preventDefault()
        // The spread supplies both the target index and, for a drop in a gap, whether it fell
        // above a section's name.
        moveSlide(controller.deck, id, ...dropPlace(event, id, controller.deck.ids()))
      }}
    >
      {children}
    </div>
  )
}

/**
 * A section has no id of its own; it is known by that of the slide opening it, the same id that
 * `SlideList` looks up in `folded`.
 */
function SectionHeader({
  controller,
  slide,
  count,
}: {
  controller: Controller
  slide: SlideData
  count: number
}) {
  const { folded } = controller.state
  const toggle = () => {
    const next = new Set(folded)
    // `delete` answers false when the id was not there, so this one line both unfolds and folds.
    // It works on a copy, leaving the set in the state untouched.
    if (!next.delete(slide.id)) next.add(slide.id)
    controller.set({ folded: next })
  }
  return (
    <button type="button" className="section-header" aria-expanded={!folded.has(slide.id)} onClick={toggle}>
      <Icon name={folded.has(slide.id) ? 'chevron-end' : 'chevron-down'} size={14} />
      <b dir="auto">{sectionName(slide)}</b>
      <span>({count})</span>
    </button>
  )
}

/**
 * Reads the state once and returns the function that draws one slide, in a form that `map` can
 * take directly.
 */
function itemsOf(controller: Controller, width: number) {
  const { theme, stage, state } = controller
  return (slide: SlideData, index: number) => (
    <SlideItem
      key={slide.id}
      {...{ controller, slide, index, theme, stage, width }}
      current={slide.id === state.currentId}
      changed={slide.id in state.changed}
      tile={state.view === 'sorter'}
    />
  )
}

interface SlideItemProps {
  controller: Controller
  slide: SlideData
  index: number
  theme: DeckTheme
  stage: Stage
  width: number
  current: boolean
  changed: boolean
  tile: boolean
}

/**
 * `memo` compares props one by one. `current`, `changed` and `tile` are therefore worked out
 * beforehand as booleans: when the current slide changes, the others receive the same values and
 * need not be drawn again. What remains in `drawn` goes straight to the thumbnail.
 */
const SlideItem = memo(({ controller, index, current, changed, tile, ...drawn }: SlideItemProps) => {
  const { slide } = drawn
  const [dragged, setDragged] = useState(false)
  return (
    <div
      id={ITEM + slide.id}
      className={current ? 'slide-item current' : 'slide-item'}
      role="option"
      aria-selected={current}
      aria-description={plainText(outlineParts(slide).title?.text)}
      data-dragged={dragged || undefined}
      draggable
      onClick={() => controller.goTo(slide.id)}
      onDoubleClick={() => tile && controller.cmd.setView('normal')}
      onDragStart={({ dataTransfer }) => {
        // The id travels under the list's own type, where `onDrop` picks it up.
        dataTransfer.setData(DRAGGED_SLIDE, slide.id)
        dataTransfer.effectAllowed = 'move'
        setDragged(true)
      }}
      onDragEnd={() => setDragged(false)}
    >
      {tile ? (
        <span className="slide-marks">{index + 1}</span>
      ) : (
        <SlideMarks slide={slide} number={index + 1} changed={changed} />
      )}
      <Thumbnail {...drawn} number={index + 1} />
    </div>
  )
})
