// Objects in the text besides characters: text boxes, attachments and pictures.
import { mergeAttributes, Node } from '@tiptap/core'
import { Image } from '@tiptap/extension-image'
import { attributes, fixedText, flag, number, text, unwritten } from './html'
import { plainText } from './plainText'

/**
 * Used twice: as defaults of the attributes, and when drawing in place of a stored value that
 * cannot be used.
 */
const BOX = { width: 240, fill: '#ffffff', border: '#5e6b78' }

/** The width at which a text box is drawn, in px; the attribute keeps what was stored. */
function textBoxWidth(width: unknown): number {
  // `Number(null)` is 0, which would be drawn as the least width, so null is tested for separately
  // below.
  const value = Number(width)
  // 1000 is drawn as 800 and 10 as 40, while null or "abc" gives 240.
  return width === null || !Number.isFinite(value) ? BOX.width : Math.min(800, Math.max(40, value))
}

/**
 * The pattern must match the whole value, as the result goes straight into a style text: "#fff"
 * passes, but "red" or a value with a semicolon gives the fallback.
 */
const drawnColor = (color: unknown, fallback: string) =>
  /^(#[0-9a-f]{3,8}|transparent)$/i.test(String(color)) ? String(color) : fallback

/**
 * `isolating` keeps edits such as Backspace at the edge from joining the content with the text
 * outside.
 */
export const TextBox = Node.create({
  name: 'textBox',
  group: 'block',
  content: 'block+',
  isolating: true,
  defining: true,
  addAttributes: () => ({
    ...attributes({
      float: fixedText('data-float', 'none'),
      fill: fixedText('data-fill', BOX.fill),
      border: fixedText('data-border', BOX.border),
      hidden: flag('data-hidden'),
      name: text('data-name'),
    }),
    width: {
      default: BOX.width,
      // A missing, unreadable or zero width becomes 240; other numbers stay as they are, even
      // outside 40 to 800.
      parseHTML: element => Number(element.getAttribute('data-width') ?? BOX.width) || BOX.width,
      // Written without the limits, so a stored 1000 survives saving and reading although the
      // style says 800px.
      renderHTML: attrs => ({ 'data-width': String(attrs.width) }),
    },
  }),
  // Rules have priority 50 unless they say otherwise, so 60 lets a marked table be tried as a text
  // box before a plain table rule takes it.
  parseHTML: () => [
    { tag: 'div[data-text-box]' },
    { tag: 'table[data-text-box]', contentElement: 'td', priority: 60 }, // in saved web pages
  ],
  renderHTML: ({ node, HTMLAttributes }) => [
    'div',
    mergeAttributes(HTMLAttributes, {
      'data-text-box': 'true',
      class: 'text-box',
      style:
        `--width: ${textBoxWidth(node.attrs.width)}px; ` +
        `width: ${textBoxWidth(node.attrs.width)}px; ` +
        `background-color: ${drawnColor(node.attrs.fill, BOX.fill)}; ` +
        `border-color: ${drawnColor(node.attrs.border, BOX.border)}`,
    }),
    0,
  ],
})

/**
 * As an atom it has no content: the name drawn in the chip comes from the attribute and is not
 * editable text.
 */
export const Attachment = Node.create({
  name: 'attachment',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () =>
    attributes({
      name: fixedText('data-attachment', 'file'),
      size: unwritten(0),
      data: unwritten(''), // Base64
    }),
  parseHTML: () => [{ tag: 'span[data-attachment]' }],
  renderHTML: ({ node, HTMLAttributes }) => [
    'span',
    mergeAttributes(HTMLAttributes, { class: 'attachment-chip' }),
    ['span', { class: 'attachment-clip' }, '📎'],
    ` ${node.attrs.name}`,
  ],
  renderText: plainText,
})

/**
 * Keeps what `flag` gives and replaces only the reading: a missing, empty or "false" attribute all
 * read as false.
 */
const isTrue = (html: string) => (key: string) => ({
  ...flag(html)(key),
  parseHTML: (element: HTMLElement) => element.getAttribute(html) === 'true',
})

export const RichImage = Image.extend({
  // A `function`, not an arrow, since `this.parent` supplies the image's inherited attributes;
  // those listed after them win where names coincide.
  addAttributes() {
    return {
      ...this.parent?.(),
      // Records are JSON text, never objects: the binding tells a changed attribute by identity.
      ...attributes({
        drawing: text('data-drawing'),
        inkSpec: text('data-ink-spec'),
        ink: isTrue('data-ink'),
        format: unwritten(),
        fx: text('data-fx'),
        crop: text('data-crop'),
        original: unwritten(),
        artistic: unwritten(),
        wrapType: text('data-wrap-type'),
        posX: number('data-pos-x'),
        posY: number('data-pos-y'),
        // Then posY counts from the top of its paragraph, and the picture goes along with that.
        fromParagraph: flag('data-from-paragraph'),
        z: number('data-z'),
        flipH: flag('data-flip-h'),
        flipV: flag('data-flip-v'),
        hidden: flag('data-hidden'),
        name: text('data-name'),
      }),
      wrap: {
        default: 'inline',
        parseHTML: element => element.getAttribute('data-wrap') || 'inline',
        // Inline is left out of the HTML, which works because reading takes a missing attribute as
        // inline.
        renderHTML: attrs =>
          attrs.wrap && attrs.wrap !== 'inline' ? { 'data-wrap': String(attrs.wrap) } : {},
      },
      rotate: {
        default: 0,
        // Missing or unreadable angles become 0, the value that is not written below.
        parseHTML: element => Number(element.getAttribute('data-rotate')) || 0,
        renderHTML: attrs => (attrs.rotate ? { 'data-rotate': String(attrs.rotate) } : {}),
      },
    }
  },
}).configure({
  inline: true,
  allowBase64: true,
  resize: {
    enabled: true,
    directions: ['top-left', 'top', 'top-right', 'right', 'bottom-right', 'bottom', 'bottom-left', 'left'],
    minWidth: 20,
    minHeight: 20,
    alwaysPreserveAspectRatio: false,
  },
})
