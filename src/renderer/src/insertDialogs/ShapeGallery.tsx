// The gallery of shapes in a ribbon's menu, by groups.

import { type DrawingShape, SHAPES } from '../drawing'
import { tr, trAs } from '../i18n'
import './insertDialogs.css'

const GROUPS = [...new Set(SHAPES.map(({ group }) => group))].map(name =>
  SHAPES.filter(({ group }) => group === name),
)

// Paths have parts of a fixed size, such as corners and arrowheads: they are drawn at a shape's real size.
const WIDTH = 72
const HEIGHT = 56

export function ShapeGallery({ onPick }: { onPick: (id: string) => void }) {
  const button = ({ id, label, open, path }: DrawingShape) => (
    <button
      key={id}
      type="button"
      title={tr(label)}
      aria-label={tr(label)}
      data-ar={label}
      onClick={() => onPick(id)}
    >
      <svg viewBox={`-4 -4 ${WIDTH + 8} ${HEIGHT + 8}`} aria-hidden="true">
        <path className={open ? 'open' : undefined} d={path(WIDTH, HEIGHT)} />
      </svg>
    </button>
  )
  return (
    <div className="shape-gallery">
      {GROUPS.map(shapes => (
        <section key={shapes[0].group}>
          <div className="menu-title">{trAs(shapes[0].group, shapes[0].groupEn)}</div>
          <div className="pick-grid">{shapes.map(button)}</div>
        </section>
      ))}
    </div>
  )
}
