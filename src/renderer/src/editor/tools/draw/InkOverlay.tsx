// The clear sheet over the pages that takes the pen and the eraser.

import type { Editor } from '@tiptap/core'
import { type PointerEvent, useEffect } from 'react'
import { liveStroke, placesPassed } from '../../../ink'
import { type DragEnd, useDrag } from '../../../lib/drag'
import { eraseAt, type InkTool, placeStroke, replayStrokes } from '../../draw'
import './draw.css'

const NO_PAGES = 'الحبر يُكتب على الصفحات فقط. اختر «تخطيط الطباعة» من تبويب «عرض».'
const NO_PARAGRAPH = 'لم يُحفظ الحبر: لا تبدأ في هذه الصفحة فقرة يرتبط بها.'

interface OverlayProps {
  editor: Editor
  tool: InkTool
  toast: (text: string) => void
}

function measure(overlay: HTMLElement) {
  const { left, top, width } = overlay.getBoundingClientRect()
  return { left, top, zoom: width / overlay.offsetWidth || 1 }
}

/** As large as the window and a layer of its own, so that no page is painted anew while the pen moves. */
function openLiveLayer(overlay: HTMLElement): SVGElement {
  const { left, top, zoom } = measure(overlay)
  const layer = document.createElementNS('http://www.w3.org/2000/svg', 'svg')
  const x = Math.max(0, -left / zoom)
  const y = Math.max(0, -top / zoom)
  const w = Math.min(innerWidth / zoom, overlay.offsetWidth - x)
  const h = Math.min(innerHeight / zoom, overlay.offsetHeight - y)
  layer.setAttribute('viewBox', `${x} ${y} ${w} ${h}`)
  layer.style.cssText = `left: ${x}px; top: ${y}px; width: ${w}px; height: ${h}px`
  return overlay.appendChild(layer)
}

export function InkOverlay({ editor, tool, toast }: OverlayProps) {
  const startDrag = useDrag()
  if (tool.type === 'select' || !editor.isEditable) return null

  const begin = (press: PointerEvent<HTMLElement>) => {
    if (press.button !== 0) return
    press.preventDefault()
    if (!editor.view.hasFocus()) editor.view.focus() // for undo
    const { currentTarget: overlay, timeStamp: start } = press
    const layer = tool.type === 'pen' ? openLiveLayer(overlay) : null
    /** x and y in turn, px of the overlay at zoom 1: the pages may scroll under the pen. */
    const points: number[] = []

    const follow = (event: globalThis.PointerEvent) => {
      const { left, top, zoom } = measure(overlay)
      for (const { clientX, clientY } of placesPassed(event)) {
        const [x, y] = [(clientX - left) / zoom, (clientY - top) / zoom]
        if (tool.type === 'eraser') eraseAt(editor, clientX, clientY)
        else if (x !== points.at(-2) || y !== points.at(-1)) points.push(x, y)
      }
      if (tool.type === 'pen' && layer) layer.innerHTML = liveStroke(tool.pen, points)
    }
    const end = (how: DragEnd) => {
      if (tool.type === 'pen' && points.length > 2 && how !== 'givenUp') {
        const { left, top, zoom } = measure(overlay)
        const inWindow = points.map((value, i) => value * zoom + (i % 2 ? top : left))
        const took = Math.round(performance.now() - start)
        overlay.style.pointerEvents = 'none' // the text under the pen is found by what the pointer would hit
        const isPlaced = placeStroke(editor, inWindow, tool.pen, took, tool.toShape)
        overlay.style.pointerEvents = ''
        if (!isPlaced) toast(editor.storage.pagination.paused ? NO_PAGES : NO_PARAGRAPH)
      }
      // A frame later: the picture that takes its place has to load first.
      requestAnimationFrame(() => setTimeout(() => layer?.remove()))
    }
    startDrag(press, { onMove: follow, onEnd: end })
    follow(press.nativeEvent)
  }
  return <div className="ink-overlay" data-tool={tool.type} onPointerDown={begin} />
}

export function InkReplay({ editor, onDone }: { editor: Editor; onDone: () => void }) {
  useEffect(() => replayStrokes(editor, onDone), [editor, onDone])
  return null
}
