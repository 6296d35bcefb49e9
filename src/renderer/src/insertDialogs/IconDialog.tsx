// Picking an icon and its colour.

import { useState } from 'react'
import type { IconSpec } from '../drawing'
import { tr } from '../i18n'
import { Modal } from '../ui'
import { NEW_DRAWINGS } from './newDrawings'
import { useLoaded } from './useLoaded'
import './insertDialogs.css'

/**
 * Shows the icons that match a search, tinted with a chosen colour, and hands over the one that is
 * clicked. The icon set is a module of its own, imported through the loading hook, and both the
 * search and the pictures come from it. There is no submit step: a click builds the SVG with the
 * colour chosen at that moment and finishes.
 */
const loadIcons = () => import('./iconSet')

export function IconDialog({ onDone, onClose }: { onDone: (spec: IconSpec) => void; onClose: () => void }) {
  const [query, setQuery] = useState('')
  const [color, setColor] = useState(NEW_DRAWINGS.icon.color)
  const { state, value: set } = useLoaded(loadIcons)
  // Undefined until the set has loaded, which is not the same as an empty list: the hint that
  // nothing matches appears only for a search that ran and found none.
  const names = set?.findIcons(query)

  return (
    <Modal wide title="أيقونات" onClose={onClose}>
      <div className="dialog-tools">
        <input
          className="icon-search"
          dir="ltr"
          autoFocus
          aria-label={tr('بحث في الأيقونات')}
          placeholder={tr('بحث بالإنجليزية: star, home, phone')}
          value={query}
          onChange={event => setQuery(event.target.value)}
        />
        <label className="check">
          {tr('اللون')}
          <input type="color" value={color} onChange={event => setColor(event.target.value)} />
        </label>
      </div>
      <div className="pick-grid icon-grid" style={{ color }}>
        {set &&
          names?.map(name => {
            const Picture = set.ICON_SET[name]
            // The button's picture takes its colour from the grid's style, but the inserted SVG
            // stands alone and is given the colour itself.
            const pick = () => onDone({ kind: 'icon', name, color, svg: set.iconSvg(name, color) })
            return (
              <button key={name} type="button" title={name} aria-label={name} onClick={pick}>
                <Picture size={26} strokeWidth={1.6} />
              </button>
            )
          })}
        {names?.length === 0 && <p className="hint">{tr('لا توجد أيقونة بهذا الاسم.')}</p>}
        {state === 'failed' && <p className="form-error">{tr('حدث خطأ غير متوقع. حاول مرة أخرى.')}</p>}
      </div>
    </Modal>
  )
}
