// The inside of a floating object: its picture, or the control that its kind has.

import { type CSSProperties, memo, useId, useMemo, useState, useSyncExternalStore } from 'react'
import { loadedWorld, onWorldLoaded } from '../../../drawing/charts'
import { tr } from '../../../i18n'
import { type InkSpec, inkSvg } from '../../../ink'
import { type ObjectBodyProps, type SheetController, useController, useWatch } from '../../commands'
import type { SheetObject } from '../../model/records'
import { activeTheme } from '../../model/theme'
import { objectPicture } from '../../objects'

export const controlOf = ({ lists }: SheetController, { kind }: SheetObject) =>
  lists.objectControls.find(control => control.kind === kind)

export function turnOf({ rot, flipH, flipV }: SheetObject): CSSProperties | undefined {
  if (!rot && !flipH && !flipV) return
  return { transform: `rotate(${rot ?? 0}deg) scale(${flipH ? -1 : 1}, ${flipV ? -1 : 1})` }
}

export const ObjectBody = memo(({ id, object, zoom }: ObjectBodyProps & { zoom: number }) => {
  const View = controlOf(useController(), object)?.View
  if (object.kind === 'ink') return <Stroke object={object} />
  if (!View) return object.chart ? <ChartPicture object={object} /> : <StillPicture object={object} />
  return (
    <div
      className="object-control"
      dir={document.dir}
      style={{ width: object.w, height: object.h, zoom, ...turnOf(object) }}
    >
      <View id={id} object={object} />
    </div>
  )
})

/** Only a chart reads cells. Its picture stays the same text until something that it shows has changed. */
function ChartPicture({ object }: { object: SheetObject }) {
  const { sheet, calc } = useController()
  useWatch(({ version }) => [version, activeTheme()])
  const world = useSyncExternalStore(onWorldLoaded, loadedWorld)
  const src = objectPicture(object, sheet, calc)
  if (object.kind === 'map' && !world) return null
  return <Picture object={object} src={src} />
}

/** As markup: for each SVG picture the browser builds a document, which is slow with hundreds of strokes. */
function Stroke({ object }: { object: SheetObject }) {
  const { spec, w, h } = object
  // Safe as markup: the layer's records are cleaned, and `inkSvg` strips the pen's colour.
  const markup = inkSvg(spec as InkSpec, w, h, useId())
  return <div className="object-stroke" style={turnOf(object)} dangerouslySetInnerHTML={{ __html: markup }} />
}

function StillPicture({ object }: { object: SheetObject }) {
  const { sheet, calc } = useController()
  const theme = useWatch(() => object.kind === 'drawing' && activeTheme())
  // biome-ignore lint/correctness/useExhaustiveDependencies: a move makes a new record, but no new picture
  const src = useMemo(() => objectPicture(object, sheet, calc), [object.src, object.spec, theme])
  return <Picture object={object} src={src} />
}

function Picture({ object, src }: { object: SheetObject; src: string | null }) {
  const [broken, setBroken] = useState<string | null>(null)
  if (!src || src === broken) return <div className="object-broken">{tr('تعذّر عرض هذا الكائن')}</div>
  return (
    <img
      src={src}
      alt={object.alt ?? ''}
      translate="no"
      draggable={false}
      style={turnOf(object)}
      onError={() => setBroken(src)}
    />
  )
}
