// Marks on text: looks, comments, languages and exceptions from protection.
import { Extension, Mark, mergeAttributes } from '@tiptap/core'
import { Color, FontFamily, FontSize, TextStyle } from '@tiptap/extension-text-style'
import { Fragment, type Mark as PmMark, type ResolvedPos } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import { attributes, text } from './html'
import type { NodeJson } from './json'

const UNDERLINES = ['double', 'dotted', 'dashed', 'wavy']

export const StyledUnderline = Mark.create({
  name: 'underline',
  addAttributes: () => ({
    variant: {
      default: null,
      parseHTML: element => {
        const { textDecorationStyle, textDecoration } = element.style
        return UNDERLINES.find(name => `${textDecorationStyle} ${textDecoration}`.includes(name)) ?? null
      },
      renderHTML: attrs =>
        UNDERLINES.includes(attrs.variant)
          ? { style: `text-decoration-line: underline; text-decoration-style: ${attrs.variant}` }
          : {},
    },
  }),
  parseHTML: () => [
    { tag: 'u' },
    {
      style: 'text-decoration',
      consuming: false,
      getAttrs: value => underlineOf(value),
    },
    {
      style: 'text-decoration-line',
      consuming: false,
      getAttrs: value => underlineOf(value),
    },
  ],
  renderHTML: ({ HTMLAttributes }) => ['u', HTMLAttributes, 0],
  addCommands() {
    return {
      setUnderline:
        () =>
        ({ commands }) =>
          commands.setMark(this.name),
      toggleUnderline:
        () =>
        ({ commands }) =>
          commands.toggleMark(this.name),
      unsetUnderline:
        () =>
        ({ commands }) =>
          commands.unsetMark(this.name),
    }
  },
  addKeyboardShortcuts() {
    return { 'Mod-u': () => this.editor.commands.toggleUnderline() }
  },
})

function underlineOf(value: string) {
  if (!value.includes('underline')) return false
  return { variant: UNDERLINES.find(name => value.includes(name)) ?? null }
}

export const CommentMark = Mark.create({
  name: 'comment',
  inclusive: false,
  keepOnSplit: false,
  // Several threads may cover the same letters.
  excludes: '',
  addAttributes: () => attributes({ id: text('data-comment-id') }),
  parseHTML: () => [{ tag: 'span[data-comment-id]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', mergeAttributes(HTMLAttributes, { class: 'comment-mark' }), 0],
})

export const EditException = Mark.create({
  name: 'editException',
  parseHTML: () => [{ tag: 'span[data-edit-exception]' }],
  renderHTML: () => ['span', { 'data-edit-exception': 'true', class: 'edit-exception' }, 0],
})

export const ProofLanguage = Mark.create({
  name: 'proofLanguage',
  addAttributes: () => ({
    ...attributes({ lang: text('lang', '') }),
    noProof: {
      default: false,
      parseHTML: element => element.getAttribute('data-noproof') === 'true',
      renderHTML: attrs => (attrs.noProof ? { 'data-noproof': 'true', spellcheck: 'false' } : {}),
    },
  }),
  parseHTML: () => [{ tag: 'span[data-proof-language]' }],
  renderHTML: ({ HTMLAttributes }) => [
    'span',
    mergeAttributes(HTMLAttributes, { 'data-proof-language': 'true' }),
    0,
  ],
})

const OWN_LOOKS = ['data-effect', 'data-weight', 'data-slant', 'data-case']

/** The framework's text style, but a span that sets none of its looks is no text style. */
export const TextLook = TextStyle.extend({
  parseHTML() {
    const [rule] = this.parent?.() ?? []
    const getAttrs = rule?.getAttrs as ((element: HTMLElement) => Record<string, any> | false) | undefined
    return [
      {
        tag: 'span',
        consuming: false,
        getAttrs: element => {
          const { color, fontFamily, fontSize } = element.style
          const isOwn = OWN_LOOKS.some(name => element.hasAttribute(name))
          if (!color && !fontFamily && !fontSize && !isOwn) return false
          return getAttrs?.(element) || {}
        },
      },
    ]
  },
})

/** A look that HTML does not set reads as none, not as an empty text. */
const readsAsNone = (look: Extension): Extension =>
  look.extend({
    addGlobalAttributes() {
      return (this.parent?.() ?? []).map(group => ({
        ...group,
        attributes: Object.fromEntries(
          Object.entries(group.attributes).map(([name, attribute]) => [
            name,
            { ...attribute, parseHTML: (element: HTMLElement) => attribute?.parseHTML?.(element) || null },
          ]),
        ),
      }))
    },
  })

export const TEXT_LOOKS: Extension[] = [Color, FontFamily, FontSize].map(look =>
  readsAsNone(look as Extension),
)

/** "normal" takes away what the style has. Pasted pages say so of all their text, so only the own sign counts. */
const refusal = (html: string, property: string) => (key: string) => ({
  default: null,
  parseHTML: (element: HTMLElement) => (element.hasAttribute(html) ? 'normal' : null),
  renderHTML: (attrs: Record<string, any>) =>
    attrs[key] ? { [html]: 'normal', style: `${property}: normal` } : {},
})

export const TextEffect = Extension.create({
  name: 'textEffect',
  addGlobalAttributes: () => [
    {
      types: ['textStyle'],
      attributes: attributes({
        textEffect: text('data-effect'),
        fontWeight: refusal('data-weight', 'font-weight'),
        fontStyle: refusal('data-slant', 'font-style'),
        // "caps", "small" or "none": how letters are shown, whatever was typed.
        letterCase: text('data-case'),
      }),
    },
  ],
})

/** Those of an object that is put at a place: a note right after a link is no part of it. */
export function objectMarks($pos: ResolvedPos): readonly PmMark[] {
  const sides = [$pos.nodeBefore, $pos.nodeAfter]
  return $pos
    .marks()
    .filter(mark => mark.type.name !== 'link' || sides.every(node => node && mark.isInSet(node.marks)))
}

export type InsertedContent = NodeJson | NodeJson[] | Fragment

/** Objects that go into a line look as letters typed there would, and anyone may change them where that goes for such letters. */
export function inTextLook(state: EditorState, content: InsertedContent): InsertedContent {
  if (content instanceof Fragment) return content
  if (Array.isArray(content)) return content.map(node => dressed(state, node))
  return dressed(state, content)
}

function dressed({ schema, selection, storedMarks }: EditorState, json: NodeJson): NodeJson {
  const node = schema.nodeFromJSON(json)
  if (node.isText || !node.isInline) return json
  const { $from, $to, empty } = selection
  const look = storedMarks ?? (empty ? null : $from.marksAcross($to)) ?? objectMarks($from)
  return node.mark(node.marks.reduce((marks, mark) => mark.addToSet(marks), look)).toJSON()
}
