// The editing stage of the current slide: what its presses, drags and typing do to the deck.

import { flushSync } from 'react-dom'
import { type Controller, Parts, type StageLayer } from '../../commands'
import { lettersBeforeCell, type SlideData, type SlideElement, TYPING } from '../../model'
import { BoxEditor } from '../../stage/BoxEditor'
import { withWordsHeight } from '../../stage/boxHeight'
import { EditingStage, type StagePoint } from '../../stage/EditingStage'
import { type PassedRows, usePassedRows } from '../../stage/passedRows'
import { type RowHeights, TableEditor } from '../../stage/TableEditor'
import { takeWordAt } from '../../stage/tableCaret'
import type { Pointer } from '../../stage/useStageDrag'
import { boxBehind, elName } from '../../structure'
import { deckDir, followLetters, isOnSelection, setLevels, wordAround } from '../../text'

/** Answers the elements that the press goes on to move. */
function pickEl(controller: Controller, el: SlideElement, adding: boolean): readonly string[] {
  // An armed tool with a press of its own uses up the press: the element ends up selected, but the
  // empty answer means that nothing moves.
  const press = controller.armedTool?.press
  if (press) {
    press(controller, el)
    controller.select([el.id])
    return []
  }
  const before = controller.selection.map(({ id }) => id)
  const had = before.includes(el.id)
  const toggled = had ? before.filter(id => id !== el.id) : [...before, el.id]
  // With a and b selected, a plain press on b keeps both, so that they can move together, and a
  // plain press on c leaves c alone. An adding press on b takes it out, and the answer is then
  // empty, since an element just dropped from the selection must not be dragged.
  const selected = adding ? toggled : had ? before : [el.id]
  controller.select(selected)
  // Without preventScroll the browser could scroll the canvas into view in the middle of a press.
  controller.canvas?.focus({ preventScroll: true })
  return selected.includes(el.id) ? selected : []
}

/** Takes the word under the pointer, as in a text that is open. Beside the words only the caret goes there. */
function openAt(controller: Controller, el: SlideElement, at: Pointer): void {
  flushSync(() => controller.openerOf(el)?.open(controller, el)) // its editor has to stand
  // Read only after the flush: InPlaceEditor hands its editor over through setTyping while it is
  // being set up, so a value taken earlier would miss it.
  const { typing } = controller
  const letter = typing?.view.posAtCoords({ left: at.clientX, top: at.clientY })
  if (typing && letter) {
    const { parent, parentOffset } = typing.state.doc.resolve(letter.pos)
    // A leaf such as a line break takes one position in the document, and the ' ' gives it one
    // character here too. Without that, offsets into the string would drift from parentOffset.
    const word = wordAround(parent.textBetween(0, parent.content.size, '', ' '), parentOffset)
    // The word is counted from the start of its paragraph, which lies at letter.pos -
    // parentOffset. At position 15 with offset 4, a word from 2 to 7 becomes 13 to 18; with no
    // word both ends are 15.
    const [from, to] = (word ?? [parentOffset, parentOffset]).map(place => letter.pos - parentOffset + place)
    typing.commands.setTextSelection({ from, to })
    // The nearest letter is found even for a point beside the words, so the word is selected first
    // and then tested against the pointer. If the pointer is not on it, the selection shrinks to a
    // caret.
    if (!isOnSelection(at)) typing.commands.setTextSelection(letter.pos)
  } else if (el.kind === 'table') takeWordAt(at)
}

