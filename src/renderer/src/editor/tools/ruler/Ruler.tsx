// The ruler above the page: centimetres of the text, its margins, and the indents of the paragraph with the caret.

import type { Editor } from '@tiptap/core'
import type { EditorState } from '@tiptap/pm/state'
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { tr } from '../../../i18n'
import { useDrag } from '../../../lib/drag'
import { highlighted } from '../../../lib/selectedParagraphs'
import { type EditorActions, useFollow } from '../../actions'
import { follow } from '../../actions/follow'
import type { DocLayout } from '../../pageLayout'
import { pageAt } from '../../positions/pages'
import { asOneStep } from '../../undo/steps'
import { dragged, type HandleName, type Handles, isTurned, markerPlace, textEdges, ticks } from './scale'
import './ruler.css'

interface RulerProps {
  editor: Editor
  layout: DocLayout
  setLayout: EditorActions['setLayout']
  zoom: number
}

/** Where the first text block of the selection stands; all of the text may be selected, or cells of a table. */
function firstBlock({ doc, selection }: EditorState): number | null {
  // A caret or a selection that starts inside a text block is answered at once by the position
  // before that block. Otherwise $from stands between blocks, and the range is searched for the
  // first text block in it.
  const { $from, from, to } = highlighted(selection)
  if ($from.parent.isTextblock) return $from.before()
  let found: number | null = null
  doc.nodesBetween(from, to, (node, pos) => {
    // Returning false from nodesBetween skips only the children of a node, not the nodes after it.
    // The walk therefore goes on after a hit, and the null check keeps a later block from
    // replacing the first.
    if (found === null && node.isTextblock) found = pos
    return found === null
  })
  return found
}

/** What the markers show, and the page. */
function readBlock(editor: Editor) {
  // With no text block in the selection, node is null: the markers are hidden and both indents
  // read as 0. An attribute that is missing or null also becomes 0, since Number gives NaN or 0
  // for it.
  const { state } = editor
  const pos = firstBlock(state)
  const node = pos === null ? null : state.doc.nodeAt(pos)
  return {
    page: pageAt(editor, state.selection.from),
    hasMarkers: node?.type.name === 'paragraph' || node?.type.name === 'heading',
    indent: Number(node?.attrs.indent) || 0,
    textIndent: Number(node?.attrs.textIndent) || 0,
  }
}

/** The side where the selected text begins; null where none is selected, as with a table of contents or a break. */
function runsFromRight({ state, view }: Editor): boolean | null {
  const pos = firstBlock(state)
  const element = pos === null ? null : view.nodeDOM(pos)
  return element instanceof Element ? getComputedStyle(element).direction === 'rtl' : null
}

/** Asked once the paragraph is drawn: before that, the browser would work out the looks of the whole text for it. */
function useSide(editor: Editor): boolean {
  // Left to right is only the starting guess, for when no text block can be measured yet.
  const [rtl, setRtl] = useState(() => runsFromRight(editor) ?? false)
  useEffect(() => {
    const read = () => {
      // A destroyed editor has no view to measure. A null answer leaves the last known side
      // standing, so the ruler does not flip when the selection moves onto something without text.
      const side = editor.isDestroyed ? null : runsFromRight(editor)
      if (side !== null) setRtl(side)
    }
    read()
    return follow(editor, read)
  }, [editor])
  return rtl
}

/**
 * A value in page px that dragged() has already rounded and kept within its limits.
 */
interface Dragged {
  name: HandleName
  value: number
}

