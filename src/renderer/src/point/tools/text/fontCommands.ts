// The looks of letters: of those selected in the open box, else of all in the selected boxes.

import type { Editor } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import { flushSync } from 'react-dom'
import { selectedParagraphs } from '../../../lib/selectedParagraphs'
import type { Controller, KeyEntry } from '../../commands'
import {
  firstMarks,
  isAllMarked,
  isEmptyText,
  levelSize,
  PLAIN_SIZE,
  type RichText,
  type SlideElement,
  textKind,
  withType,
} from '../../model'
import { type CaseMode, changeCase, isAllListed } from '../../text'
import { clearAllLooks, clearColor, clearFont } from './clearing'

export interface FontCommands {
  /** While typing, that at the selection. */
  readonly fontSize: number
  readonly fontFamily: string | undefined
  /** Whether a mark or a kind of list is on. */
  isActive(type: string, attrs?: object): boolean
  bold(): void
  italic(): void
  underline(): void
  strike(): void
  textShadow(): void
  setColor(color: string): void
  /** Leads back to the colour of the theme. */
  automaticColor(): void
  setHighlight(color: string | null): void
  /** The empty text leads back to the theme's font. */
  setFont(family: string): void
  setFontSize(points: number): void
  growFont(dir: number): void
  clearFormat(): void
  changeCase(mode: CaseMode): void
}

declare module '../../commands/contract' {
  interface PointCommands extends FontCommands {}
}

const LADDER = [8, 9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 32, 36, 40, 44, 48, 54, 60, 66, 72, 80, 88, 96]

function nextSize(size: number, dir: number): number {
  if (dir > 0) return LADDER.find(step => step > size) ?? size + 8
  return LADDER.findLast(step => step < size) ?? Math.max(1, size - 1)
}

const holds = (node: RichText | undefined, type: string): boolean =>
  !!node &&
  (node.type === type ||
    !!node.marks?.some(mark => mark.type === type) ||
    !!node.content?.some(child => holds(child, type)))

/** The open box's own key knows only of letters. */
export const BOLD_KEY: KeyEntry = {
  chords: ['Ctrl+B'],
  exclusive: true,
  when: ({ controller: { typing, selection } }) => !!typing?.isFocused && !!selection[0]?.bold,
  run: ({ cmd }) => cmd.bold(),
}

/** On selected boxes. An open one has its own keys. */
export const LETTER_KEYS: readonly KeyEntry[] = (
  [
    ['Ctrl+B', 'bold'],
    ['Ctrl+I', 'italic'],
    ['Ctrl+U', 'underline'],
  ] as const
).map(([chord, command]) => ({
  chords: [chord],
  when: ({ cmd }) => cmd.hasText,
  run: ({ cmd }) => cmd[command](),
}))

const isList = (name?: string) => /List$/.test(name ?? '')

const isInLists = ({ doc, selection }: EditorState, type: string) =>
  selectedParagraphs(selection).every(({ pos }) => {
    const place = doc.resolve(pos)
    const around = Array.from({ length: place.depth }, (_, i) => place.node(i + 1).type.name)
    return around.findLast(isList) === type
  })

/** In how many lists, one in the other, a place lies. */
const depthAt = (place: ResolvedPos): number =>
  Array.from({ length: place.depth }, (_, i) => place.node(i)).filter(node => isList(node.type.name)).length

const sizeAt = ({ size = PLAIN_SIZE, levels }: Partial<SlideElement>, depth: number) =>
  levelSize(size, levels?.[depth - 1])

/** Each of the selected letters from its own size. */
function growLetters({ state, view }: Editor, el: SlideElement, dir: number): void {
  const { selection, doc, schema, tr } = state
  const { from, to } = selection
  doc.nodesBetween(from, to, (node, at) => {
    if (!node.isText) return
    const own = schema.marks.textStyle.isInSet(node.marks)?.attrs
    const size = Number.parseFloat(own?.fontSize) || sizeAt(el, depthAt(doc.resolve(at)))
    const grown = schema.marks.textStyle.create({ ...own, fontSize: `${nextSize(size, dir)}pt` })
    tr.addMark(Math.max(from, at), Math.min(to, at + node.nodeSize), grown)
  })
  view.dispatch(tr)
}

const holdsAll = ({ doc, selection: { from, to } }: EditorState): boolean =>
  !doc.textBetween(0, from) && !doc.textBetween(to, doc.content.size)

/** Makes every letter bold, also those that come next. */
function boldWhole({ state, view }: Editor): void {
  const bold = state.schema.marks.bold.create()
  view.dispatch(state.tr.addMark(0, state.doc.content.size, bold).addStoredMark(bold))
}

