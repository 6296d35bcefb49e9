// A slide in a list. It takes its room at once, and is drawn only while it is in view or near it.

import { useDeferredValue, useLayoutEffect, useRef, useState } from 'react'
import type { DeckTheme, SlideData } from '../model'
import { SlideView } from './render'
import type { Stage } from './size'
import './stage.css'

interface ThumbnailProps {
  slide: SlideData
  theme: DeckTheme
  stage: Stage
  width: number
  number: number
  isPale?: boolean
}

const watchers = new Map<Element, (near: boolean) => void>()
let observer: IntersectionObserver | undefined

function watch(element: Element, tell: (near: boolean) => void): () => void {
  observer ??= new IntersectionObserver(
    entries => {
      for (const { target, isIntersecting } of entries) watchers.get(target)?.(isIntersecting)
    },
    { scrollMargin: '200px 0px' },
  )
  watchers.set(element, tell)
  observer.observe(element)
  return () => {
    watchers.delete(element)
    observer?.unobserve(element)
  }
}

export function Thumbnail({ slide, theme, stage, width, number, isPale = slide.hidden }: ThumbnailProps) {
  const place = useRef<HTMLDivElement>(null)
  const [near, setNear] = useState(false)
  const drawn = useDeferredValue(slide) // a key or a stroke is painted on the stage first
  useLayoutEffect(() => watch(place.current as Element, setNear), [])
  return (
    <div
      ref={place}
      className={isPale ? 'slide-thumb pale-slide' : 'slide-thumb'}
      style={{ width, height: (width * stage.h) / stage.w }}
      aria-hidden="true"
    >
      {near && <SlideView slide={drawn} theme={theme} width={width} number={number} inkRuns />}
    </div>
  )
}
