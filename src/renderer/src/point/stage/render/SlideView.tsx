// The one drawing of a slide and of its elements, at any width. A zoom draws a slide in turn, so it stands here too.

import { type ComponentType, type CSSProperties, Fragment, memo, type ReactNode, use, useMemo } from 'react'
import {
  background,
  type DeckTheme,
  type ElementKind,
  MASTER_ID,
  type SlideData,
  type SlideElement,
  STAGE_H,
  slideGround,
  textKind,
  WIDE_STAGE_W,
} from '../../model'
import { deckDir } from '../../text/direction'
import { CameraView } from './CameraView'
import { OwnBackground, SlideContext, type SlideSettings, ZoomTargets } from './context'
import { effectFilter, isFilled } from './elementLook'
import { BoxView, InkView, type LayerProps, PictureView, ShapeView } from './figures'
import { withInkRuns } from './inkRuns'
import { MediaView } from './MediaView'
import { TableView } from './TableView'
import { TextLayer } from './TextLayer'
import './slide.css'

export interface ElementViewProps extends LayerProps {
  prompts?: boolean
  /** An editor, in place of the words or the table. */
  children?: ReactNode
  /** What animations have done to it; laid over the frame's own style. */
  motion?: CSSProperties
}

export interface SlideViewProps extends Pick<SlideSettings, 'number' | 'live'> {
  slide: SlideData
  theme: DeckTheme
  width: number // px on screen
  prompts?: boolean // of empty placeholders
  className?: string
  style?: CSSProperties
  /** In place of the plain drawing of each element. */
  render?: (el: SlideElement) => ReactNode
  /** Plain strokes are drawn together, past `render`: much faster where there are many. */
  inkRuns?: boolean
  /** Above the elements, in stage px. */
  children?: ReactNode
}

/**
 * A new element kind does not compile until it has a layer here. `ZoomView` can be named before
 * its place in the file because function declarations are hoisted.
 */
const LAYERS: Record<ElementKind, ComponentType<LayerProps>> = {
  text: BoxView,
  shape: ShapeView,
  image: PictureView,
  ink: InkView,
  table: TableView,
  media: MediaView,
  camera: CameraView,
  zoom: ZoomView,
}

/**
 * With `memo` an element is drawn again only when a prop or the context changes, so callers should
 * keep `el`, `theme` and `motion` the same objects while nothing has changed. Fresh `children`
 * defeat it.
 */
export const ElementView = memo(function ElementView({
  el,
  theme,
  prompts,
  children,
  motion,
}: ElementViewProps) {
  const { printing } = use(SlideContext)
  const Layer = LAYERS[el.kind]
  // `motion` is spread after the frame, so a transform in it replaces the rotation and has to
  // include it. The filter is joined instead: the element's own effect first, then that of the
  // animation, since either would otherwise wipe out the other.
  const frame: CSSProperties = {
    left: el.x,
    top: el.y,
    width: el.w,
    height: el.h,
    transform: el.rot ? `rotate(${el.rot}deg)` : undefined,
    ...motion,
    filter: [effectFilter(el, theme), motion?.filter].filter(Boolean).join(' ') || undefined,
  }
  // This way neither `prompts` nor `children` are drawn.
  if (printing && frame.filter) return <PrintedEffect el={el} theme={theme} frame={frame} />
  return (
    <div className="slide-el" data-el={el.id} style={frame}>
      {el.kind === 'table' && children ? children : <Layer el={el} theme={theme} />}
      {textKind(el) && (
        <TextLayer el={el} theme={theme} prompts={prompts}>
          {children}
        </TextLayer>
      )}
    </div>
  )
})

/** What stands under a filter is printed as a picture, so the words are drawn over it, where they stay text. */
function PrintedEffect({ el, theme, frame }: LayerProps & { frame: CSSProperties }) {
  // Two boxes lie on the same frame. The lower one carries the filter, and holds the words only
  // when the element is not filled, so that the effect is made from them too. The upper one has no
  // filter and repeats the words, or the whole table.
  const Layer = LAYERS[el.kind]
  const words = textKind(el) && <TextLayer el={el} theme={theme} />
  return (
    <>
      <div className="slide-el" style={frame}>
        <Layer el={el} theme={theme} />
        {!isFilled(el) && words}
      </div>
      <div className="slide-el" style={{ ...frame, filter: undefined }}>
        {el.kind === 'table' ? <Layer el={el} theme={theme} /> : words}
      </div>
    </>
  )
}

