// The clear sheet over the pages that takes the pen and the eraser.

import type { Editor } from '@tiptap/core'
import { type PointerEvent, useEffect, useRef } from 'react'
import { liveStroke, placesPassed } from '../../../ink'
import { eraseAt, type InkTool, placeStroke, replayStrokes } from '../../draw'
import './draw.css'

const NO_PAGES = 'الحبر يُكتب على الصفحات فقط. اختر «تخطيط الطباعة» من تبويب «عرض».'
const NO_PARAGRAPH = 'لم يُحفظ الحبر: لا تبدأ في هذه الصفحة فقرة يرتبط بها.'

interface Gesture {
  pointerId: number
  start: number
  /** x and y in turn, px of the overlay at zoom 1: the pages may scroll under the pen. */
  points: number[]
}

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
  const gesture = useRef<Gesture | null>(null)
  const live = useRef<SVGElement | null>(null)
  if (tool.type === 'select' || !editor.isEditable) return null

  const follow = (event: PointerEvent<HTMLElement>) => {
    if (gesture.current?.pointerId !== event.pointerId) return
    const { points } = gesture.current
    const { left, top, zoom } = measure(event.currentTarget)
    for (const { clientX, clientY } of placesPassed(event.nativeEvent)) {
      const [x, y] = [(clientX - left) / zoom, (clientY - top) / zoom]
      if (tool.type === 'eraser') eraseAt(editor, clientX, clientY)
      else if (x !== points.at(-2) || y !== points.at(-1)) points.push(x, y)
    }
    if (tool.type === 'pen' && live.current) live.current.innerHTML = liveStroke(tool.pen, points)
  }

  const begin = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0 || gesture.current) return
    event.preventDefault()
    if (!editor.view.hasFocus()) editor.view.focus() // for undo
    event.currentTarget.setPointerCapture(event.pointerId)
    gesture.current = { pointerId: event.pointerId, start: event.timeStamp, points: [] }
    if (tool.type === 'pen') live.current = openLiveLayer(event.currentTarget)
    follow(event)
  }

  const end = ({ pointerId, timeStamp, currentTarget: overlay }: PointerEvent<HTMLElement>) => {
    if (gesture.current?.pointerId !== pointerId) return
    const { points, start } = gesture.current
    const layer = live.current
    gesture.current = live.current = null
    if (tool.type === 'pen' && points.length > 2) {
      const { left, top, zoom } = measure(overlay)
      const inWindow = points.map((value, i) => value * zoom + (i % 2 ? top : left))
      overlay.style.pointerEvents = 'none' // the text under the pen is found by what the pointer would hit
      const isPlaced = placeStroke(editor, inWindow, tool.pen, Math.round(timeStamp - start), tool.toShape)
      overlay.style.pointerEvents = ''
      if (!isPlaced) toast(editor.storage.pagination.paused ? NO_PAGES : NO_PARAGRAPH)
    }
    // A frame later: the picture that takes its place has to load first.
    requestAnimationFrame(() => setTimeout(() => layer?.remove()))
  }

  return (
    <div
      className="ink-overlay"
      data-tool={tool.type}
      onPointerDown={begin}
      onPointerMove={follow}
      onPointerUp={end}
      onPointerCancel={end}
    />
  )
}

export function InkReplay({ editor, onDone }: { editor: Editor; onDone: () => void }) {
  useEffect(() => replayStrokes(editor, onDone), [editor, onDone])
  return null
}