export function CurrentSlide({ controller, slide }: { controller: Controller; slide: SlideData }) {
  const { deck, state, lists, scale } = controller
  const passed = usePassedRows(deck, slide.id)
  const layers = (parts: readonly StageLayer[]) => (stagePoint: StagePoint) => (
    <Parts controller={controller} parts={parts} more={{ scale, stagePoint }} />
  )
  return (
    <EditingStage
      key={slide.id}
      slide={slide}
      theme={controller.theme}
      stage={controller.stage}
      width={controller.width}
      number={controller.index + 1}
      selected={state.selected}
      editingId={state.editingId}
      covered={!!controller.armedTool?.covers}
      grid={state.grid}
      guides={deck.guides}
      editorOf={el => <InPlaceEditor controller={controller} slideId={slide.id} passed={passed} el={el} />}
      under={layers(lists.layersUnderFrames)}
      over={layers(lists.layersOverFrames)}
      onPick={(el, adding) => pickEl(controller, el, adding)}
      onSelect={el => controller.select([el.id])}
      onOpen={(el, at) => openAt(controller, el, at)}
      onFrames={(slideId, frames) =>
        deck.transact(() => {
          // The frames are written within one transact. Each height is first fitted to the words
          // of its element; an id that slide.els does not hold gets its frame unchanged.
          for (const [id, frame] of frames) {
            const el = slide.els.find(one => one.id === id)
            const size = el ? withWordsHeight(el, frame, deck.drawnTheme, deckDir(deck)) : frame
            deck.updateEl(slideId, id, size)
          }
        })
      }
      onGuide={(axis, from, to) => deck.moveGuide(axis, from, to)}
    />
  )
}

interface InPlaceEditorProps {
  controller: Controller
  slideId: string
  passed: PassedRows
  el: SlideElement
}

function InPlaceEditor({ controller, slideId, passed, el }: InPlaceEditorProps) {
  const { deck } = controller
  if (el.kind !== 'table') {
    return (
      <BoxEditor
        el={el}
        label={elName(el, deck.slide(slideId)?.els ?? [el])}
        selectAll={controller.state.selectAll}
        onChange={(text, caret, isStep, h) => {
          // Without a height the patch has no h key at all, rather than one that is undefined. A
          // change marked as a step is wrapped in its own transact, and ordinary typing is written
          // directly.
          const write = () => deck.updateEl(slideId, el.id, { text, ...(h && { h }) }, TYPING, caret)
          if (isStep) deck.transact(write)
          else write()
        }}
        follow={editor => followLetters(editor, deck, slideId, el.id)}
        onReady={editor => {
          // Levels are set before the controller gets the editor. When there is none, setTyping
          // still runs and passes that on.
          if (editor) setLevels(editor, el, boxBehind(deck, slideId, el))
          controller.setTyping(editor)
        }}
      />
    )
  }

  const writeCell = (row: number, col: number, text: string, caret: number, room?: RowHeights) => {
    // Read from the deck and not from el, which is only as fresh as the last render. If the table
    // or the row is gone, nothing is written.
    const table = deck.element(slideId, el.id)?.table
    const cells = table?.rows[row]
    if (!table || !cells) return
    // A row may hold fewer cells than the table has columns, and with() throws for an index past
    // the end. Typing x in column 2 of ['a'] first pads to three cells and gives ['a', '', 'x'].
    const typed = Array.from({ length: Math.max(cells.length, col + 1) }, (_, i) => cells[i] ?? '').with(
      col,
      text,
    )
    const rows = table.rows.with(row, typed)
    // The caret is counted through the whole table: the letters of the cells before this one, plus
    // the place within it.
    const before = lettersBeforeCell(rows, row, col) + caret
    // Row heights and the height of the element change together. Without room both stay as they
    // were, the one from the table and the other from el.
    const { h, heights } = room ?? { ...table, h: el.h }
    deck.updateEl(slideId, el.id, { table: { ...table, rows, heights }, h }, TYPING, before)
  }
  return (
    <TableEditor
      el={el}
      theme={controller.theme}
      deck={deck}
      slideId={slideId}
      passed={passed}
      onCell={writeCell}
      onFocusCell={(row, col) => controller.set({ tableCell: { el: el.id, row, col } })}
      onAddRow={() => controller.cmd.table('rowBelow')}
      onExit={() => controller.edit(null)}
    />
  )
}