export const SlideView = memo(function SlideView(props: SlideViewProps) {
  const { slide, theme, width, prompts, className, style, render, number, live, children } = props
  const around = use(SlideContext)
  // With neither `number` nor `live` given, the surrounding settings pass through untouched, which
  // `ZoomView` relies on for its depth. Otherwise a missing `live` becomes false rather than
  // inherited, and depth starts at 1. The memo keeps the object the same, so that readers of the
  // context are not drawn again for nothing.
  const settings = useMemo(() => {
    if (number === undefined && live === undefined) return around
    return { ...around, number: number ?? around.number, live: live ?? false, depth: around.depth ?? 1 }
  }, [around, number, live])
  const { stageW = WIDE_STAGE_W, master = [], backings, hideInk } = around
  // Elements keep their stage coordinates and the whole stage is scaled: 640 px for a stage 1280
  // wide gives 0.5.
  const scale = width / stageW
  const isShown = (el: SlideElement) => !el.hide && !(hideInk && el.kind === 'ink')
  const design = backings?.get(slide.fileLayout)?.els ?? []
  // The layout's elements come first and the master's lie over them, both below the slide's own.
  // They do not go through `render`, so what a caller wraps around elements, such as click
  // handling, does not reach them. The master slide itself gets nothing behind it.
  const behind = slide.hideMaster || slide.id === MASTER_ID ? [] : [...design, ...master].filter(isShown)
  const shown = slide.els.filter(isShown)
  const { bg, backdrop } = slideGround(slide, backings)
  // The key sits on a fragment because the node that `render` returns need not have one.
  const draw = (el: SlideElement) => (
    <Fragment key={el.id}>
      {render ? render(el) : <ElementView el={el} theme={theme} prompts={prompts} />}
    </Fragment>
  )

  return (
    <div
      className={className ? `slide-frame ${className}` : 'slide-frame'}
      style={{ width, height: STAGE_H * scale, ...style }}
    >
      <div
        className="slide-stage"
        dir={deckDir(around)}
        translate="no"
        style={{
          width: stageW,
          height: STAGE_H,
          transform: `scale(${scale})`,
          background: background(theme, bg),
        }}
      >
        {backdrop && <img className="slide-fill" src={backdrop} alt="" draggable={false} />}
        {theme.band && <div className="slide-band" style={{ background: theme.accent }} />}
        <SlideContext value={settings}>
          <OwnBackground value={bg}>
            {behind.length > 0 && (
              <div className="slide-master" aria-hidden="true">
                {behind.map(el => (
                  <ElementView key={el.id} el={el} theme={theme} />
                ))}
              </div>
            )}
            {props.inkRuns ? withInkRuns(shown, draw) : shown.map(draw)}
            {children}
          </OwnBackground>
        </SlideContext>
      </div>
    </div>
  )
})

export function ZoomView({ el, theme }: LayerProps) {
  const around = use(SlideContext)
  const slides = use(ZoomTargets)
  // Counted from 1, so a target that is not found gives 0, which the check below takes as missing.
  const number = slides.findIndex(slide => slide.id === el.target) + 1
  const depth = around.depth ?? 0
  // A slide inside a zoom is never live, so its media stay still pictures. `SlideView` is called
  // below without `number` and `live` so that it takes these settings as they are.
  const inside = useMemo(
    () => ({ ...around, number, live: false, depth: depth + 1 }),
    [around, number, depth],
  )
  // The depth limit ends what would go on forever when slides zoom to each other or to themselves.
  // From depth 1, a zoom draws its slide at depth 2, and a zoom in there shows just the number. A
  // missing target shows a question mark.
  if (!number || depth > 1) return <div className="slide-zoom missing">{number || '?'}</div>
  return (
    <div className="slide-zoom" inert>
      <SlideContext value={inside}>
        <SlideView slide={slides[number - 1]} theme={theme} width={el.w} />
      </SlideContext>
    </div>
  )
}
