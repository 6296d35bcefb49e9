// The looks of letters: of those selected in the open box, else of all in the selected boxes.

import type { Editor } from '@tiptap/core'
import type { Controller, KeyEntry } from '../../commands'
import { levelSize, type RichText, type SlideElement, textKind } from '../../model'
import { type CaseMode, changeCase } from '../../text'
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

const PLAIN_SIZE = 18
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

/** In how many lists, one in the other, the selection begins. */
function depthOf({ state: { selection } }: Editor): number {
  const { $from } = selection
  return Array.from({ length: $from.depth }, (_, i) => $from.node(i)).filter(node =>
    /List$/.test(node.type.name),
  ).length
}

/** Makes every letter bold, also those that come next. */
function boldWhole({ state, view }: Editor): void {
  const bold = state.schema.marks.bold.create()
  view.dispatch(state.tr.addMark(0, state.doc.content.size, bold).addStoredMark(bold))
}

export function fontCommands(controller: Controller): FontCommands {
  const typedStyle = () => controller.typing?.getAttributes('textStyle') ?? {}
  const fontSize = () => {
    const { typing, selection } = controller
    const { size = PLAIN_SIZE, levels } = selection[0] ?? {}
    const level = typing ? levels?.[depthOf(typing) - 1] : undefined
    return Number.parseFloat(typedStyle().fontSize) || levelSize(size, level)
  }
  const setFontSize = (size: number) =>
    controller.textCommand(({ commands }) => commands.setFontSize(`${size}pt`), { size })
  const toggle = (mark: string) => () => controller.textCommand(({ commands }) => commands.toggleMark(mark))
  return {
    get fontSize() {
      return fontSize()
    },
    get fontFamily() {
      return typedStyle().fontFamily || controller.selection[0]?.font
    },
    isActive(type, attrs) {
      const { typing, selection } = controller
      const isWhole = (el?: SlideElement) => type === 'bold' && !!el?.bold
      if (typing) return isWhole(selection[0]) || typing.isActive(type, attrs)
      return selection.length > 0 && selection.every(el => isWhole(el) || holds(el.text, type))
    },
    // A title is bold as a whole box. Its letters take that over, or no press could take it from them.
    bold: () =>
      controller.deck.transact(() => {
        controller.textCommand((editor, el) => {
          if (el.bold) boldWhole(editor)
          return editor.commands.toggleMark('bold')
        })
        controller.updateSelected(el => (el.bold && textKind(el) ? { bold: undefined } : undefined))
      }),
    italic: toggle('italic'),
    underline: toggle('underline'),
    strike: toggle('strike'),
    textShadow: () => controller.updateSelected(el => ({ textShadow: !el.textShadow || undefined })),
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
    growFont: dir => setFontSize(nextSize(fontSize(), dir)),
    clearFormat: () => clearAllLooks(controller),
    changeCase: mode => controller.textCommand(editor => changeCase(editor, mode)),
  }
}
