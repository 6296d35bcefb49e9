// Links on paper that stays on a screen: in a PDF, lines of contents and cross-references lead to what they name.

import type { Editor } from '@tiptap/core'
import { findBookmark } from '../../editor/insert'
import { listedAt } from '../../editor/paragraph'
import { placesOf } from '../../editor/positions/objectPositions'

interface Area {
  top: number // px on the sheet, as are the others
  left: number
  width: number
  height: number
}

/** While the page is printed, see-through links lie over the text: the text itself stays as the editor has it. */
export async function withPrintLinks<T>(editor: Editor | null, print: () => Promise<T>): Promise<T> {
  const layer = editor && linkLayer(editor)
  try {
    return await print()
  } finally {
    layer?.remove()
  }
}

function linkLayer(editor: Editor): HTMLElement | null {
  const { view, state } = editor
  const sheet = view.dom.closest<HTMLElement>('.page-sheet')
  if (!sheet) return null
  const around = sheet.getBoundingClientRect()
  const zoom = around.width / sheet.offsetWidth || 1
  const step = Number.parseFloat(getComputedStyle(sheet).getPropertyValue('--page-step'))
  const layer = document.createElement('div')
  layer.className = 'print-links'
  const add = ({ top, left, width, height }: Area) => {
    const link = document.createElement('a')
    // On paper the pages follow each other without a gap.
    const page = Math.floor(top / step)
    link.style.top = `calc(${page} * var(--page-step) + ${top - page * step}px)`
    Object.assign(link.style, { left: `${left}px`, width: `${width}px`, height: `${height}px` })
    layer.append(link)
    return link
  }
  const areaOf = (dom: Node | null): Area | null => {
    if (!(dom instanceof Element)) return null
    const { top, left, width, height } = dom.getBoundingClientRect()
    return {
      top: (top - around.top) / zoom,
      left: (left - around.left) / zoom,
      width: width / zoom,
      height: height / zoom,
    }
  }
  const targets = new Map<number, string>()
  /** The name of a place in the text. */
  const targetAt = (pos: number, name = `place-${pos}`): string => {
    if (!targets.has(pos)) {
      const { top, left } = view.coordsAtPos(pos)
      add({ top: (top - around.top) / zoom, left: (left - around.left) / zoom, width: 1, height: 1 }).id =
        name
      targets.set(pos, name)
    }
    return targets.get(pos)!
  }
  const lead = (dom: Node | null, pos: number) => {
    const area = areaOf(dom)
    if (area) add(area).href = `#${targetAt(pos)}`
  }

  for (const { node, pos } of placesOf(state.doc, 'bookmark')) targetAt(pos, String(node.attrs.name))
  for (const { node, pos } of placesOf(state.doc, 'tableOfContents')) {
    const listed = listedAt(editor, () => pos).filter(
      ({ level }) => level <= (Number(node.attrs.levels) || 3),
    )
    const contents = view.nodeDOM(pos)
    if (!(contents instanceof Element)) continue
    contents.querySelectorAll('.toc-row').forEach((row, i) => {
      if (listed[i]) lead(row, listed[i].pos + 1)
    })
  }
  for (const { node, pos } of placesOf(state.doc, 'crossRef')) {
    const target = findBookmark(state.doc, node.attrs.target)
    if (target) lead(view.nodeDOM(pos), target.pos)
  }
  sheet.append(layer)
  return layer
}