export function Ruler({ editor, layout, setLayout, zoom }: RulerProps) {
  const block = useFollow(editor, readBlock)
  // Set only while a handle is being moved. The document and the layout stay as they are until the
  // drop.
  const [held, setHeld] = useState<Dragged | null>(null)
  const startDrag = useDrag()
  const scale = useRef<HTMLDivElement>(null)
  useOverPage(editor, scale)
  const rtl = useSide(editor)

  const stored: Handles = {
    marginLeft: layout.marginLeft,
    marginRight: layout.marginRight,
    indent: block.indent,
    textIndent: block.textIndent,
  }
  const shown = held ? { ...stored, [held.name]: held.value } : stored
  // On a turned page the stored left margin, with a gutter on the left, stands at the right. The
  // two margin handles therefore swap edges below, while each keeps writing its own field.
  const turned = isTurned(layout, block.page)
  // Worked out from the shown values, so the ticks and the paragraph markers move along with a
  // margin during its drag.
  const edges = textEdges(layout, shown, turned)
  const { w, left, right } = edges

  // Writes a finished drag as one undo step: margins into the layout of the document, indents onto
  // the selected blocks. A handle that ends where it started writes nothing. An indent of 0 is
  // stored as null, whereas a margin keeps its 0.
  const apply = ({ name, value }: Dragged) => {
    if (value === stored[name]) return
    const isMargin = name === 'marginLeft' || name === 'marginRight'
    const indents = { [name]: value || null }
    asOneStep(editor, () => {
      if (isMargin) setLayout({ [name]: value })
      else editor.chain().focus().setBlockAttr(indents).run()
    })
  }
  // Takes x in page px and scales it here, so callers never multiply by the zoom.
  const handle = (name: HandleName, title: string, className: string, x: number) => (
    <div
      className={`ruler-${className}`}
      style={{ left: x * zoom }}
      title={tr(title)}
      onPointerDown={press => {
        // Kept in the closure of this press as well as in state, so that onEnd can read the newest
        // value without waiting for a render.
        let last: Dragged | null = null
        startDrag(press, {
          onMove: ({ clientX }) => {
            // The pointer moves in screen px but values are page px: 30 px at a zoom of 1.5 is a
            // change of 20. The distance is counted from the press and added to the stored value,
            // so successive moves do not add up.
            const dx = (clientX - press.clientX) / zoom
            last = { name, value: dragged(name, stored, w, rtl, dx, turned) }
            setHeld(last)
          },
          onEnd: how => {
            setHeld(null)
            // A press without a move leaves last null, and a drag that ends in another way than a
            // drop is discarded.
            if (last && how === 'dropped') apply(last)
          },
        })
      }}
    />
  )

  // Places are set with left, so the ruler stays ltr even for Arabic text. Preventing the default
  // of mousedown keeps the focus and the selection in the editor.
  return (
    <div className="ruler" aria-hidden="true" dir="ltr" onMouseDown={event => event.preventDefault()}>
      <div className="ruler-scale" ref={scale} style={{ width: w * zoom }}>
        <div className="ruler-margin" style={{ left: 0, width: left * zoom }} />
        <div className="ruler-margin" style={{ left: right * zoom, width: (w - right) * zoom }} />
        {ticks(edges, rtl, zoom).map(({ x, label }) => (
          <span key={x} className={label ? 'ruler-number' : 'ruler-tick'} style={{ left: x * zoom }}>
            {label}
          </span>
        ))}
        {handle('marginLeft', 'الهامش', 'edge', turned ? right : left)}
        {handle('marginRight', 'الهامش', 'edge', turned ? left : right)}
        {block.hasMarkers && (
          <>
            {handle(
              'textIndent',
              'مسافة السطر الأول',
              'first-line',
              markerPlace(edges, rtl, shown.indent + shown.textIndent),
            )}
            {handle('indent', 'المسافة البادئة', 'indent', markerPlace(edges, rtl, shown.indent))}
          </>
        )}
      </div>
    </div>
  )
}

/** Keeps the scale over the page, wherever that stands in its workspace. */
function useOverPage(editor: Editor, scale: RefObject<HTMLElement | null>): void {
  // A layout effect runs before the browser paints, so the scale is not seen at a wrong place
  // first.
  useLayoutEffect(() => {
    const page = editor.view.dom
    const place = () => {
      const element = scale.current
      if (!element?.parentElement) return
      // Both edges are measured in the window, so their difference is the offset within the ruler:
      // a page at 340 and a ruler at 100 give 240px.
      const left = page.getBoundingClientRect().left - element.parentElement.getBoundingClientRect().left
      element.style.left = `${left}px`
    }
    place()
    const sizes = new ResizeObserver(place)
    // The page's room alone grows with the zoom, and by its border for margin cards.
    for (const element of [page, page.closest('.page-room'), scale.current?.parentElement])
      if (element) sizes.observe(element, { box: 'border-box' })
    // Scroll events of inner elements do not bubble, so only a capturing listener on the document
    // hears them. Its removal must name the same capture flag.
    document.addEventListener('scroll', place, { capture: true, passive: true })
    return () => {
      sizes.disconnect()
      document.removeEventListener('scroll', place, { capture: true })
    }
  }, [editor, scale])
}
