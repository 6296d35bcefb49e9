// The tiles of the Home section: a new document from a blank or a template, or one from a file.

import { useState } from 'react'
import { tr } from '../../i18n'
import type { DocKind } from '../../lib/apps'
import { Icon } from '../../ui'
import type { AppStart, StartTemplate } from '../registry'

/**
 * Draws the section for new documents and remembers whether it is folded. The fold state is read
 * from storage once, then lives in the component and is written back on each click. Templates come
 * with `start`; while that is null the heading stands alone, without tiles or the link to more
 * templates. Clicks on tiles are passed up, as nothing is created here.
 */
const NEW_COLLAPSED = 'quorvel.home.newCollapsed'
/** px across a template's picture. */
const THUMB_WIDTH: Record<DocKind, number> = { word: 104, sheet: 142, point: 142 }

function readCollapsed(): boolean {
  try {
    // Only '1' means folded, so the section is open when nothing has been stored yet.
    return localStorage.getItem(NEW_COLLAPSED) === '1'
  } catch {
    return false // storage is unreliable: the tiles show
  }
}

interface NewTilesProps {
  app: DocKind
  start: AppStart | null // null while it loads
  onPick: (template: StartTemplate) => void
  onMore: () => void
  onBrowse: () => void
}

export function NewTiles({ app, start, onPick, onMore, onBrowse }: NewTilesProps) {
  // The function itself is passed, not its result, so storage is read at mounting and not on every
  // render.
  const [collapsed, setCollapsed] = useState(readCollapsed)
  const toggle = () => {
    setCollapsed(!collapsed)
    try {
      // `collapsed` still holds the value from before the click here. Opening a folded section
      // therefore finds true and stores '0'.
      localStorage.setItem(NEW_COLLAPSED, collapsed ? '0' : '1')
    } catch (error) {
      // The state was set before the attempt, so the click takes effect even when it can't be
      // stored; it just isn't remembered.
      console.error('[storage]', error)
    }
  }

  // Names what a click will do, not the present state, which `aria-expanded` tells.
  const fold = tr(collapsed ? 'إظهار الجديد' : 'إخفاء الجديد')
  return (
    <section className="new">
      <div className="new-head">
        <button
          type="button"
          className="icon-btn"
          aria-expanded={!collapsed}
          aria-label={fold}
          title={fold}
          onClick={toggle}
        >
          <Icon name={collapsed ? 'chevron-end' : 'chevron-down'} size={14} />
        </button>
        <h2>{tr('جديد')}</h2>
        {start && (
          <button type="button" className="link-btn" onClick={onMore}>
            {tr('المزيد من القوالب')}
          </button>
        )}
      </div>
      {!collapsed && <Tiles app={app} start={start} onPick={onPick} onBrowse={onBrowse} />}
    </section>
  )
}

interface TilesProps {
  app: DocKind
  start: AppStart | null
  onPick: (template: StartTemplate) => void
  onBrowse: () => void
}

/**
 * Mounted only while the section is unfolded, so a folded one draws no pictures. The tile for
 * opening a file waits for `start` as well, and comes after the templates. Word's narrower
 * pictures go with the plain `tiles` class, the 142 px ones with `wide`.
 */
function Tiles({ app, start, onPick, onBrowse }: TilesProps) {
  return (
    <div className={app === 'word' ? 'tiles' : 'tiles wide'}>
      {start?.tiles.map(template => (
        <button
          key={template.id}
          type="button"
          className="tile"
          title={tr(template.description)}
          onClick={() => onPick(template)}
        >
          <span className="tile-picture">
            <start.Thumb template={template} width={THUMB_WIDTH[app]} />
            {template.blank && <Icon name="plus" size={28} />}
          </span>
          <span className="tile-title">{tr(template.title)}</span>
        </button>
      ))}
      {start && (
        <button type="button" className="tile" onClick={onBrowse}>
          <span className="tile-picture">
            <Icon name="folder-open" size={32} />
          </span>
          <span className="tile-title">{tr('فتح ملف')}</span>
        </button>
      )}
    </div>
  )
}
