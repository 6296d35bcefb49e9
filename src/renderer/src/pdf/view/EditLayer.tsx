// What lies over a page's drawing: covers, changed and new things, and the places that can be edited.

import type { PDFPageProxy } from 'pdfjs-dist'
import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type SyntheticEvent,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { english } from '../../i18n'
import { isOtherTextAt, type PageContent } from '../model/analysis'
import { cellAround } from '../model/cells'
import { isAdded, isNewText } from '../model/edits'
import { type Box, toPdfRect } from '../model/geometry'
import { printedWidth } from '../model/lineFrame'
import { emptyField, fieldOf, isRtlBeside, linesIn, newTextAt } from '../model/newText'
import { coverOf } from '../model/overlay'
import { grownBox } from '../model/placing'
import { writingPlaces } from '../model/writingPlaces'
import { arrowGrowth, arrowWay } from './arrowWay'
import { boxStyle } from './boxStyle'
import { ChosenTools } from './ChosenTools'
import { shownBox } from './draw'
import { EditedPicture } from './EditedPicture'
import type { DrawingHolder, PdfPageProps } from './PdfPage'
import { PictureThing } from './PictureThing'
import { TextEditor } from './TextEditor'
import { TextThing } from './TextThing'
import { placeWords, type Thing, useDragged } from './thing'
import { useKeptFocus } from './useKeptFocus'
import { useTextEditing } from './useTextEditing'
import { type Blocks, type Placed, useThings } from './useThings'

interface EditLayerProps extends PdfPageProps {
  page: PDFPageProxy | null
  content: PageContent | null
  isDrawn: boolean
  holder: DrawingHolder
  gone: ReadonlySet<string> // the edits whose old lines and pictures the drawing leaves out
  moved: ReadonlyMap<string, string> // by the keys of their edits, the page's pictures as their new places show them
}

const NO_BLOCKS: Blocks = { texts: [], images: [], fields: [] }

/**
 * Works in page units throughout: the root element is scaled by the zoom, and what the pointer
 * tells in pixels is divided by it. Keys are handled once, on the root, which finds the thing
 * meant by its data-thing attribute.
 */