export function fontCommands(controller: Controller): FontCommands {
  const shownStyle = () => {
    const { typing, selection } = controller
    if (typing) return typing.getAttributes('textStyle')
    return firstMarks(selection[0]?.text).find(({ type }) => type === 'textStyle')?.attrs ?? {}
  }
  const fontSize = () => {
    const { typing, selection } = controller
    const [el = {}] = selection
    const depth = typing
      ? depthAt(typing.state.selection.$from)
      : Number(isList(selection[0]?.text?.content?.[0]?.type))
    return Number.parseFloat(shownStyle().fontSize) || sizeAt(el, depth)
  }
  /** An open box gets another size with all of its letters: lines without words have it. */
  const resizeWhole = (change: (boxSize: number) => number) => {
    const { typing } = controller
    if (!typing || typing.state.selection.empty || !holdsAll(typing.state)) return
    controller.updateSelected(el => (textKind(el) ? { size: change(el.size ?? PLAIN_SIZE) } : undefined))
  }
  const setFontSize = (size: number) =>
    controller.deck.transact(() => {
      controller.textCommand(({ commands }) => commands.setFontSize(`${size}pt`), { size })
      resizeWhole(() => size)
    })
  /** Several boxes all get it, unless all their letters have it. */
  const allHave = (mark: string) =>
    controller.selection
      .filter(({ text }) => !isEmptyText(text))
      .every(({ text, bold }) => (mark === 'bold' && bold) || isAllMarked(text, mark))
  /** An empty box has no letters that could keep a mark: it opens, and the next ones have it. */
  const openEmpty = () => {
    const { typing, selection } = controller
    const [el] = selection
    if (!typing && selection.length === 1 && el.kind === 'text' && isEmptyText(el.text))
      flushSync(() => controller.edit(el.id))
  }
  const toggle = (mark: string) => () => {
    openEmpty()
    const isOn = allHave(mark)
    controller.textCommand(({ commands }) => {
      if (controller.typing) return commands.toggleMark(mark)
      return isOn ? commands.unsetMark(mark) : commands.setMark(mark)
    })
  }
  return {
    get fontSize() {
      return fontSize()
    },
    get fontFamily() {
      return shownStyle().fontFamily || controller.selection[0]?.font
    },
    isActive(type, attrs) {
      const { typing, selection } = controller
      const isWhole = (el?: SlideElement) => type === 'bold' && !!el?.bold
      if (typing && isList(type)) return isInLists(typing.state, type)
      if (typing) return isWhole(selection[0]) || typing.isActive(type, attrs)
      const isOn = ({ text }: SlideElement) =>
        isList(type) ? !!text && isAllListed(text, type) : holds(text, type)
      return selection.length > 0 && selection.every(el => isWhole(el) || isOn(el))
    },
    // A title is bold as a whole box. Its letters take that over, or no press could take it from them.
    bold() {
      openEmpty()
      controller.deck.transact(() => {
        const isTaken = !!controller.typing || allHave('bold')
        controller.textCommand((editor, el) => {
          if (controller.typing && el.bold) boldWhole(editor)
        })
        toggle('bold')()
        controller.updateSelected(el =>
          isTaken && el.bold && textKind(el) ? { bold: undefined } : undefined,
        )
      })
    },
    italic: toggle('italic'),
    underline: toggle('underline'),
    strike: toggle('strike'),
    textShadow() {
      const isOn = controller.selection.every(el => el.textShadow)
      controller.updateSelected(() => ({ textShadow: !isOn || undefined }))
    },
    setColor: color => controller.textCommand(({ commands }) => commands.setColor(color), { color }),
    automaticColor: () => clearColor(controller),
    setHighlight: color =>
      controller.textCommand(({ commands }) =>
        color ? commands.setHighlight({ color }) : commands.unsetHighlight(),
      ),
    setFont: font =>
      font
        ? controller.textCommand(({ commands }) => commands.setFontFamily(font), { font })
        : clearFont(controller),
    setFontSize,
    growFont(dir) {
      const { typing } = controller
      if (typing?.state.selection.empty) setFontSize(nextSize(fontSize(), dir))
      else if (typing)
        controller.deck.transact(() => {
          controller.textCommand((editor, el) => growLetters(editor, el, dir))
          resizeWhole(size => nextSize(size, dir))
        })
      else
        controller.updateSelected(el =>
          textKind(el)
            ? withType({ ...el, size: el.size ?? PLAIN_SIZE }, size => nextSize(size, dir))
            : undefined,
        )
    },
    clearFormat: () => clearAllLooks(controller),
    changeCase: mode => controller.textCommand(editor => changeCase(editor, mode)),
  }
}
