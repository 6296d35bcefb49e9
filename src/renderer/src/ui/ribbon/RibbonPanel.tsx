// The panel under a ribbon's tabs: its groups shrink in steps until they fit the window.

import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { TRANSLATED } from '../../i18n'
import { shrinkToFit } from './fit'
import { ribbonKeys } from './ribbonKeys'

interface RibbonPanelProps {
  /** The chosen tab, with anything else whose change adds or removes groups. */
  content: string
  label?: string
  children: ReactNode
}

export function RibbonPanel({ content, label, children }: RibbonPanelProps) {
  const panel = useRef<HTMLDivElement>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: other content needs another fit
  useLayoutEffect(() => {
    if (panel.current) shrinkToFit(panel.current)
  }, [content])

  useLayoutEffect(() => {
    const element = panel.current
    if (!element) return
    let width = element.clientWidth
    const refit = () => shrinkToFit(element)
    const sizes = new ResizeObserver(() => {
      // The fit itself changes sizes too. A group grows when its gallery gains a picture.
      if (element.clientWidth === width && element.scrollWidth <= width) return
      width = element.clientWidth
      refit()
    })
    const watch = () => {
      sizes.disconnect()
      for (const each of [element, ...element.children]) sizes.observe(each)
    }
    watch()
    // A contextual tab has other groups for another object.
    const groups = new MutationObserver(() => {
      refit()
      watch()
    })
    groups.observe(element, { childList: true })
    window.addEventListener(TRANSLATED, refit)
    void document.fonts?.ready.then(refit)
    return () => {
      sizes.disconnect()
      groups.disconnect()
      window.removeEventListener(TRANSLATED, refit)
    }
  }, [])

  return (
    <div
      className="rb-panel"
      role="tabpanel"
      aria-label={label}
      ref={panel}
      data-fit=""
      onKeyDown={ribbonKeys}
    >
      {children}
    </div>
  )
}
