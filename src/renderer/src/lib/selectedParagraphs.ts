// Which paragraphs a selection means: those of which something is highlighted. One made by keys ends before the first letter
// of the next paragraph, and one may begin behind the last letter of the paragraph above: neither of these is meant. A caret
// means its own. Whatever is done to paragraphs, or shown of them, asks here.
import { type Command, Extension, commands as frameworkCommands } from '@tiptap/core'
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import { Plugin, Selection, type SelectionRange, TextSelection } from '@tiptap/pm/state'
import type { Mappable } from '@tiptap/pm/transform'

/** Means every paragraph that it touches, also an empty one at its end. */
class WholeParagraphs extends TextSelection {
  override map(doc: PmNode, mapping: Mappable): Selection {
    const mapped = super.map(doc, mapping)
    return mapped instanceof TextSelection ? new WholeParagraphs(mapped.$anchor, mapped.$head) : mapped
  }
}

/** All that stands between two places, as the selection of a command. */
export function wholeParagraphs($from: ResolvedPos, $to: ResolvedPos): Selection {
  const lines = TextSelection.between($from, $to)
  return lines instanceof TextSelection ? new WholeParagraphs(lines.$anchor, lines.$head) : lines
}

/**
 * Bookmarks and their kind say so in the schema: nobody sees them, and the browser puts the caret on either side. So it is with
 * words that are struck out, in a view that leaves them out.
 */
const isWordless = (line: PmNode, from: number, to: number): boolean => {
  let isBare = true
  line.nodesBetween(from, to, ({ type, marks }) => {
    isBare &&= !!type.spec.isPlace || marks.some(mark => mark.type.name === 'deletion')
  })
  return isBare
}

export const above = ($line: ResolvedPos) =>
  Selection.findFrom($line.doc.resolve($line.before()), -1, true)?.$to
const below = ($line: ResolvedPos) => Selection.findFrom($line.doc.resolve($line.after()), 1, true)?.$from

/** The selection without the paragraphs at its ends of which nothing is highlighted. */
export function highlighted(selection: Selection): Selection {
  const { $from, $to, empty } = selection
  const isExact = !(selection instanceof TextSelection) || selection instanceof WholeParagraphs
  if (isExact || empty || $from.sameParent($to)) return selection
  const { parent, parentOffset: at } = $from
  const isBehind =
    parent.isTextblock && !isWordless(parent, 0, at) && isWordless(parent, at, parent.content.size)
  const isBefore = $to.parent.isTextblock && isWordless($to.parent, 0, $to.parentOffset)
  if (!isBehind && !isBefore) return selection
  const $first = (isBehind && below($from)) || $from
  const $last = (isBefore && above($to)) || $to
  // Of an end of a paragraph alone nothing is seen: it stands for that paragraph.
  return $last.pos < $first.pos ? new WholeParagraphs($from) : new WholeParagraphs($first, $last)
}

/** Its parts in the order of the text: of selected cells, the one with the head comes first. */
export const highlightedRanges = (selection: Selection): SelectionRange[] =>
  highlighted(selection).ranges.toSorted((a, b) => a.$from.pos - b.$from.pos)

export interface PlacedParagraph {
  node: PmNode
  pos: number
}

/** Paragraphs and headings, in the order of the text. */
export function selectedParagraphs(selection: Selection): PlacedParagraph[] {
  const found = new Map<number, PmNode>()
  for (const { $from, $to } of highlightedRanges(selection))
    $from.doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
      if (node.type.name === 'paragraph' || node.type.name === 'heading') found.set(pos, node)
    })
  return [...found].map(([pos, node]) => ({ pos, node }))
}

/** The same without those of tables, boxes and lists that stand between them. */
export function paragraphsBeside(selection: Selection): PlacedParagraph[] {
  const lines = selectedParagraphs(selection)
  const starts = lines.map(({ pos }) => selection.$from.doc.resolve(pos).start())
  return starts[0] === starts.at(-1) ? lines.filter((_, i) => starts[i] === starts[0]) : lines
}

/** In a cell or a box that does not hold the other place. */
function isShutIn($place: ResolvedPos, other: number): boolean {
  const around = Array.from({ length: $place.depth }, (_, depth) => $place.node(depth + 1))
  return around.slice($place.sharedDepth(other)).some(({ type }) => type.spec.isolating)
}

/** A line with its end, as three clicks take it: deleted, it leaves no empty one. The last one has none. */
export function lineWithEnd($line: ResolvedPos): Selection {
  const { doc, pos, depth } = $line
  const $next = below($line)
  const borders = $next ? depth + $next.depth - 2 * ($line.sharedDepth($next.pos) + 1) : 0
  const isNext =
    $next?.before() === $line.after() + borders && !isShutIn($next, pos) && !isShutIn($line, $next.pos)
  return TextSelection.create(doc, $line.start(), isNext ? $next.pos : $line.end())
}

/** What letters and other words take the place of: the line below the selected ones stays one of its own. */
export function replaced(selection: Selection): Selection {
  const { $from, from, to } = selection
  const { $to: $end } = highlighted(selection)
  const isLess = from < $end.pos && $end.pos < to && !isShutIn($end, from)
  return isLess ? TextSelection.create($from.doc, from, $end.pos) : selection
}

/** What a command has left selected, up to where the whole selection went: the next key finds what its user selected. */
function widened(now: Selection, whole: Selection, part: Selection): Selection {
  if (!(now instanceof TextSelection)) return now
  const $from = (part.from !== whole.from && above(now.$from)) || now.$from
  const $to = (part.to !== whole.to && below(now.$to)) || now.$to
  return whole.anchor < whole.head ? TextSelection.between($from, $to) : TextSelection.between($to, $from)
}

/** For a command that goes by the selection: it finds only what is highlighted. */
export const onHighlighted =
  (command: Command): Command =>
  props => {
    const { tr, chain } = props
    const { selection } = tr
    const part = highlighted(selection)
    if (part === selection) return command(props)
    tr.setSelection(part)
    const isDone = chain().command(command).run()
    tr.setSelection(widened(tr.selection, selection, part))
    return isDone
  }

const PARAGRAPH_COMMANDS = [
  'clearNodes',
  'lift',
  'liftListItem',
  'resetAttributes',
  'setNode',
  'sinkListItem',
  'toggleList',
  'toggleNode',
  'toggleWrap',
  'updateAttributes',
  'wrapIn',
  'wrapInList',
] as const

/** The framework's own commands on paragraphs, which all others of its kind are made of, and letters typed over several. */
export const ParagraphCommands = Extension.create({
  name: 'paragraphCommands',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTextInput({ state, dispatch }, from, to, text) {
          const { selection, tr } = state
          const part = replaced(selection)
          if (part === selection || from !== selection.from || to !== selection.to) return false
          dispatch(tr.setSelection(part).insertText(text).scrollIntoView())
          return true
        },
      },
    }),
  ],
  addCommands() {
    const narrowed = (name: (typeof PARAGRAPH_COMMANDS)[number]) => {
      const command = frameworkCommands[name] as (...args: unknown[]) => Command
      return [name, (...args: unknown[]) => onHighlighted(command(...args))]
    }
    return Object.fromEntries(PARAGRAPH_COMMANDS.map(narrowed))
  },
})