export function EditLayer(props: EditLayerProps) {
  const { index, width, height, zoom, mode, readOnly, edits, page, content, isDrawn, holder, gone, moved } =
    props
  const root = useRef<HTMLDivElement>(null)
  const [chosen, choose] = useState<string | null>(null)
  const { dragged, move, resize, nudge, settle } = useDragged(zoom)
  const interactive = mode === 'edit' && !readOnly
  // Leaving edit mode drops the choice, so that coming back does not show handles on a picture
  // chosen earlier.
  useEffect(() => {
    if (!interactive) choose(null)
  }, [interactive])

  const box = useMemo(() => page && shownBox(page), [page])
  // Texts and pictures get their rectangle in PDF coordinates beside their box on the page; fields
  // go on as they are. Until both page and content are there, all three lists are empty.
  const blocks = useMemo((): Blocks => {
    if (!content || !box) return NO_BLOCKS
    const withRect = <B extends Box>(block: B): Placed<B> => ({ block, rect: toPdfRect(box, block) })
    const { texts, images, fields } = content
    return { texts: texts.map(withRect), images: images.map(withRect), fields }
  }, [content, box])
  const lines = useMemo(() => blocks.texts.map(({ block }) => block), [blocks])
  // A function, because PdfPage replaces the canvas with each new drawing: the holder has to be
  // asked at the moment of use, and may have no canvas then.
  const drawnPage = () => ({ index, width, canvas: holder.current?.querySelector('canvas') ?? null, lines })

  const wanted = useRef<string>(undefined) // what keys have just made or left, or the pointer has taken hold of
  const left = useRef<string>(undefined) // the line that keys have ended last: from its field, Tab still goes on
  const text = useTextEditing({
    ...props,
    ...blocks,
    // Worked out only when asked for, since finding the ruled boxes compares every rule with every
    // level.
    printedPlaces: () => (content ? writingPlaces(content) : []),
    drawnPage,
    onLeft: (key, isNew) => {
      wanted.current = key
      left.current = key
      if (isNew) choose(key) // the arrows go on moving it
    },
  })
  const { editing } = text

  // Tab came from the last field of the page before, or back from the one after.
  const { entered, onFieldsEntered } = props
  // Has no dependency list and so runs after each render: a request that comes before the content
  // is read waits here until it can be met. It is reported as met even where the page has no
  // fields, and before the field is opened.
  useEffect(() => {
    const field = entered === 'next' ? blocks.fields[0] : blocks.fields.at(-1)
    if (!entered || !content || !interactive) return
    onFieldsEntered()
    if (field) text.open(text.textIn(field))
  })

  /** A press of Enter comes as a click in the middle of what is seen, without a pointer's count. */
  const onClick = (event: MouseEvent<HTMLElement>) => {
    const isKey = event.detail === 0
    // The rectangle is measured on screen, with the scale in it. At zoom 2, a click 300 px from
    // its left edge gives x = 150.
    const corner = event.currentTarget.getBoundingClientRect()
    const [x, y] = [(event.clientX - corner.left) / zoom, (event.clientY - corner.top) / zoom]
    // Outside the two modes that put something down, a click on the layer takes the choice back.
    // The hint about fixed text is only for a pointer that hit the layer itself, not one of its
    // children, and needs the page to have been read.
    if (readOnly || (mode !== 'add-text' && mode !== 'place')) {
      choose(null)
      const isBeside = event.target === event.currentTarget
      if (interactive && isBeside && !isKey && page && content) void tellFixedText(page, x, y)
      return
    }
    // What a key has placed is chosen at once, so that the arrows can move it. After a pointer's
    // click nothing is chosen here, and without a key from onPlace there is nothing to choose.
    if (mode === 'place') {
      const key = props.onPlace(index, x, y)
      if (!isKey || !key) return
      wanted.current = key
      return choose(key)
    }
    // The printed lines that fill a field: those that carry one themselves, and those that lie in
    // one. Together with the new texts they tell emptyField what is taken.
    const written = lines.filter(
      line => line.field || blocks.fields.some(field => linesIn(field, [line]).length),
    )
    const point = { x, y, w: 0, h: 0 }
    // Enter has no point of its own, only the middle of what is seen, so it goes by which field is
    // empty; a pointer goes by the field under it.
    const field = isKey
      ? emptyField(blocks.fields, [...edits.filter(isNewText), ...written])
      : fieldOf(blocks.fields, point)
    text.open(
      field
        ? text.textIn(field, isKey ? 0 : x)
        : newTextAt(index, x, y, boxAround(point), content?.writingLines, content?.tickBoxes),
    )
    props.onAddedText()
  }

  /** Text that a click does not open cannot be edited. */
  const tellFixedText = async (page: PDFPageProxy, x: number, y: number) => {
    if (await isOtherTextAt(page, [x, y], lines)) props.notifyFixedText()
  }

  /** The ruled box of a printed form, else what is printed on of the page. */
  const boxAround = (point: Box): Box => {
    const [from, to] = printedWidth(lines, width)
    // Without content, or where no ruled box surrounds the point, the box is as wide as the print
    // and as high as the page.
    return (
      (content && cellAround(point, content.rules, content.levels)) ?? {
        x: from,
        y: 0,
        w: to - from,
        h: height,
      }
    )
  }

  // An edit in gone needs no cover, as the drawing already lacks its old lines; the others hide
  // them under a patch of background until then.
  const covers = edits.flatMap(edit => {
    const cover = gone.has(edit.key) ? null : coverOf(edit)
    return cover ? [{ key: edit.key, ...cover }] : []
  })
  const areas = useThings({ props, box, blocks, moved, drawnPage, text, interactive, chosen, choose })
  const things = areas.map(({ thing }) => thing)
  const hold = useKeptFocus(root, things, wanted, !!editing)
  // Only areas of pictures have a src entry, even an empty one, so a chosen text gets no handles
  // or buttons.
  const chosenPicture = interactive && areas.find(area => 'src' in area && area.thing.key === chosen)?.thing

  /** Where the pointer or a key has it now. */
  const shown = (thing: Thing): Thing => (dragged?.key === thing.key ? { ...thing, box: dragged.box } : thing)
  // A thing that can be put elsewhere starts a drag; one that cannot is opened by the press
  // itself. That press is stopped here, so it neither moves the focus by default nor reaches
  // handlers further out.
  const grab = (thing: Thing) => (event: PointerEvent<HTMLElement>) => {
    if (!interactive) return
    if (thing.remove) wanted.current = thing.key // a picture: keys go on with it
    if (thing.put) return move(event, thing)
    event.preventDefault()
    event.stopPropagation()
    thing.open()
  }
  const thingAt = ({ target }: SyntheticEvent) => {
    const key = target instanceof HTMLElement && target.dataset.thing
    return interactive ? things.find(thing => thing.key === key) : undefined
  }
  /** Enter opens a thing; the blank key chooses it, and then the arrows move it, or make a picture larger or smaller. */
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const thing = thingAt(event)
    if (!thing) return
    const isChosen = thing.key === chosen
    // Read before left is cleared below. Only Tab and Escape clear it: the Shift of a Shift+Tab
    // arrives first as a key of its own and must not lose the line.
    const goesOn = event.key === 'Tab' && thing.key === left.current
    const places = goesOn ? text.placesAround(edits.find(({ key }) => key === thing.key)) : []
    const field = fieldOf(places, thing.box)
    if (event.key === 'Escape' || event.key === 'Tab') left.current = undefined
    // The order of the cases matters: moving and resizing come first and need a chosen thing with
    // put, then Tab to a neighbouring field, then choosing, letting go and removing.
    const way = isChosen && thing.put && arrowWay(event)
    const isPicture = chosenPicture && chosenPicture.key === thing.key
    const growth = isPicture && thing.put && arrowGrowth(event)
    if (way) nudge(thing, ({ x, y, w, h }) => ({ x: x + way[0], y: y + way[1], w, h }))
    else if (growth) nudge(thing, box => grownBox(box, growth))
    else if (field) {
      choose(null)
      text.goOn(field, event.shiftKey ? 'last' : 'next', places)
    } else if (event.key === ' ') choose(isChosen ? null : thing.key)
    else if (isChosen && event.key === 'Escape') choose(null)
    else if (isChosen && event.key === 'Delete' && thing.remove) {
      // Noted before the removal, while the thing is still there to be named.
      wanted.current = thing.key
      thing.remove()
    } else return
    event.preventDefault()
    event.stopPropagation()
  }
  // All printed lines but the thing's own, which would otherwise count as its own neighbour.
  const linesBeside = (key: string) => blocks.texts.flatMap(({ block }) => (block.id === key ? [] : block))
  // Ends a run of arrow presses when the key is let go, or when the focus leaves, since the key
  // may then be released elsewhere.
  const onSettle = (event: SyntheticEvent) => {
    const thing = thingAt(event)
    if (thing) settle(thing)
  }

  // An old line that has a cover but no field entry is not looked up, even if it lies within a
  // field; new text is.
  const field =
    editing && (!editing.cover || editing.field !== undefined) ? fieldOf(blocks.fields, editing) : undefined
  return (
    <div
      ref={root}
      className="pdf-layer"
      data-mode={readOnly ? 'read' : mode}
      style={{ width, height, transform: `scale(${zoom})`, '--zoom': zoom } as CSSProperties}
      onClick={onClick}
      onKeyDown={onKeyDown}
      onKeyUp={onSettle}
      onFocus={({ target }) => hold(target.dataset.thing ?? text.thing ?? chosen)}
      onBlur={event => {
        hold(null)
        onSettle(event)
      }}
    >
      {covers.map(({ key, box, background }) => (
        <div key={key} className="pdf-cover" style={{ ...boxStyle(box), background }} />
      ))}
      {/* The drawing leaves out the old lines already, and the page has yet to be read. */}
      {isDrawn && !content && (
        <EditedPicture
          edits={edits.filter(edit => !isAdded(edit))}
          gone={gone}
          moved={moved}
          width={width}
          scale={1}
        />
      )}
      {areas.map(area => {
        const { thing } = area
        const { key } = thing
        const isDragged = dragged?.key === key
        const isChosen = chosen === key
        // Only the chosen thing is described by its neighbours, from where it is being dragged to,
        // so the words follow each move.
        const place = isChosen ? placeWords(shown(thing).box, linesBeside(key)) : undefined
        const common = { thing: shown(thing), isChosen, place, onGrab: grab(thing) }
        if ('line' in area)
          return (
            <TextThing
              key={key}
              {...common}
              line={area.line}
              isDrawn={'cover' in area.line || isDragged}
              pageWidth={width}
            />
          )
        // A picture without a src of its own is already in the page's drawing, and needs a copy
        // here only while it is dragged.
        const src = area.src ?? (isDragged ? dragged.copy : null)
        return <PictureThing key={key} {...common} label={area.label} src={src} />
      })}
      {editing && (
        <TextEditor
          key={editing.key}
          edit={editing}
          line={text.line}
          openedAt={text.openedAt}
          isOldGone={gone.has(editing.key)}
          label={field?.name}
          place={field ? undefined : placeWords(editing, linesBeside(editing.key))}
          hasLines={field?.hasLines}
          isRtlAround={isRtlBeside(editing, lines) ?? !english}
          pageWidth={width}
          onTyping={text.keep}
          onDone={text.finish}
          onCancel={text.cancel}
          onMove={text.move}
        />
      )}
      {chosenPicture && (
        <ChosenTools
          thing={shown(chosenPicture)}
          zoom={zoom}
          onResize={(event, corner) => {
            // The press lands on a handle, not on the picture, so the picture is noted as the one
            // that keys go on with.
            wanted.current = chosenPicture.key
            resize(event, chosenPicture, corner)
          }}
        />
      )}
    </div>
  )
}
