// The selection pane: the current slide's elements from front to back, to select, rename, hide and reorder.

import { tr } from '../../../i18n'
import { IconButton, PaneHead, stop, VirtualList } from '../../../ui'
import type { Controller, PaneProps } from '../../commands'
import type { SlideData } from '../../model'
import { elName } from '../../structure'
import { ElementRow } from './ElementRow'
import './selection.css'

/**
 * Shows the slide's elements with the topmost first and turns clicks into selection changes and
 * deck updates. `Rows` gives each row its callbacks, while `Tools` acts on the whole slide or on a
 * single selected element. No state is kept here: the selection is in `controller.state` and the
 * elements are in the deck.
 */
const ROW_HEIGHT = 32

const MOVES = [
  { how: 'forward', icon: 'chevron-up', label: 'إحضار للأمام خطوة' },
  { how: 'backward', icon: 'chevron-down', label: 'إرسال للخلف خطوة' },
] as const

/**
 * Showing writes undefined, not false, as the eye of a single row does.
 */
const SHOWINGS = [
  { hide: undefined, label: 'إظهار الكل' },
  { hide: true, label: 'إخفاء الكل' },
]

function Tools({ controller }: { controller: Controller }) {
  const { deck, slide, selection } = controller
  // Acts on every element of the slide, whatever is selected, within one transaction.
  const hideAll = (hide: boolean | undefined) =>
    deck.transact(() => {
      const { slide } = controller
      // Only hiding calls this, and it does so before the first element is updated.
      if (hide) controller.edit(null)
      if (slide) for (const { id } of slide.els) deck.updateEl(slide.id, id, { hide })
    })
  return (
    <div className="selection-tools">
      {SHOWINGS.map(({ hide, label }) => (
        <button
          key={label}
          type="button"
          className="link-btn"
          data-ar={label}
          onMouseDown={stop}
          onClick={() => hideAll(hide)}
        >
          {tr(label)}
        </button>
      ))}
      <span>
        {MOVES.map(({ how, icon, label }) => (
          <IconButton
            key={how}
            icon={icon}
            name={tr(label)}
            title={tr(label)}
            data-ar={label}
            disabled={selection.length !== 1}
            onClick={() => slide && deck.reorder(slide.id, selection[0].id, how)}
          />
        ))}
      </span>
    </div>
  )
}

function Rows({ controller, slide }: { controller: Controller; slide: SlideData }) {
  const { deck } = controller
  // The last id in `selected` marks the current row; with nothing selected `findIndex` gives -1.
  const { selected } = controller.state
  // A reversed copy, so the deck's own array keeps its order. With a, b, c stored from back to
  // front, row 0 is c.
  const els = slide.els.toReversed()
  const row = (index: number) => {
    const el = els[index]
    const name = elName(el, slide.els)
    // Decides what an adding click does. With a and b selected, one on b leaves a, and one on c
    // gives a, b, c. A plain click selects its element alone.
    const isSelected = selected.includes(el.id)
    const rest = () => selected.filter(id => id !== el.id)
    return (
      <ElementRow
        el={el}
        name={name}
        selected={isSelected}
        onSelect={adding => controller.select(!adding ? [el.id] : isSelected ? rest() : [...selected, el.id])}
        onHide={hide => {
          // An element about to be hidden leaves the selection first; the others stay selected.
          if (hide && isSelected) controller.select(rest())
          deck.updateEl(slide.id, el.id, { hide: hide || undefined })
        }}
        onRename={typed => typed !== name && deck.updateEl(slide.id, el.id, { name: typed || undefined })}
        onDone={() => controller.focus()}
      />
    )
  }
  return (
    <VirtualList
      className="selection-list"
      count={els.length}
      rowHeight={ROW_HEIGHT}
      rowKey={index => els[index].id}
      current={els.findIndex(({ id }) => id === selected.at(-1))}
    >
      {row}
    </VirtualList>
  )
}

/**
 * `Rows` is keyed by the slide's id, so another slide gets a fresh list instead of the state of
 * the last one. Without a slide, or with an empty one, the hint stands in its place.
 */
export function SelectionPane({ controller, onClose }: PaneProps) {
  const { slide } = controller
  return (
    <aside className="side-pane" aria-label={tr('التحديد')}>
      <PaneHead title="التحديد" icon="selection-pane" onClose={onClose} />
      <Tools controller={controller} />
      {slide?.els.length ? (
        <Rows key={slide.id} controller={controller} slide={slide} />
      ) : (
        <p className="pane-body hint">{tr('لا توجد عناصر على هذه الشريحة.')}</p>
      )}
    </aside>
  )
}
