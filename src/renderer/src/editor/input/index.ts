// How typed text comes into the editor.
import type { Extensions } from '@tiptap/core'
import { BesideSelected } from './besideSelected'
import { BlockEdges } from './blockEdges'
import { BoxKeys } from './boxKeys'
import { BreakKeys } from './breakKeys'
import { CaretInView } from './caretInView'
import { CaretOnScreen } from './caretOnScreen'
import { Clicks } from './clicks'
import { Deletion } from './deletion'
import { TextInput } from './editContext'
import { EmptiedCells } from './emptiedCells'
import { FocusAtOnce } from './focus'
import { LatinKeys } from './latinKeys'
import { LeaderKeys } from './leaderKeys'
import { PassLeftOut } from './leftOut'
import { PageKeys } from './pageKeys'
import { ParagraphKeys } from './paragraphKeys'
import { PlainClipboard } from './plainClipboard'
import { QuietRoot } from './quietRoot'
import { SelectedBreaks } from './selectedBreaks'
import { TypedLinks } from './typedLinks'
import { TypedSigns } from './typedSigns'
import { WordKeys } from './wordKeys'
import { WordsAlone } from './wordsAlone'

export { goBesideSelected, leaveBookmarks } from './besideSelected'
export { isWriting, leadsBack } from './breakKeys'
export { deleteAtCaret } from './deletion'
export { isComposing, setInputViaContext } from './editContext'
export { insertTyped } from './insertTyped'
export { ListNumbers, listNumbers } from './listNumbers'
export { watchTyping } from './typing'
export { goByWord } from './wordKeys'

/**
 * Order counts here among equals alone: Tiptap sorts by priority first, so PassLeftOut (1000)
 * comes before the other deleting keys and LatinKeys (1) after those that know the key as it is,
 * wherever they stand in the list. Among equal priorities, Tiptap asks the plugins of later
 * entries first, so moving one can change which of two handlers takes a key. ListNumbers is
 * exported above but is not in this array; an editor that gets its extensions from here does not
 * get it by that.
 */
export const inputExtensions: Extensions = [
  FocusAtOnce,
  TextInput,
  QuietRoot,
  LatinKeys,
  Clicks,
  BreakKeys,
  BesideSelected,
  BlockEdges,
  BoxKeys,
  LeaderKeys,
  ParagraphKeys,
  PageKeys,
  WordKeys,
  CaretInView,
  CaretOnScreen,
  Deletion,
  EmptiedCells,
  PassLeftOut,
  SelectedBreaks,
  PlainClipboard,
  TypedLinks,
  TypedSigns,
  WordsAlone,
]
