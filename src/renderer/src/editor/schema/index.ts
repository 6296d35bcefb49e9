// The document's schema: every node, mark and attribute, without views or behaviour. It runs in Node too.
import './longFragments'
import './sharedAttrs'
import {
  Extension,
  type Extensions,
  getExtensionField,
  getSchema,
  type Mark,
  type MarkConfig,
  type Node,
} from '@tiptap/core'
import { Highlight } from '@tiptap/extension-highlight'
import { TaskItem, TaskList } from '@tiptap/extension-list'
import { Subscript } from '@tiptap/extension-subscript'
import { Superscript } from '@tiptap/extension-superscript'
import { TextAlign } from '@tiptap/extension-text-align'
import type { Schema } from '@tiptap/pm/model'
import StarterKit from '@tiptap/starter-kit'
import { tr } from '../../i18n'
import { ColumnBreak, PageBreak, SectionBreak, TableOfContents } from './breaks'
import { ContentControl, ControlBlock } from './controls'
import { Bookmark, CrossRef, DocField } from './fields'
import { withoutHiddenKeys } from './hiddenKeys'
import { InlineFormat } from './inlineFormat'
import {
  CommentMark,
  EditException,
  ProofLanguage,
  StyledUnderline,
  TEXT_LOOKS,
  TextEffect,
  TextLook,
} from './marks'
import { MergeBlock, MergeField, MergeIf, MergeRule } from './merge'
import { Attachment, RichImage, TextBox } from './objects'
import { ParagraphAttributes } from './paragraphs'
import { leafText } from './plainText'
import { AuthorityEntry, Citation, IndexEntry, LeaderTab, NoteRef, SeqField } from './references'
import { BlockRevisions, Deletion, FormatChange, Insertion } from './revisions'
import { RichRow, RichTable, ShadedCell, ShadedHeader } from './tables'
import { withCarefulRules } from './typingRules'

export * from './breaks'
export * from './commented'
export * from './controls'
export * from './fields'
export * from './formerLook'
export * from './inlineFormat'
export * from './json'
export * from './marks'
export * from './merge'
export * from './noteRevisions'
export * from './objects'
export * from './paragraphs'
export * from './plainText'
export * from './prompts'
export * from './references'
export * from './revisions'
export * from './tables'

/** A document may end with these; behind all else stands a paragraph, to write on in. */
export const LAST_LINES = ['paragraph', 'heading']

const starter = StarterKit.configure({
  undoRedo: false, // undo belongs to the shared document
  underline: false,
  link: { openOnClick: false, autolink: true }, // http, https and mailto are known by themselves
  heading: { levels: [1, 2, 3, 4, 5, 6] },
  trailingNode: { notAfter: LAST_LINES },
})

/** Code may carry every other mark: a revision or comment that a letter refuses would be lost without a word. */
const OPEN_TO_MARKS: Record<string, object> = {
  code: { excludes: '' },
  codeBlock: { marks: 'insertion deletion comment editException proofLanguage' },
}

/** A link's class is neither read nor drawn: one of the program's own, from a file, could cover the page. */
const WITHOUT_CLASS: Partial<MarkConfig> = {
  addAttributes() {
    return { ...this.parent?.(), class: { default: null, rendered: false, parseHTML: () => null } }
  },
}

const PlainText = Extension.create({
  name: 'plainText',
  extendNodeSchema: extension => leafText(extension.name),
})

/** What marks a place in a line and shows nothing of itself: where only that is selected of a line, the line is not. */
const PLACES = ['bookmark', 'indexEntry', 'authorityEntry']

const Places = Extension.create({
  name: 'places',
  extendNodeSchema: ({ name }) => (PLACES.includes(name) ? { isPlace: true } : {}),
})

/** The starter set one by one, so that a set can replace any of them by name. */
function starterExtensions(): Extensions {
  const members = getExtensionField<() => Extensions>(starter, 'addExtensions', {
    name: starter.name,
    options: starter.options,
    storage: starter.storage,
  })
  return members().map(extension => {
    if (extension.name === 'link') return (extension as Mark).extend(WITHOUT_CLASS)
    const open = OPEN_TO_MARKS[extension.name]
    return withCarefulRules(open ? (extension as Node).extend(open) : extension)
  })
}

/** Every extension that defines the document. The names are frozen: stored documents hold them. */
export function schemaExtensions(): Extensions {
  return [
    ...starterExtensions(),
    StyledUnderline,
    CommentMark,
    MergeField,
    MergeIf,
    MergeRule,
    MergeBlock,
    Insertion,
    Deletion,
    FormatChange,
    BlockRevisions,
    ProofLanguage,
    EditException,
    InlineFormat,
    TextLook,
    ...TEXT_LOOKS,
    TextEffect,
    TextAlign.configure({ types: ['heading', 'paragraph'] }),
    withCarefulRules(Highlight.configure({ multicolor: true })),
    Subscript,
    Superscript,
    DocField,
    Bookmark,
    CrossRef,
    TextBox,
    Attachment,
    ContentControl,
    ControlBlock,
    RichImage,
    RichTable,
    RichRow,
    ShadedCell,
    ShadedHeader,
    TaskList,
    // A task's box is called by its words.
    TaskItem.configure({
      nested: true,
      a11y: { checkboxLabel: ({ textContent }) => textContent || tr('قائمة مهام') },
    }),
    ParagraphAttributes,
    PageBreak,
    SectionBreak,
    ColumnBreak,
    NoteRef,
    Citation,
    SeqField,
    IndexEntry,
    AuthorityEntry,
    LeaderTab,
    TableOfContents,
    PlainText,
    Places,
  ].map(withoutHiddenKeys)
}

let schema: Schema | undefined

/** One schema for all work without an editor. */
export function documentSchema(): Schema {
  schema ??= getSchema(schemaExtensions())
  return schema
}
